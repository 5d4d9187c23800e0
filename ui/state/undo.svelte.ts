// Puts the files of recorded sorts back, one sort after the other, and tells every page of the window how far
// that has come. The core runs one undo at a time, whoever asked for it.
//
//   const { filesRestored, cancelled } = await runUndo("history", [sessionId]);
//   {#if undo.running} … {undo.running.processed} of {undo.running.total}
import { call, listen, type ArgsOf } from "../bridge/bridge";
import { codeOf } from "../bridge/failure";
import type {
  ConflictResolution,
  PhraseCode,
  RunningUndo as Running,
  UndoResult,
  UndoRunChange,
} from "../generated/commands";
import { number, t } from "../text/language.svelte";
import { analytics } from "../analytics/analytics";

export type RunningUndo = Pick<Running, "kind" | "taskId" | "sessionId" | "processed" | "total"> & {
  stopping: boolean;
};

export type UndoTotals = Pick<UndoResult, "filesRestored" | "filesSkipped" | "filesFailed" | "cancelled"> & {
  results: UndoResult[]; // Of each sort.
};

export interface UndoOptions {
  taskId?: string;
  signal?: AbortSignal;
  resolutions?: Record<string, ConflictResolution[]>; // By the id of their session.
  // In all sessions together. Then they are shown as one undo, which waits its turn when files are being moved.
  fileCount?: number;
  // Asked about each session right before its turn: those undone before it have moved its files.
  isReady?: (sessionId: string) => Promise<boolean>;
}

const kWaits = ["undo.files_moving", "undo.another_running"]; // Refusals that end by themselves.
const kPauseBetweenTries = 250; // ms
const kMostTries = 120;

let running = $state.raw<RunningUndo | null>(null);
// An undo of many sessions, with the files of those that are done. The core knows only of one at a time.
let series = $state.raw<RunningUndo | null>(null);
let ended = $state(0);
const stopRequested = new Set<string>(); // Task ids.
let watching: Promise<void> | undefined;

// Why nothing is left to undo. The files may have been put back from elsewhere.
export const kAlreadyUndone: readonly (PhraseCode | undefined)[] = [
  "undo.already_undone",
  "undo.already_undone_on",
  "undo.fully_reversed",
];
export const isAlreadyUndone = (failure: unknown) => kAlreadyUndone.includes(codeOf(failure));

export const undo = {
  get running(): RunningUndo | null {
    if (!series) return running;
    const processed = series.processed + (running?.taskId === series.taskId ? running.processed : 0);
    return { ...series, processed: Math.min(processed, series.total) };
  },
  // Grows each time.
  get ended(): number {
    return ended;
  },
};

// Once for each window.
export function watchUndo(): Promise<void> {
  return (watching ??= watch().catch(() => {}));
}

async function watch() {
  let hasChanged = false;
  await listen("undo-run-changed", ({ payload }) => {
    hasChanged = true;
    take(payload);
  });
  await listen("undo-progress", ({ payload: { taskId, processed, total } }) => {
    if (running && running.taskId === taskId && total > 0) {
      running = { ...running, processed, total };
    }
  });
  const already = await call("get_running_undo");
  // An event may overtake the answer, which then tells of an undo that has ended.
  if (already && !hasChanged) take({ ...already, running: true });
}

function take(change: UndoRunChange) {
  const { taskId } = change;
  if (!change.running || !taskId) {
    if (running) ++ended;
    return void (running = null);
  }
  running = {
    kind: change.kind ?? "session",
    taskId,
    sessionId: change.sessionId ?? null,
    processed: change.processed ?? 0,
    total: change.total ?? 0,
    stopping: stopRequested.has(taskId) || (running?.taskId === taskId && running.stopping),
  };
}

