// Which of the moves that the agent asks for can be made. Whatever lies in the folder can move, also below its top, but
// only into a folder inside it.
import { folderOf, nameOf } from "../../../lib/paths";
import type { AskedMove, Folder, ItemKind } from "../../model/blocks";
import { absolutePath, byName, isOrIsInside, plainName, withAncestors } from "../../model/folders";
import { anyName, isPackage } from "../../safety/fileKinds";
import { isReservedFolder } from "../../safety/measures";
import { safeName } from "../live/safeName";

export interface Entry {
  name: string;
  way: string; // From the folder: "Bills/may.pdf".
  path: string;
  kind: ItemKind;
}

export type Move = Entry & {
  to: string;
  asked: AskedMove;
  with?: string; // The name of the file to which it belongs, and with which it goes.
};

type MoveProblem =
  | "missing"
  | "setAside"
  | "duplicate"
  | "noTarget"
  | "outside"
  | "badName"
  | "hidden"
  | "reservedFolder"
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
  entries: readonly Entry[]; // What was seen in it. Those at the top come first.
  home: string;
}

// The subfolders on the ways to what is asked for and to its targets. Once they were looked into, there may be more.
export function foldersAsked(askedMoves: readonly AskedMove[], place: Place): string[] {
  const foldersOn = folderFinder(place);
  const ways = askedMoves.flatMap(({ item, to }) => [
    wayTo(item, place)?.slice(0, -1) ?? [],
    targetWay(to, place) ?? [],
  ]);
  return [...new Set(ways.flatMap(foldersOn))];
}

export function checkMoves(askedMoves: readonly AskedMove[], place: Place): CheckedMoves {
  const checked: CheckedMoves = { moves: [], refused: [] };
  const find = byName(place.entries, ({ way }) => way);
  const kinds = new Map(place.entries.map(({ way, kind }) => [way, kind]));
  const foldersOn = folderFinder(place);
  // "Letters/Beach.jpg" says where Beach.jpg shall lie, unless there is such a folder or others go there, too.
  const endsWithItem = (names: readonly string[], { name }: Entry, asked: AskedMove) =>
    plainName(names.at(-1)!) === plainName(name) &&
    foldersOn(names).length < names.length &&
    !askedMoves.some(
      ({ item, to }) => to === asked.to && plainName(nameOf(item)) !== plainName(nameOf(asked.item)),
    );

  function check(asked: AskedMove): Move | MoveProblem {
    const item = wayTo(asked.item, place);
    const entry = find(item?.join("/") ?? "");
    if (!entry) return item?.some(isReservedFolder) ? "setAside" : "missing";
    if (checked.moves.some(({ way }) => way === entry.way)) return "duplicate";
    const names = targetNames(asked.to, place, foldersOn);
    if (typeof names === "string") return names;
    const to = (endsWithItem(names, entry, asked) ? names.slice(0, -1) : names).join("/");
    if (!to) return "noTarget";
    if (anyName(to, isPackage)) return "intoPackage";
    if (withAncestors(to).some((way) => kinds.get(way) === "file")) return "targetIsFile";
    if (isOrIsInside(to, entry.way)) return "intoItself";
    // A file gets a number.
    return entry.kind !== "file" && kinds.has(`${to}/${entry.name}`) ? "taken" : { ...entry, to, asked };
  }

  for (const asked of askedMoves) {
    const move = check(asked);
    if (typeof move === "string") checked.refused.push({ ...asked, problem: move });
    else checked.moves.push(move);
  }
  const moving = new Set(checked.moves.map(({ way }) => way));
  const isInMoving = ({ to }: Move) => withAncestors(to).some((above) => moving.has(above));
  const late = checked.moves
    .filter(isInMoving)
    .map(({ asked }) => ({ ...asked, problem: "intoMoving" as const }));
  return {
    moves: checked.moves.filter((move) => !isInMoving(move)),
    refused: [...checked.refused, ...late],
  };
}

const targetWay = (target: string, place: Place) => wayTo(target.replaceAll("\\", "/"), place);

function targetNames(
  target: string,
  place: Place,
  foldersOn: ReturnType<typeof folderFinder>,
): string[] | MoveProblem {
  const names = targetWay(target, place);
  if (!names) return "outside";
  if (names.length === 0) return "noTarget";
  const known = foldersOn(names).map(nameOf);
  const safe = [...known, ...names.slice(known.length).map(safeName)];
  if (safe.includes("")) return "badName";
  if (safe.some((name) => name.startsWith("."))) return "hidden";
  return safe.some(isReservedFolder) ? "reservedFolder" : safe;
}

// Finds the folders on a way that are there: "Films" and "Films/Old" for "films/old/New". An exact name comes first, and
// of two that are alike neither is meant.
function folderFinder({ entries }: Place) {
  const ways = entries.flatMap(({ way, kind }) => (kind === "file" ? [] : way));
  const plainWay = (folder: string, name: string) => `${folder}/${plainName(name)}`;
  const exact = new Set(ways);
  const alike = new Map<string, string | undefined>();
  for (const way of ways) {
    const plain = plainWay(folderOf(way), nameOf(way));
    alike.set(plain, alike.has(plain) ? undefined : way);
  }
  return (names: readonly string[]): string[] => {
    const found: string[] = [];
    for (const name of names) {
      const folder = found.at(-1) ?? "";
      const way = folder ? `${folder}/${name}` : name;
      const there = exact.has(way) ? way : alike.get(plainWay(folder, name));
      if (there === undefined) break;
      found.push(there);
    }
    return found;
  };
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
