// What the sort page says while one waits. The first line that fits is shown.
import type { DuplicatesProgress, SortProgress } from "../../../generated/commands";
import { formatBytes } from "../../../text/bytes";
import { number, t } from "../../../text/language.svelte";
import type { StateName } from "./states";

export function workText(
  state: StateName,
  progress: SortProgress | undefined,
  copies: DuplicatesProgress | "starting" | "moving" | undefined,
  fileCount: number,
  isStopping = false,
): { text: string; detail?: string } {
  if (copies === "starting") return { text: t("duplicates.starting") };
  if (copies === "moving") return { text: t("duplicates.movingStart") };
  if (copies) {
    const counts = { processed: number(copies.processed), total: number(copies.total) };
    return { text: t(`duplicates.${copies.phase}`, counts) };
  }
  if (progress?.phase === "backup") {
    const { bytesProcessed = 0, totalBytes = 0 } = progress;
    const detail = { done: formatBytes(bytesProcessed), total: formatBytes(totalBytes) };
    return { text: t("sort.status.backingUp"), detail: t("sort.status.backingUpDetail", detail) };
  }
  if (state === "sorting" && isStopping) return { text: t("atWork.puttingBack") };
  if (state === "sorting") return { text: t("sort.status.applyingChanges") };
  if (!progress) return { text: t(fileCount ? "sort.status.checkingPrompt" : "sort.status.scanning") };

  const { currentBatch: current = 1, totalBatches: total = 1, filesProcessed, totalFiles } = progress;
  if (total > 1) return { text: t("sort.status.analyzingBatches", { total, current }) };
  if (filesProcessed > 0 && totalFiles > 0) {
    const counts = { processed: number(filesProcessed), total: number(totalFiles) };
    return { text: t("sort.status.planningProgress", counts) };
  }
  if (fileCount) return { text: t("sort.status.figuringOutWithCount", { count: fileCount }) };
  return { text: t("sort.status.figuringOut") };
}