export async function runUndo(
  source: string,
  sessionIds: string[],
  options: UndoOptions = {},
): Promise<UndoTotals> {
  const totals: UndoTotals = {
    filesRestored: 0,
    filesSkipped: 0,
    filesFailed: 0,
    cancelled: false,
    results: [],
  };
  if (sessionIds.length === 0) return totals;
  void watchUndo();

  const { taskId = `undo-${crypto.randomUUID()}`, signal, resolutions = {}, fileCount, isReady } = options;
  const undo_session_id = sessionIds[0];
  const startedAt = Date.now();
  analytics.trackUndoStarted({ undo_session_id, stage: "execute", source, count: sessionIds.length });

  if (fileCount && !undo.running)
    series = { kind: "session", taskId, sessionId: null, processed: 0, total: fileCount, stopping: false };
  const isSeries = series?.taskId === taskId;

  let sessionId = undo_session_id;
  let undoneBefore = 0;
  try {
    for (sessionId of sessionIds) {
      if (signal?.aborted || stopRequested.has(taskId)) totals.cancelled = true;
      if (totals.cancelled) break;
      if (isReady && !(await isReady(sessionId))) continue;
      const chosen = resolutions[sessionId];
      const args = { sessionId, taskId, ...(chosen?.length ? { resolutions: chosen } : {}) };
      const result = await (isSeries ? undoInSeries(args) : call("execute_undo", args)).catch((failure) => {
        if (!isAlreadyUndone(failure) || ++undoneBefore === sessionIds.length) throw failure;
      });
      if (!result) continue;
      totals.filesRestored += result.filesRestored;
      totals.filesSkipped += result.filesSkipped;
      totals.filesFailed += result.filesFailed;
      totals.cancelled = result.cancelled;
      totals.results.push(result);
    }
  } catch (failure) {
    analytics.trackUndoFailed(failure, { stage: "execute", source, undo_session_id: sessionId });
    throw failure;
  } finally {
    stopRequested.delete(taskId);
    if (isSeries) series = null;
    ++ended; // Also for whoever heard nothing of its start.
  }
  analytics.trackUndoCompleted({
    undo_session_id,
    source,
    files_restored: totals.filesRestored,
    files_skipped: totals.filesSkipped,
    files_failed: totals.filesFailed,
    files_traced: totals.results.reduce((sum, { filesTraced }) => sum + filesTraced, 0),
    cancelled: totals.cancelled,
    duration_ms: Date.now() - startedAt,
  });
  return totals;
}

// Between two sessions a watched folder may begin to file something new.
async function undoInSeries(args: ArgsOf<"execute_undo">): Promise<UndoResult> {
  for (let tries = 1; ; ++tries) {
    try {
      const result = await call("execute_undo", args);
      const processed = series!.processed + result.filesRestored + result.filesSkipped + result.filesFailed;
      if (running?.taskId === args.taskId) running = null; // Or its files would count twice.
      series = { ...series!, processed };
      return result;
    } catch (failure) {
      if (tries === kMostTries || series!.stopping || !kWaits.includes(codeOf(failure) ?? "")) throw failure;
      await new Promise((resolve) => setTimeout(resolve, kPauseBetweenTries));
    }
  }
}

// What is back stays back.
export async function stopUndo(source = "indicator") {
  const stopped = undo.running;
  if (!stopped || stopped.stopping) return;
  const { taskId, kind, processed, total } = stopped;
  stopRequested.add(taskId);
  markStopping(taskId, true);
  analytics.track("undo_stop_clicked", { source, kind, processed, total });
  try {
    await call("cancel_sort_task", { taskId, reason: "stop" });
  } catch (failure) {
    stopRequested.delete(taskId);
    markStopping(taskId, false);
    throw failure;
  }
}

function markStopping(taskId: string, stopping: boolean) {
  if (running?.taskId === taskId) running = { ...running, stopping };
  if (series?.taskId === taskId) series = { ...series, stopping };
}

// For the button that began it.
export function undoButtonText(fallback: string): string {
  return running?.total ? t("undoRun.buttonProgress", undoCounts(running)) : fallback;
}

export function undoCounts({ processed, total }: { processed: number; total: number }) {
  return { done: number(processed), total: number(total) };
}
