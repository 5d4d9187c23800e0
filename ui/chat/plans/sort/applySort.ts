// What a sort asks before it moves anything, and how it ends.
import { analytics } from "../../../analytics/analytics";
import { asApplyError } from "../../../bridge/applyError";
import { isAnswerLost } from "../../../bridge/failure";
import type { ApplyError, BackupPreflight, SortProgress } from "../../../generated/commands";
import {
  applyPlan,
  findBackupQuestion,
  tellNotMoved,
  tellSkipped,
  type ApplyOutcome,
} from "../../../plan/applyPlan";
import { duplicatesError, selectCopies } from "../../../plan/duplicates";
import { rowToSend, unreadWarning, type ReviewRow } from "../../../plan/planReview";
import { say } from "../../../text/say";
import { formatBytes } from "../../../text/bytes";
import { finish } from "../../model/turn";
import { ifAny, t } from "../../words/words";
import { cutOff, failureOf, notPutBack } from "../live/outcomes";
import type { ApplyRun, Confirmation, Consents, Outcome } from "../live/plan";
import { isOn } from "../../../bridge/isOn";
import type { SortPlanResult } from "./planning";
import { sentences as joined } from "../../../text/language.svelte";

const kSource = { source: "chat_home" };
const kPause = 300; // Milliseconds between two counts of the backup.

export async function nextQuestion(sort: SortPlanResult, kept: readonly ReviewRow[], consents: Consents) {
  const isContentOff = sort.needsContent && !(await isOn("content_analysis_enabled"));
  const { warn, notRead, total } = unreadWarning(kept, isContentOff);
  if (warn && !consents.unread) return unreadQuestion(notRead, total, isContentOff);
  const plan = kept.map((row) => rowToSend(row));
  const backup = !consents.backupMode && (await findBackupQuestion(plan, sort.folder.path));
  return backup ? backupQuestion(backup) : undefined;
}

// `kept` has the planner's own folders, which the core places itself.
export async function applySort(
  { turn, consents, showProgress }: ApplyRun,
  sort: SortPlanResult,
  kept: readonly ReviewRow[],
  emptiedFolders: readonly string[],
): Promise<Outcome> {
  const { folder, prompt, copies, engine } = sort;
  let [shownAt, shownPhase] = [0, "move"];
  const files = ({ filesProcessed: done, totalFiles: total, status, phase: told }: SortProgress) => {
    const phase = status === "backing_up" || told === "backup" ? "backup" : "move";
    if (total === 0 || (phase === shownPhase && Date.now() - shownAt < kPause)) return;
    [shownAt, shownPhase] = [Date.now(), phase];
    showProgress({ phase, done, total });
  };
  const duplicates = copies && { scanId: copies.scanId, selections: selectCopies(copies.groups, new Set()) };
  const wanted = {
    folder: folder.path,
    prompt,
    plan: kept.map((row) => rowToSend(row)),
    emptiedFolders,
    backupMode: consents.backupMode ?? "auto",
    duplicates,
  };
  const outcome = await finish(turn, applyPlan(wanted, { files }));

  if (outcome.kind === "applied") return tellApplied(outcome, sort);
  if (outcome.kind === "stopped")
    analytics.trackSort("apply_stopped", { ...kSource, engine, restore_incomplete: !outcome.isPutBack });
  if (outcome.kind === "failed" && isAnswerLost(outcome.failure)) return cutOff();
  if (!outcome.isPutBack) return notPutBack();
  if (outcome.kind === "stopped") return { status: "ready", text: t("chatHome.sort.applied.stopped") };
  analytics.trackSortError(outcome.failure, { reason: outcome.step, stage: "apply", engine });
  if (outcome.step === "duplicates") return { status: "failed", error: duplicatesError(outcome.failure) };
  const refusal = asApplyError(outcome.failure);
  if (refusal?.kind === "backup_failed") return { status: "ready", question: noBackupQuestion(refusal) };
  return failureOf(outcome.failure, {
    failed: "chatHome.sort.error.applyFailed",
    forbidden: "chatHome.sort.error.permission",
  });
}

