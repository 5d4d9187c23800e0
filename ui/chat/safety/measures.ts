// How much a plan would change. Plain counting: no texts, and no question to the core.
import { joinPath, nameOf } from "../../lib/paths";
import { folderNames } from "../../plan/folderPaths";
import { relativeFolder, withAncestors } from "../model/folders";
import { isProgramLike, programFileTest } from "./fileKinds";

export const SafetyThresholds = {
  emptiedFolders: 10,
  leavingAbsolute: 500,
  leavingLarge: 200,
  leavingLargeShare: 0.5,
  leavingFiles: 50,
  leavingShare: 0.8,
  maxRenames: 2_000,
};

export const kDuplicatesFolder = "_Duplicates";
export const isDuplicatesFolder = (name: string) => name.toLowerCase() === "_duplicates";
// No plan moves files into these or out of them. The second one holds what Clio has.
export const isReservedFolder = (name: string) =>
  isDuplicatesFolder(name) || name.toLowerCase() === "quorva uploaded";

export interface SortSafety {
  totalFiles: number;
  movingFiles: number;
  looseFiles: number;
  filesInFolders: number; // Without the copies that are set aside.
  filesLeavingFolders: number;
  folderCount: number;
  emptiedFolders: string[];
  leavingFolders: string[]; // At the top, those that lose most first.
  programFiles: string[]; // Those that move.
  programFilesTotal: number;
  outsideFiles: number;
  reasons: ("programFiles" | "emptiesFolders" | "filesLeaveFolders" | "outside")[];
  tripped: boolean;
}

export interface SortToMeasure {
  root: string;
  files: readonly string[]; // All that were scanned.
  targets: ReadonlyMap<string, string>; // The folder of each file that the plan places.
  copies?: ReadonlySet<string>;
  neverEmpty?: readonly string[] | undefined; // Folders with something that was not scanned.
  named?: readonly string[] | undefined; // Folders out of which the person wants their files.
  beyondCap?: number | undefined; // Files in folders, which were not scanned, either.
  folders?: readonly string[]; // Those that are there. One that is empty already stays, and so does what holds it.
}

export function measureSort({
  root,
  files,
  targets,
  copies = new Set(),
  neverEmpty = [],
  named = [],
  beyondCap = 0,
  folders = [],
}: SortToMeasure): SortSafety {
  const all = [...new Set([...files, ...targets.keys(), ...copies])];
  const isProgramFile = programFileTest(root, all);
  const [before, leaving] = [new Tally(), new Tally()];
  const filled = new Set(neverEmpty.map((folder) => folder.slice(joinPath(root, "").length)));
  const programFiles: string[] = [];
  let [movingFiles, looseFiles, filesInFolders, programFilesTotal, outsideFiles] = [0, 0, beyondCap, 0, 0];
  let askedFor = 0; // Of those that leave their folders.
  const places = new Map<string, ReturnType<typeof placeOf>>(); // Many files share one.

  for (const file of all) {
    const folder = relativeFolder(file, root);
    const planned = copies.has(file) ? kDuplicatesFolder : targets.get(file);
    if (planned !== undefined && !places.has(planned)) places.set(planned, placeOf(planned));
    const place = planned === undefined ? undefined : places.get(planned);
    const target = place?.target ?? folder;
    const isOutside = place?.isOutside ?? false;
    const isMoving = isOutside || target !== folder;
    const isProgram = isProgramFile(file);

    if (isOutside) ++outsideFiles;
    else filled.add(target);
    if (isMoving) ++movingFiles;
    if (isProgram) ++programFilesTotal;
    if (isMoving && (isProgram || place?.isOfPrograms)) {
      programFiles.push(folder ? joinPath(folder, nameOf(file)) : nameOf(file));
    }
    if (!folder) {
      ++looseFiles;
      continue;
    }
    for (const above of withAncestors(folder)) before.add(above);
    if (copies.has(file)) continue;
    ++filesInFolders;
    if (!isOutside && (!isMoving || target.startsWith(`${folder}/`))) continue;
    leaving.add(folder.split("/")[0]!);
    if (named.some((name) => `${folder}/`.startsWith(`${name}/`))) ++askedFor;
  }

  for (const folder of folders) if (!before.has(folder)) filled.add(folder);
  const after = new Set([...filled].flatMap(withAncestors));
  const emptiedFolders = before.topmostFirst().filter((folder) => !after.has(folder));
  const reasons: SortSafety["reasons"] = [];
  if (programFiles.length > 0) reasons.push("programFiles");
  if (emptiedFolders.length >= SafetyThresholds.emptiedFolders) reasons.push("emptiesFolders");
  if (areTooManyLeaving(leaving.total - askedFor, filesInFolders - askedFor))
    reasons.push("filesLeaveFolders");
  if (outsideFiles > 0) reasons.push("outside");
  return {
    ...{ totalFiles: all.length, movingFiles, looseFiles, filesInFolders, outsideFiles },
    filesLeavingFolders: leaving.total,
    folderCount: before.size,
    emptiedFolders,
    leavingFolders: leaving.topmostFirst(),
    programFiles,
    programFilesTotal,
    reasons,
    tripped: reasons.length > 0,
  };
}

function placeOf(planned: string) {
  const names = folderNames(planned);
  return {
    target: names.join("/"),
    isOutside: names.includes(".."),
    isOfPrograms: names.some(isProgramLike),
  };
}

// `folders` tells how many files each subfolder holds, at any depth.
export function measureSetAside(
  root: string,
  moving: readonly string[],
  folders: readonly { relDir: string; files: number }[],
) {
  const losses = new Tally();
  const leaving = moving.map((file) => relativeFolder(file, root)).filter(Boolean);
  for (const folder of leaving.flatMap(withAncestors)) losses.add(folder);
  const held = new Map(folders.map(({ relDir, files }) => [relDir, files]));
  const isEmptied = (folder: string) => losses.get(folder)! >= (held.get(folder) || Infinity);
  return { leaving: leaving.length, emptied: losses.topmostFirst().filter(isEmptied) };
}

export function areTooManyLeaving(leaving: number, inFolders: number): boolean {
  const { leavingAbsolute, leavingLarge, leavingLargeShare, leavingFiles, leavingShare } = SafetyThresholds;
  const share = inFolders > 0 ? leaving / inFolders : 0;
  return (
    leaving >= leavingAbsolute ||
    (leaving >= leavingLarge && share >= leavingLargeShare) ||
    (leaving >= leavingFiles && share >= leavingShare)
  );
}

// Files by folder.
class Tally extends Map<string, number> {
  total = 0;

  add(folder: string) {
    this.set(folder, (this.get(folder) ?? 0) + 1);
    ++this.total;
  }

  // Among those of one depth the fullest first.
  topmostFirst(): string[] {
    const depth = (folder: string) => folder.split("/").length;
    return [...this.keys()].sort(
      (a, b) => depth(a) - depth(b) || this.get(b)! - this.get(a)! || a.localeCompare(b),
    );
  }
}
