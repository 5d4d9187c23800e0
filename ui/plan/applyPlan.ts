// Carries out a plan that the person has approved: exact copies are set aside, similar folders are merged, then the
// files move. All of it is one entry of History. When a step fails or the person stops, what has moved is put back.
//
//   const sort = applyPlan({ folder, prompt, plan, backupMode: "auto" }, { files: show });
//   stopButton.onclick = () => sort.stop();
//   const outcome = await sort.result;
import { call } from "../bridge/bridge";
import { isInside, onOneLine } from "../lib/paths";
import { isAnswerLost } from "../bridge/failure";
import type {
  BackupPreflight,
  ConsolidationError,
  ConsolidationResult,
  DuplicateMoveResult,
  DuplicateSelection,
  DuplicatesProgress,
  FolderConsolidationPlan,
  SentSortingPlan,
  SortApplyResult,
  SortProgress,
} from "../generated/commands";
import { runTask, stopTask } from "../bridge/runTask";
import { enterTask, rollbackOf } from "../state/atWork.svelte";
import { runUndo } from "../state/undo.svelte";
import { sentences, t } from "../text/language.svelte";
import { sayAll } from "../text/say";

export interface PlanToApply {
  folder: string;
  prompt: string;
  plan: SentSortingPlan[];
  backupMode: "auto" | "force" | "skip"; // "force": whatever its size.
  duplicates?: { scanId: string; selections: DuplicateSelection[] } | undefined;
  merges?: FolderConsolidationPlan | undefined;
  emptiedFolders?: readonly string[]; // The person's own, that go when they are left empty.
}

export type ApplyOutcome =
  | {
      kind: "applied";
      result: SortApplyResult;
      duplicates: DuplicateMoveResult | undefined;
      alsoMerged: number;
    }
  // Every file lies where it was, if `isPutBack`.
  | { kind: "stopped"; isPutBack: boolean }
  | { kind: "failed"; isPutBack: boolean; step: "duplicates" | "merges" | "files"; failure: unknown };

export interface ApplyProgress {
  copies?: (progress: DuplicatesProgress) => void;
  files?: (progress: SortProgress) => void;
}

type Stayed = Pick<SortApplyResult, "notMoved" | "notMovedPhrases">;

// The files that stayed, each with its reason.
function whyNotMoved({ notMoved = [], notMovedPhrases }: Stayed): string[] {
  return sayAll(notMoved, notMovedPhrases);
}

const kMostTold = 5;

function firstOf(lines: string[], most: number, rest: "moreFailed" | "moreSkipped"): string[] {
  const more = lines.length - most;
  const told = lines.slice(0, most).map(onOneLine);
  return more > 0 ? [...told, t(`sort.success.${rest}`, { count: more })] : told;
}

// The first of them, and how many more there are.
export function fewNotMoved(result: Stayed, most = kMostTold): string[] {
  return firstOf(whyNotMoved(result), most, "moreFailed");
}

// "5 files moved to their new locations", "2 files renamed": what was done, each on its own.
export function tellDone({ movedFiles, renamedFiles, foldersRemoved }: SortApplyResult): string[] {
  const moved = movedFiles - renamedFiles;
  return [
    ...(moved > 0 ? [t("core.sort.complete", { count: moved })] : []),
    ...(renamedFiles > 0 ? [t("sort.success.filesRenamed", { count: renamedFiles })] : []),
    ...(foldersRemoved ? [t("sort.success.foldersRemoved", { count: foldersRemoved })] : []),
  ];
}

// "7 files couldn’t be moved.", and why the first of them stayed.
export function tellNotMoved(result: Stayed & { failedFiles: number }, most = kMostTold): string {
  const cause = sentences(fewNotMoved(result, most).map((text) => t("common.sentence", { text })));
  return t("core.sort.with_failures", { count: result.failedFiles, cause });
}

// "2 files were skipped.", which they are, and why. Empty when there is none.
export function tellSkipped({ skippedFiles: count, skipped = [], skippedPhrases }: SortApplyResult): string {
  if (!count) return "";
  const lines = firstOf(sayAll(skipped, skippedPhrases), kMostTold, "moreSkipped");
  const cause = sentences(lines.map((text) => t("common.sentence", { text })));
  return t("sort.success.skippedFiles", { count, cause });
}

// The sort also tells which folders went when they were merged, and what had stayed then, unless it has tried that
// file again.
function withMerge(sorted: SortApplyResult, merged: ConsolidationResult | undefined): SortApplyResult {
  if (!merged) return sorted;
  const result = { ...sorted, foldersRemoved: (sorted.foldersRemoved ?? 0) + merged.foldersRemoved };
  const { notMoved = [], failedFiles } = result;
  const told = new Set(whyNotMoved(result));
  const others = whyNotMoved(merged).filter((line) => !told.has(line));
  if (others.length === 0) return result;
  return { ...result, notMoved: [...notMoved, ...others], failedFiles: failedFiles + others.length };
}

