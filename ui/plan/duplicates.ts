// Exact copies that a sort sets aside. In each group one file is the keeper and is sorted like any other; the
// rest are its copies.
import { errorText } from "../bridge/failure";
import type { DuplicateGroup, DuplicateSelection, DuplicatesProgress } from "../generated/commands";
import type { TextKey } from "../text/tables";
import type { Parameters } from "../text/translate";

export interface DuplicateCopy {
  key: string;
  name: string;
  relPath: string; // Below the sorted folder, like that of the keeper.
  keptRelPath: string;
  size: number;
}

// How many levels of folders a sort looks into, and so the search for its copies.
export function scanDepth(includesSubfolders: boolean): number {
  return includesSubfolders ? 10 : 1;
}

type Group = Pick<DuplicateGroup, "id" | "size" | "keeperIndex" | "files">;

export function keeperOf({ keeperIndex, files }: Group): number {
  return Number.isInteger(keeperIndex) && keeperIndex in files ? keeperIndex : 0;
}

export function copiesIn(groups: readonly Group[]): DuplicateCopy[] {
  return groups.flatMap((group) => {
    const keptRelPath = group.files[keeperOf(group)]!.relPath;
    return copyIndexes(group).map((index) => {
      const { name, relPath } = group.files[index]!;
      return { key: copyKey(group, index), name, relPath, keptRelPath, size: group.size };
    });
  });
}

// The files that are no copies: only they are planned.
export function withoutCopies<File extends { path: string }>(
  files: readonly File[],
  groups: readonly Group[],
): File[] {
  const copies = new Set(
    groups.flatMap((group) => copyIndexes(group).map((index) => plainPath(group.files[index]!.path))),
  );
  return files.filter(({ path }) => !copies.has(plainPath(path)));
}

// What `move_duplicates` is told. A group without a ticked copy is left out.
export function selectCopies(groups: readonly Group[], unticked: ReadonlySet<string>): DuplicateSelection[] {
  return groups.flatMap((group) => {
    const copies = copyIndexes(group);
    const skipIndexes = copies.filter((index) => unticked.has(copyKey(group, index)));
    if (skipIndexes.length === copies.length) return [];
    return { groupId: group.id, keeperIndex: keeperOf(group), skipIndexes };
  });
}

// None while nobody knows how much there is to do.
export function duplicatesPercent(
  progress: Omit<DuplicatesProgress, "taskId"> | undefined,
): number | undefined {
  if (!progress || progress.phase === "walking") return undefined;
  const { phase, processed, total, bytesProcessed, bytesTotal } = progress;
  const isByBytes = phase === "comparing" && bytesTotal > 0;
  const share = isByBytes ? bytesProcessed / bytesTotal : processed / total;
  if (!Number.isFinite(share)) return undefined;
  return Math.max(0, Math.min(Math.round(share * 100), 100));
}

// By what the core calls such a folder.
export const kProtected: Record<string, TextKey> = {
  "the filesystem root": "duplicates.error.protectedRoot",
  "your home folder": "duplicates.error.protectedHome",
  "a system folder": "duplicates.error.protectedSystem",
  "a protected system folder": "duplicates.error.protectedSystem",
  "a system folder on a mounted volume": "duplicates.error.protectedSystem",
  "your personal app-data folder": "duplicates.error.protectedAppData",
  "a package or library folder": "duplicates.error.protectedPackage",
};

// Why such a folder is left alone. The core says in English what it is.
export function whyProtected(what: string): [key: TextKey, parameters?: Parameters] {
  const known = kProtected[what.toLowerCase()];
  return known ? [known] : ["duplicates.error.protectedReason", { reason: what }];
}

const kErrors: Record<string, TextKey> = {
  not_found: "duplicates.error.notFound",
  inside_duplicates: "duplicates.error.insideDuplicates",
  scan_expired: "duplicates.error.scanExpired",
  bad_selection: "duplicates.error.badSelection",
  cannot_create_folder: "duplicates.error.cannotCreateFolder",
  ledger: "duplicates.error.ledger",
};

// The core's "duplicates_error:protected:your home folder" as a text for the person: t(...duplicatesError(failure))
export function duplicatesError(failure: unknown): [key: TextKey, parameters?: Parameters] {
  const error = errorText(failure);
  const [, code = "", detail = ""] =
    /duplicates_error:\s*([^:]*)(?::(.*))?$/s.exec(error)?.map((part) => part?.trim()) ?? [];
  if (code === "protected") return detail ? whyProtected(detail) : ["duplicates.error.protected"];
  return kErrors[code] ? [kErrors[code]] : ["duplicates.error.generic", { error }];
}

export function duplicatesErrorCode(failure: unknown): string {
  return /duplicates_error:\s*(\w+)/.exec(errorText(failure))?.[1] ?? "unknown";
}

// How the desktop's own file manager is offered.
export function revealLabel(platform = navigator.platform): TextKey {
  if (/mac/i.test(platform)) return "duplicates.revealMac";
  return /win/i.test(platform) ? "duplicates.revealWindows" : "duplicates.revealLinux";
}

// "a very long na…e.pdf", by characters.
export function middleEllipsis(name: string, width = 48): string {
  const characters = [...name];
  if (characters.length <= width || width < 5) return name;
  const end = Math.ceil((width - 1) / 2);
  return `${characters.slice(0, width - 1 - end).join("")}…${characters.slice(-end).join("")}`;
}

function copyIndexes(group: Group): number[] {
  return [...group.files.keys()].filter((index) => index !== keeperOf(group));
}

function copyKey({ id }: Group, index: number): string {
  return `${id}:${index}`;
}

function plainPath(path: string): string {
  return path.replace(/\/+/g, "/").replace(/(?<=.)\/$/, "");
}
