// What is told about the contents of a folder's files: before they are read, and after.
import type { IngestDirectoryResult, OcrStatus } from "../../../generated/commands";
import { isPending } from "../../../plan/contents";
import { isScan, type ScannedFile } from "../../../plan/planReview";
import { sentences, t } from "../../../text/language.svelte";
import { sayAll } from "../../../text/say";

export type ReadinessBanner = "ocrUnavailable" | "ocrOff" | "pending";

export function readinessBanner(files: readonly ScannedFile[], ocr?: OcrStatus): ReadinessBanner | undefined {
  const hasScans = files.some(({ readiness, name }) => readiness === "unreadable" && isScan(name));
  if (hasScans && ocr && !ocr.backendAvailable) return "ocrUnavailable";
  if (hasScans && ocr && !ocr.enabled) return "ocrOff";
  return files.some(isPending) ? "pending" : undefined;
}

export interface AnalysisMessage {
  lines: string[];
  isError?: boolean;
  needsModel?: boolean;
}

interface FolderAfter {
  hasReadFiles: boolean;
  hasUnseenSubfolders: boolean;
}

export function analysisMessage(run: IngestDirectoryResult, folder: FolderAfter): AnalysisMessage {
  const { totalFiles: count, entitiesFound, remaining } = run;
  if (count === 0) {
    const said = t(folder.hasReadFiles ? "sort.analyze.allRead" : "sort.toast.noAnalyzableContent");
    return {
      lines: [sentences([said, folder.hasUnseenSubfolders && t("sort.toast.noContentSubfolderHint")])],
    };
  }
  const isNoModel = (_: string, file: number) => run.errorPhrases?.[file]?.code === "llm.no_model";
  const needsModel = run.errors.some(isNoModel);
  const errors = sayAll(run.errors, run.errorPhrases).filter((error, file) => !isNoModel(error, file));
  const lines = [];
  if (needsModel) lines.push(t("sort.analyze.wordsOnly"));
  if (errors.length) lines.push(t("sort.analyze.errors", { count: errors.length, error: errors[0]! }));
  if (!lines.length)
    lines.push(t(entitiesFound ? "sort.analyze.done" : "sort.toast.analyzedNoDetails", { count }));
  if (remaining) lines.push(t("sort.analyze.remaining", { count: remaining }));
  return { lines, needsModel, isError: errors.length > 0 };
}
