// The file that is being read into the index, whoever has asked for that.
import { SvelteMap } from "svelte/reactivity";
import { listen } from "../bridge/bridge";
import type { IngestionProgress } from "../generated/commands";

export const kStalled = 180_000; // ms. Longer than any file may take.

let progress = $state.raw<IngestionProgress>();

export interface Count {
  current: number;
  total: number; // 0 while the files are still looked for.
}

// Of folders that are read in several passes: the files of those that are over.
export const earlierFiles = new SvelteMap<string, number>();

// Over all passes, wherever it is shown.
export function countOf({ directory, processed, total, remaining }: IngestionProgress): Count {
  const earlier = earlierFiles.get(directory) ?? 0;
  return { current: earlier + Math.min(processed + 1, total), total: earlier + total + remaining };
}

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