// A backup that would be too large: the person decides what then. Nothing when there is nothing to ask.
export async function findBackupQuestion(
  plan: SentSortingPlan[],
  folder: string,
): Promise<BackupPreflight | undefined> {
  if (plan.length === 0) return undefined;
  try {
    const backup = await call("preflight_sort_backup", { plan, basePath: folder });
    return !backup.willBackUp && backup.skipCause === "too_large" ? backup : undefined;
  } catch (failure) {
    console.warn("[sort] the size of the backup is unknown:", failure);
    return undefined;
  }
}

export function applyPlan(wanted: PlanToApply, { copies = () => {}, files = () => {} }: ApplyProgress = {}) {
  const { folder: basePath, plan, backupMode } = wanted;
  const prompt = wanted.prompt || null;
  const taskId = crypto.randomUUID();
  let isStopped = false;
  let session: string | null = null; // The entry of History, as soon as something has moved.
  let merged: ConsolidationResult | undefined;

  async function run(): Promise<ApplyOutcome> {
    let step: "duplicates" | "merges" | "files" = "duplicates";
    try {
      const duplicates = await setCopiesAside();
      if (isStopped || duplicates?.cancelled) return { kind: "stopped", isPutBack: await putBack() };
      step = "merges";
      await mergeFolders();
      if (isStopped) return { kind: "stopped", isPutBack: await putBack() };
      step = "files";
      const emptiedFolders = [...(wanted.emptiedFolders ?? [])];
      const args = { plan, basePath, prompt, sessionId: session, taskId, backupMode, emptiedFolders };
      const result = await runTask("apply_sort", args, { "sort-progress": files }).result;
      // When it was stopped it has put back what the steps before it did, too.
      if (result.cancelled) return { kind: "stopped", isPutBack: !result.restoreIncomplete };
      return { kind: "applied", result: withMerge(result, merged), duplicates, alsoMerged: alsoMerged() };
    } catch (failure) {
      const isLost =
        isAnswerLost(failure) || (failure as Partial<ConsolidationError> | null)?.recoveryIncomplete === true;
      return putBack().then(
        (isBack) => ({ kind: "failed", isPutBack: isBack && !isLost, step, failure }),
        (lost: unknown) => ({ kind: "failed", isPutBack: false, step, failure: lost }),
      );
    }
  }

  async function setCopiesAside(): Promise<DuplicateMoveResult | undefined> {
    if (!wanted.duplicates?.selections.length) return undefined;
    const args = { ...wanted.duplicates, taskId, prompt };
    const moved = await runTask("move_duplicates", args, { "duplicates-progress": copies }).result;
    session = moved.sessionId;
    return moved;
  }

  async function mergeFolders() {
    if (!wanted.merges?.clusters.length) return;
    const args = { plan: wanted.merges, basePath, sessionId: session };
    try {
      merged = await call("apply_folder_consolidation", args);
      session = merged.sessionId ?? session;
    } catch (failure) {
      session = (failure as ConsolidationError).sessionId ?? session;
      throw failure;
    }
  }

  // Files that went along with a merged folder, though no row speaks of them.
  function alsoMerged(): number {
    const gone = wanted.merges?.clusters.flatMap((cluster) =>
      cluster.folders.toSpliced(cluster.canonicalIndex, 1),
    );
    const told = plan.filter(({ sourcePath }) => gone?.some((folder) => isInside(sourcePath ?? "", folder)));
    return Math.max(0, (merged?.filesMoved ?? 0) - told.length);
  }

  const putBack = async () => !session || rollBack(session, rollbackOf(taskId));

  const leave = enterTask(taskId, "apply_sort");
  return {
    id: taskId,
    result: run().finally(leave),
    async stop(reason = "stop") {
      isStopped = true;
      await stopTask(taskId, reason);
    },
  };
}

// Takes back what an entry of History has moved. Answers whether every file lies where it was. Fails when the
// program doesn't live to tell.
export async function rollBack(sessionId: string, taskId = crypto.randomUUID() as string): Promise<boolean> {
  try {
    const { filesSkipped, filesFailed, cancelled } = await runUndo("sort_rollback", [sessionId], {
      taskId,
    });
    return filesSkipped + filesFailed === 0 && !cancelled;
  } catch (failure) {
    if (isAnswerLost(failure)) throw failure;
    console.error("[sort] nothing was put back:", failure);
    return false;
  }
}