function tellApplied(
  { result, duplicates }: ApplyOutcome & { kind: "applied" },
  { engine, scan }: SortPlanResult,
): Outcome {
  const { movedFiles: count, failedFiles: failed } = result;
  const copies = duplicates?.moved ?? 0;
  // The core knows why files stayed.
  const failures = failed > 0 && tellNotMoved(result);
  if (count + copies === 0)
    return { status: "stale", text: failures || t("chatHome.sort.applied.noneMoved") };

  analytics.trackSortCompleted({ file_count: count, duration_ms: Date.now() - scan.scannedAt, engine });
  analytics.trackFunnel("sort", "sort_applied", kSource);
  analytics.trackSort("applied", {
    ...kSource,
    engine,
    file_count: count,
    duplicates_set_aside: copies,
    backup_created: result.backupCreated,
  });
  const renamed = result.renamedFiles;
  const sentences = [
    ifAny("chatHome.sort.applied.done", count - renamed),
    ifAny(`chatHome.sort.applied.${count > renamed ? "alsoRenamed" : "doneRenamed"}`, renamed),
    ifAny(`chatHome.sort.applied.${count === 0 ? "onlyDuplicates" : "duplicates"}`, copies),
    result.foldersRemoved &&
      t("common.sentence", {
        text: t("sort.success.foldersRemoved", { count: result.foldersRemoved }),
      }),
    tellSkipped(result),
    failures, // It ends with names and reasons, without a full stop.
  ];
  const sessionId = result.sessionId ?? duplicates?.sessionId ?? "";
  return {
    status: "applied",
    text: joined(sentences),
    stayed: failed + result.skippedFiles,
    applied: {
      sessionId,
      filesMoved: count - renamed,
      renamed,
      foldersCreated: result.foldersCreated,
      filesRenamed: result.newNames ?? 0,
      failed,
    },
  };
}

function unreadQuestion(notRead: number, total: number, isContentOff: boolean): Confirmation {
  analytics.trackSort("apply_unread_warned", {
    ...kSource,
    content_on: !isContentOff,
    not_read: notRead,
    total,
  });
  return {
    prompt: t(`chatHome.sort.unread.prompt${isContentOff ? "ContentOff" : ""}`, { notRead, total }),
    options: [
      { id: "apply", label: t("chatHome.sort.confirm.apply"), gives: { unread: true } },
      { id: "cancel", label: t("chatHome.sort.confirm.cancel") },
    ],
    track: (choice) => analytics.trackSort("apply_unread_choice", { ...kSource, choice }),
  };
}

function backupQuestion({
  totalBytes,
  limitBytes,
  freeBytes,
  canOverride,
  overrideBlocked,
}: BackupPreflight): Confirmation {
  const facts = { ...kSource, total_bytes: totalBytes, can_override: canOverride };
  analytics.trackSort("backup_gate_shown", {
    ...facts,
    limit_bytes: limitBytes,
    free_bytes: freeBytes,
    override_blocked: overrideBlocked,
  });
  const sizes = {
    size: formatBytes(totalBytes),
    limit: formatBytes(limitBytes ?? 0),
    free: formatBytes(freeBytes ?? 0),
  };
  const obstacle = (["no_space", "too_slow", "unknown_space"] as const).find(
    (known) => !canOverride && known === overrideBlocked,
  );
  const keys = ["title", "body", ...(obstacle ? [`blocked.${obstacle}` as const] : [])] as const;
  const backUp = {
    id: "backUp",
    label: t("chatHome.sort.backup.backUpFirst"),
    hint: t("chatHome.sort.backup.recommended"),
    gives: { backupMode: "force" },
  } as const;
  return {
    prompt: joined(keys.map((key) => t(`chatHome.sort.backup.${key}`, sizes))),
    options: [...(canOverride ? [backUp] : []), ...withoutBackup("auto")],
    track: (choice) => analytics.trackSort("backup_gate_choice", { ...facts, choice, after_failure: false }),
  };
}

function noBackupQuestion({ message, messagePhrase }: ApplyError): Confirmation {
  analytics.trackSort("backup_failed", { ...kSource, message });
  return {
    prompt: t("chatHome.sort.backup.failed", { message: say(message, messagePhrase) }),
    options: withoutBackup("skip"),
    track: (choice) => analytics.trackSort("backup_gate_choice", { ...kSource, choice, after_failure: true }),
  };
}

function withoutBackup(backupMode: "auto" | "skip"): Confirmation["options"] {
  return [
    { id: "noBackup", label: t("chatHome.sort.backup.sortAnyway"), gives: { backupMode } },
    { id: "cancel", label: t("chatHome.sort.backup.cancel") },
  ];
}
