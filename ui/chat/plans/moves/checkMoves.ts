// Which of the moves that the agent asks for can be made. Only what lies at the top of the folder moves, and only
// into a folder inside it.
import { call } from "../../../bridge/bridge";
import { codeOf } from "../../../bridge/failure";
import { folderOf, isInside, joinPath, nameOf } from "../../../lib/paths";
import type { AskedMove, Folder, ItemKind } from "../../model/blocks";
import { absolutePath, isOrIsInside, withAncestors } from "../../model/folders";
import { anyName, isPackage } from "../../safety/fileKinds";
import { kDuplicatesFolder } from "../../safety/measures";
import { safeName } from "../live/safeName";

export interface Entry {
  name: string;
  path: string;
  kind: ItemKind;
}

export type Move = Entry & { to: string; asked: AskedMove };

export type MoveProblem =
  | "missing"
  | "notAtTop"
  | "duplicate"
  | "noTarget"
  | "outside"
  | "badName"
  | "hidden"
  | "duplicatesFolder"
  | "intoPackage"
  | "targetIsFile"
  | "intoItself"
  | "intoMoving"
  | "taken";

export interface CheckedMoves {
  moves: Move[];
  refused: (AskedMove & { problem: MoveProblem })[];
}

export interface Place {
  folder: Folder;
  entries: readonly Entry[];
  home: string;
}

export function checkMoves(askedMoves: readonly AskedMove[], place: Place): CheckedMoves {
  const checked: CheckedMoves = { moves: [], refused: [] };
  for (const asked of askedMoves) {
    const move = check(asked, place, checked.moves);
    if (typeof move === "string") checked.refused.push({ ...asked, problem: move });
    else checked.moves.push(move);
  }
  const moving = new Set(checked.moves.map(({ name }) => name));
  return refuse(checked, ({ to }) => moving.has(to.split("/")[0]!) && "intoMoving");
}

const kMostListings = 20;

// Looks into the targets that exist. `existing`: the folders that were seen.
export async function probeTargets(checked: CheckedMoves, { folder, entries }: Place) {
  const existing = new Set(entries.filter(({ kind }) => kind === "folder").map(({ name }) => name));
  const found = new Map<string, string[] | "file" | "nothing">();
  for (const { to } of checked.moves) {
    if (!existing.has(to.split("/")[0]!)) continue;
    for (const prefix of withAncestors(to)) {
      if (!found.has(prefix) && found.size < kMostListings)
        found.set(prefix, await look(joinPath(folder.path, prefix)));
      if (!Array.isArray(found.get(prefix))) break;
      existing.add(prefix);
    }
  }
  const problemOf = ({ to, name }: Move) => {
    if (withAncestors(to).some((prefix) => found.get(prefix) === "file")) return "targetIsFile";
    const names = found.get(to);
    return Array.isArray(names) && names.includes(name) && "taken";
  };
  return { ...refuse(checked, problemOf), existing };
}

function look(path: string) {
  return call("browse_directory", { path, showHidden: false }).then(
    (entries) => entries.map(({ name }) => name),
    (failure) => (codeOf(failure) === "folder.is_none" ? "file" : "nothing"),
  );
}

function refuse(
  { moves, refused }: CheckedMoves,
  problemOf: (move: Move) => MoveProblem | false,
): CheckedMoves {
  const more = moves.flatMap((move) => {
    const problem = problemOf(move);
    return problem ? [{ ...move.asked, problem }] : [];
  });
  return { moves: moves.filter((move) => !problemOf(move)), refused: [...refused, ...more] };
}

function check(asked: AskedMove, place: Place, earlier: readonly Move[]): Move | MoveProblem {
  const entry = findItem(asked.item, place);
  if (typeof entry === "string") return entry;
  if (earlier.some(({ name }) => name === entry.name)) return "duplicate";
  const names = targetNames(asked.to, place);
  if (typeof names === "string") return names;
  const to = names.join("/");
  if (anyName(to, isPackage)) return "intoPackage";
  if (place.entries.some(({ name, kind }) => name === names[0] && kind === "file")) return "targetIsFile";
  return isOrIsInside(to, entry.name) ? "intoItself" : { ...entry, to, asked };
}

function findItem(item: string, { folder, entries, home }: Place): Entry | MoveProblem {
  let name = item.trim().replace(/\/+$/, "");
  if (name.includes("/")) {
    const path = absolutePath(name, home);
    const realFolder = entries[0] && folderOf(entries[0].path);
    if (!path || ![folder.path, realFolder].includes(folderOf(path))) return "notAtTop";
    name = nameOf(path);
  }
  const alike = entries.filter((entry) => entry.name.toLowerCase() === name.toLowerCase());
  return alike.find((entry) => entry.name === name) ?? (alike.length === 1 ? alike[0]! : "missing");
}

function targetNames(target: string, { folder, entries, home }: Place): string[] | MoveProblem {
  let text = target.trim().replaceAll("\\", "/");
  if (/^(?:\/|~(?:\/|$))/.test(text)) {
    const path = absolutePath(text, home);
    if (path === folder.path) return "noTarget";
    if (!path || !isInside(path, folder.path)) return "outside";
    text = path.slice(folder.path.length);
  }
  const names = text
    .split("/")
    .map((name) => name.trim())
    .filter((name) => name !== "" && name !== ".");
  if (names.includes("..")) return "outside";
  // Models like to begin with the folder that they are in.
  const isOwnName = (name = "") => name.toLowerCase() === folder.name.toLowerCase();
  if (isOwnName(names[0]) && !entries.some(({ name, kind }) => kind === "folder" && isOwnName(name)))
    names.shift();
  if (names.length === 0) return "noTarget";
  const safe = names.map(safeName);
  if (safe.includes("")) return "badName";
  if (safe.some((name) => name.startsWith("."))) return "hidden";
  return safe.some((name) => name.toLowerCase() === kDuplicatesFolder.toLowerCase())
    ? "duplicatesFolder"
    : safe;
}
