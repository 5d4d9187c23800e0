// Which of the moves that the agent asks for can be made. Whatever lies in the folder can move, also below its top, but
// only into a folder inside it.
import { call } from "../../../bridge/bridge";
import { codeOf } from "../../../bridge/failure";
import { folderOf, joinPath } from "../../../lib/paths";
import type { AskedMove, Folder, ItemKind } from "../../model/blocks";
import { absolutePath, byName, isOrIsInside, withAncestors } from "../../model/folders";
import { anyName, isPackage } from "../../safety/fileKinds";
import { isDuplicatesFolder } from "../../safety/measures";
import { safeName } from "../live/safeName";

export interface Entry {
  name: string;
  way: string; // From the folder: "Bills/may.pdf".
  path: string;
  kind: ItemKind;
}

export type Move = Entry & { to: string; asked: AskedMove };

type MoveProblem =
  | "missing"
  | "setAside"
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
  entries: readonly Entry[]; // Those at the top come first.
  home: string;
}

// The subfolders that hold what is asked for.
export function foldersAsked(askedMoves: readonly AskedMove[], place: Place): string[] {
  const folders = askedMoves.map(({ item }) => folderOf(wayTo(item, place)?.join("/") ?? ""));
  return [...new Set(folders)].filter(Boolean);
}

export function checkMoves(askedMoves: readonly AskedMove[], place: Place): CheckedMoves {
  const checked: CheckedMoves = { moves: [], refused: [] };
  const find = byName(place.entries, ({ way }) => way);
  for (const asked of askedMoves) {
    const entry = find(wayTo(asked.item, place)?.join("/") ?? "");
    const move = check(asked, entry, place, checked.moves);
    if (typeof move === "string") checked.refused.push({ ...asked, problem: move });
    else checked.moves.push(move);
  }
  const moving = new Set(checked.moves.map(({ way }) => way));
  return refuse(checked, ({ to }) => withAncestors(to).some((above) => moving.has(above)) && "intoMoving");
}

const kMostListings = 20;

// Looks into the targets that exist. `existing`: the folders that were seen.
export async function probeTargets(checked: CheckedMoves, { folder, entries }: Place) {
  const existing = new Set(entries.filter(({ kind }) => kind === "folder").map(({ way }) => way));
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
  const problemOf = ({ to, name, kind }: Move) => {
    if (withAncestors(to).some((prefix) => found.get(prefix) === "file")) return "targetIsFile";
    const names = found.get(to);
    return kind !== "file" && Array.isArray(names) && names.includes(name) && "taken"; // A file gets a number.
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

function check(
  asked: AskedMove,
  entry: Entry | undefined,
  place: Place,
  earlier: readonly Move[],
): Move | MoveProblem {
  if (!entry) return wayTo(asked.item, place)?.some(isDuplicatesFolder) ? "setAside" : "missing";
  if (earlier.some(({ way }) => way === entry.way)) return "duplicate";
  const names = targetNames(asked.to, place);
  if (typeof names === "string") return names;
  const to = names.join("/");
  if (anyName(to, isPackage)) return "intoPackage";
  if (place.entries.some(({ way, kind }) => way === names[0] && kind === "file")) return "targetIsFile";
  return isOrIsInside(to, entry.way) ? "intoItself" : { ...entry, to, asked };
}

function targetNames(target: string, place: Place): string[] | MoveProblem {
  const names = wayTo(target.replaceAll("\\", "/"), place);
  if (!names) return "outside";
  if (names.length === 0) return "noTarget";
  const isThere = (way: string) => place.entries.some((entry) => entry.way === way && entry.kind !== "file");
  const safe = names.map((name, i) => (isThere(names.slice(0, i + 1).join("/")) ? name : safeName(name)));
  if (safe.includes("")) return "badName";
  if (safe.some((name) => name.startsWith("."))) return "hidden";
  return safe.some(isDuplicatesFolder) ? "duplicatesFolder" : safe;
}

// The names from the folder down to what a text means; nothing when that lies outside. Models like to begin with the
// folder that they are in, or with its whole path.
function wayTo(text: string, { folder, entries, home }: Place): string[] | undefined {
  let way = text; // A name may end with a blank, and another one be called so without it.
  if (/^\s*(?:\/|~(?:\/|$))/.test(way)) {
    const path = absolutePath(way.trimStart(), home);
    const realFolder = entries[0] && folderOf(entries[0].path);
    const root = [folder.path, realFolder].find((root) => path && root && isOrIsInside(path, root));
    if (root === undefined) return undefined;
    way = path!.slice(root.length);
  }
  const names = way.split("/").filter((name) => name.trim() !== "" && name !== ".");
  if (names.includes("..")) return undefined;
  const isOwnName = (name = "") => name.toLowerCase() === folder.name.toLowerCase();
  if (isOwnName(names[0]) && !entries.some(({ way, kind }) => kind === "folder" && isOwnName(way)))
    names.shift();
  return names;
}
