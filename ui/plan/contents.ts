// What the index knows of the contents of the files that are to be sorted.
import { call } from "../bridge/bridge";
import type { FileContentSignal, SortPreflightResult } from "../generated/commands";
import { pageLanguageName } from "../text/language.svelte";
import { hasNoText, type ScannedFile } from "./planReview";

// Nothing when the index cannot tell.
export async function withSignals<File extends ScannedFile>(files: readonly File[]) {
  if (files.length === 0) return [];
  const paths = files.map(({ path }) => path);
  const signals = await call("get_file_content_signals", { paths }).catch((failure) => {
    console.warn("[sort] no content signals:", failure);
  });
  if (!signals) return undefined;
  const byPath = new Map(signals.map((signal) => [signal.path, signal]));
  return files.map((file): File & Partial<FileContentSignal> => ({ ...file, ...byPath.get(file.path) }));
}

// For a sort in which contents have no say: none of them reaches the planner.
export function withoutContents(files: readonly ScannedFile[]): ScannedFile[] {
  return files.map(({ summary: _, hasContent: __, ...facts }) => facts);
}

// Reading it may still tell something.
export const canBeRead = ({ hasContent, readinessReason: reason }: ScannedFile) =>
  !hasContent && (!reason || reason === "not_read" || reason === "analysis_disabled");

// It can be read, and has not been.
export const isPending = ({ readiness }: ScannedFile) => readiness === "pending";

// What the checks of a wish are told beside it.
export function toldToChecks(
  files: readonly ScannedFile[],
  choices: { sortedFolder: string; folders?: readonly string[] | undefined; mayRead: boolean },
) {
  return {
    folderNotes: {},
    ...choices,
    folders: [...(choices.folders ?? [])],
    language: pageLanguageName(),
    unread: files.filter(isPending).length,
    hasNoText: hasNoText(files),
  };
}

// Whether the check of a wish has found that only what is in the files tells where they go.
export const goesByContents = ({ content_depth: { level } }: SortPreflightResult) =>
  level === "preview" || level === "full";
