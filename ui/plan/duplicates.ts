// Exact copies that a sort sets aside. In each group one file is the keeper and is sorted like any other; the
// rest are its copies.
import { Failure } from "../bridge/failure";
import type {
  DuplicateGroup,
  DuplicateSelection,
  DuplicatesProgress,
  PhraseCode,
} from "../generated/commands";
import { t } from "../text/language.svelte";
import { sayFailure } from "../text/say";
import type { TextKey } from "../text/tables";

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

// All files, for a wish that says where copies go: each tells which one it is a copy of.
export function withCopiesTold<File extends { path: string }>(
  files: readonly File[],
  groups: readonly Group[],
): File[] {
  const originals = new Map(
    groups.flatMap((group) => {
      const original = group.files[keeperOf(group)]!.relPath;
      return copyIndexes(group).map((index) => [plainPath(group.files[index]!.path), original] as const);
    }),
  );
  return files.map((file) => {
    const copyOf = originals.get(plainPath(file.path));
    return copyOf === undefined ? file : { ...file, copyOf };
  });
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

// Why a folder is left alone, by what it is.
export const kWhyProtected = {
  "protected.disk": "duplicates.error.protectedRoot",
  "protected.home": "duplicates.error.protectedHome",
  "protected.holder": "duplicates.error.protectedSystem",
  "protected.system": "duplicates.error.protectedSystem",
  "protected.system_on_volume": "duplicates.error.protectedSystem",
  "protected.app_data": "duplicates.error.protectedAppData",
  "protected.package": "duplicates.error.protectedPackage",
} as const satisfies Partial<Record<PhraseCode, TextKey>>;

export function duplicatesError(failure: unknown): string {
  const { code, facts } = (failure instanceof Failure && failure.phrase) || {};
  const reason = facts?.["reason"];
  if (code === "duplicates.protected" && typeof reason === "object" && reason.code in kWhyProtected)
    return t(kWhyProtected[reason.code as keyof typeof kWhyProtected]);
  const error = sayFailure(failure);
  return code?.startsWith("duplicates.") ? error : t("duplicates.error.generic", { error });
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
