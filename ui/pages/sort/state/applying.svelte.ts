// From "Apply Changes" to the result: the only step that changes files. A backup that is not possible is asked
// about before; whatever goes wrong after that is put back first, and told then.
import { codeOf, errorText, isAnswerLost } from "../../../bridge/failure";
import { toast } from "../../../components/toast.svelte";
import type {
  BackupPreflight,
  ConsolidationError,
  DuplicateMoveResult,
  SortApplyResult,
} from "../../../generated/commands";
import { analytics } from "../../../analytics/analytics";
import { asApplyError } from "../../../bridge/applyError";
import {
  applyPlan,
  findBackupQuestion,
  tellDone,
  tellNotMoved,
  type ApplyOutcome,
  type PlanToApply,
} from "../../../plan/applyPlan";
import { showDiskAccess } from "../../../state/diskAccess.svelte";
import { duplicatesError } from "../../../plan/duplicates";
import { notLookedInto, unreadWarning } from "../../../plan/planReview";
import { rowKey } from "../../../plan/planTree";
import { navigate } from "../../../state/router.svelte";
import { clauses, t } from "../../../text/language.svelte";
import { say, sayFailure } from "../../../text/say";
import type { TextKey } from "../../../text/tables";
import type { SortParts } from "./parts.svelte";
import type { Planning } from "./planning.svelte";

export type BackupQuestion =
  { kind: "tooLarge"; backup: BackupPreflight } | { kind: "failed"; message: string };

export interface UnreadQuestion {
  kind: "unread";
  notRead: number;
  total: number;
  isContentOff: boolean;
}

export interface Result {
  files: SortApplyResult;
  copies: DuplicateMoveResult | undefined;
  alsoMerged: number;
}

const kShown = 30_000; // ms
const kSource = { source: "sort_page" };

export class Applying {
  isChecking = $state(false); // Whoever goes on before anything moves ends it: then nothing will.
  question = $state.raw<BackupQuestion | UnreadQuestion>();
  // Some files could not be put back: nothing more is applied before the folder has been looked at again.
  isRestoreIncomplete = $state(false);
  restoreTrouble: TextKey = "uiux.sortEngine.restoreIncomplete";
  result = $state.raw<Result>();

  readonly #sort: SortParts;
  readonly #planning: Planning;

  constructor(sort: SortParts, planning: Planning) {
    this.#sort = sort;
    this.#planning = planning;
  }

  get canApply(): boolean {
    const { review, folder } = this.#sort;
    const isWaiting = review.areMergesLoading || review.changes.isAsking || folder.isScanning;
    return !isWaiting && !this.isRestoreIncomplete && review.counts.selected + review.tickedCopies > 0;
  }

  // "Apply Changes"
  apply = async () => {
    if (!this.canApply || this.isChecking || this.question) return;
    this.question = this.#unreadQuestion();
    if (!this.question) return this.#checkBackup();
    const { notRead: not_read, total, isContentOff: content_off } = this.question;
    analytics.trackSort("apply_unread_warned", { ...kSource, not_read, total, content_off });
  };

  answerUnread = async (choice: "back" | "apply") => {
    this.question = undefined;
    analytics.trackSort("apply_unread_choice", { ...kSource, choice });
    if (choice === "apply") await this.#checkBackup();
    else this.#sort.state = "selected";
  };

