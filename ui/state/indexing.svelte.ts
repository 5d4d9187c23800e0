// The file that is being read into the index, whoever has asked for that.
import { listen } from "../bridge/bridge";
import type { IngestionProgress } from "../generated/commands";

export const kStalled = 180_000; // ms. Longer than any file may take.

let progress = $state.raw<IngestionProgress>();

export const indexing = {
  // None while nothing is read.
  get progress(): IngestionProgress | undefined {
    return progress;
  },
};

export function watchIndexing(): Promise<() => void> {
  let watchdog: ReturnType<typeof setTimeout> | undefined;
  return listen("ingestion-progress", ({ payload }) => {
    clearTimeout(watchdog);
    progress = payload.currentFile && payload.processed < payload.total ? payload : undefined;
    if (!progress) return;
    watchdog = setTimeout(() => {
      console.warn("[indexing] stalled");
      progress = undefined;
    }, kStalled);
  });
}