  // Unread documents are left out of a plan by contents. They count once the person has taken them in.
  #unreadQuestion(): UnreadQuestion | undefined {
    const { review, contents } = this.#sort;
    const rows = review.rows.filter((row) => !review.skipped.has(rowKey(row)));
    const isContentOff = review.plan.unread.length > 0 && !contents.isOn;
    const { warn, notRead, total } = unreadWarning(rows, isContentOff, notLookedInto(review.plan.unread));
    return warn ? { kind: "unread", notRead, total, isContentOff } : undefined;
  }

  async #checkBackup() {
    const { review, folder } = this.#sort;
    this.isChecking = true;
    const backup = await findBackupQuestion(review.chosenRows, review.plan.folder);
    if (!this.isChecking || folder.isScanning) return;
    this.isChecking = false;
    if (!backup) return this.#run("auto");
    this.question = { kind: "tooLarge", backup };
    analytics.trackSort("backup_gate_shown", {
      ...kSource,
      total_bytes: backup.totalBytes,
      limit_bytes: backup.limitBytes,
      free_bytes: backup.freeBytes,
      can_override: backup.canOverride,
      override_blocked: backup.overrideBlocked,
    });
  }

  answer = async (choice: "cancel" | "backUp" | "withoutBackup") => {
    const { question } = this;
    this.question = undefined;
    const after_failure = question?.kind === "failed";
    const { totalBytes, canOverride } = (question?.kind === "tooLarge" && question.backup) || {};
    analytics.trackSort("backup_gate_choice", {
      ...kSource,
      choice,
      after_failure,
      total_bytes: totalBytes,
      can_override: canOverride,
    });
    if (choice === "backUp") await this.#run("force");
    if (choice === "withoutBackup") await this.#run(after_failure ? "skip" : "auto");
  };

  clear() {
    this.isChecking = this.isRestoreIncomplete = false;
    this.question = this.result = undefined;
  }

  async #run(backupMode: PlanToApply["backupMode"]) {
    const { review, work } = this.#sort;
    this.#sort.error = undefined;
    const plan = review.chosenRows;
    if (plan.length + review.tickedCopies === 0)
      return void (this.#sort.error = { text: t("sort.error.noFilesSelected") });
    this.#sort.state = "sorting";
    await work.run(async () => {
      if (review.chosenCopies?.selections.length) work.copies = "moving";
      const sort = applyPlan(
        {
          plan,
          folder: review.plan.folder,
          prompt: review.plan.prompt,
          backupMode,
          duplicates: review.chosenCopies,
          merges: review.merges,
          emptiedFolders: review.removesEmptied ? review.emptiedFolders : [],
        },
        {
          copies: (progress) => (work.copies = progress),
          files(progress) {
            work.copies = undefined;
            work.show(progress);
          },
        },
      );
      this.#take(await work.finish(sort), plan.length);
    });
  }

  #take(outcome: ApplyOutcome, fileCount: number) {
    const { provider } = this.#sort;
    const { engine } = provider;
    if (outcome.kind === "applied") return this.#finish(outcome);

    this.#sort.state = "preview";
    if (outcome.kind === "failed") {
      this.#track(outcome, fileCount);
    } else {
      const facts = { engine, file_count: fileCount, restore_incomplete: !outcome.isPutBack };
      analytics.trackSort("apply_stopped", { ...kSource, ...facts });
    }
    if (!outcome.isPutBack) {
      const isCutOff = outcome.kind === "failed" && isAnswerLost(outcome.failure);
      this.restoreTrouble = isCutOff ? "aiStep.preview.cutOff" : "uiux.sortEngine.restoreIncomplete";
      this.isRestoreIncomplete = true;
      if (this.#sort.hasLeft) {
        const openActivity = { label: t("uiux.sort.openActivity"), run: () => navigate("/history") };
        toast.withAction(t(this.restoreTrouble), openActivity, "error", 0);
      }
    } else if (outcome.kind === "stopped") {
      toast.info(t("sort.toast.sortStopped"));
    } else {
      this.#explain(outcome);
    }
  }

  #finish({ result: files, duplicates: copies, alsoMerged }: ApplyOutcome & { kind: "applied" }) {
    const { provider, review, hasLeft } = this.#sort;
    const { engine } = provider;
    this.result = { files, copies, alsoMerged };
    this.#sort.state = "applied";
    if (hasLeft) this.#tellResult(files); // It was done before it could be stopped.
    const duration_ms = Date.now() - this.#planning.startedAt;
    analytics.trackSortCompleted({ file_count: files.movedFiles, duration_ms, engine });
    analytics.trackFunnel("sort", "sort_applied", kSource);
    if (this.#sort.isAutoSort)
      analytics.track("onboarding_auto_sort_applied", { ...kSource, file_count: files.movedFiles });
    analytics.trackSort("applied", {
      ...kSource,
      engine,
      file_count: files.movedFiles,
      duplicates_set_aside: copies?.moved ?? 0,
      duplicates_unticked: review.untickedCopies.size,
      backup_created: files.backupCreated,
      backup_skip_cause: files.backupSkipCause,
      backup_total_bytes: files.backupTotalBytes,
    });
  }

  #tellResult(files: SortApplyResult) {
    if (files.failedFiles === 0) return void toast.success(clauses(tellDone(files)));
    const openActivity = { label: t("uiux.sort.openActivity"), run: () => navigate("/history") };
    toast.withAction(tellNotMoved(files, 1), openActivity, "warning", kShown);
  }

  #explain({ step, failure }: ApplyOutcome & { kind: "failed" }) {
    const refusal = asApplyError(failure);
    const error = sayFailure(failure);
    if (step === "duplicates") {
      this.#tell(duplicatesError(failure));
    } else if (step === "merges") {
      this.#tell(t("sort.error.consolidationFailed", { error }));
    } else if (refusal?.kind === "permission_denied") {
      showDiskAccess(refusal.path);
    } else if (refusal?.kind === "backup_failed" && !this.#sort.hasLeft) {
      this.question = { kind: "failed", message: say(refusal.message, refusal.messagePhrase) };
    } else {
      this.#tell(t("sort.error.applyFailed", { error }));
    }
  }

  #tell(text: string) {
    if (this.#sort.hasLeft) toast.error(text);
    else this.#sort.error = { text };
  }

  #track({ step, failure }: ApplyOutcome & { kind: "failed" }, file_count: number) {
    const { engine } = this.#sort.provider;
    analytics.trackSortError(failure, { reason: step, stage: "apply", engine, file_count });
    const refusal = asApplyError(failure);
    if (step === "duplicates") {
      const reason = codeOf(failure)?.replace("duplicates.", "") ?? "unknown";
      analytics.trackSort("duplicates_move_failed", { ...kSource, engine, reason });
    } else if (step === "merges") {
      const { step: stage, osError, filesMoved, planned } = failure as Partial<ConsolidationError>;
      const facts = { stage, os_error: osError, files_moved: filesMoved, planned };
      analytics.trackSort("consolidation_failed", { engine, ...facts });
    } else if (refusal?.kind === "backup_failed") {
      analytics.trackSort("backup_failed", { ...kSource, message: errorText(failure) });
    } else if (refusal?.kind === "permission_denied") {
      const { os_error, platform, operation } = refusal;
      analytics.trackPermissionError({ ...(os_error === null ? {} : { os_error }), platform, operation });
    }
  }
}
