// From "Apply Changes" to the result: the only step that changes files. A backup that is not possible is asked
// about before; whatever goes wrong after that is put back first, and told then.
import { errorText } from "../../bridge/failure";
import { toast } from "../../components/toast.svelte";
import type { BackupPreflight, DuplicateMoveResult, SortApplyResult } from "../../generated/commands";
import { analytics } from "../../services/analytics";
import { asApplyError } from "../../services/applyError";
import { applyPlan, findBackupQuestion, type ApplyOutcome, type PlanToApply } from "../../services/applyPlan";
import { showDiskAccess } from "../../services/diskAccess.svelte";
import { duplicatesError } from "../../services/duplicates";
import { t } from "../../text/language.svelte";
import type { Sort } from "./sort.svelte";

export type BackupQuestion =
  { kind: "tooLarge"; backup: BackupPreflight } | { kind: "failed"; message: string };

export interface Result {
  files: SortApplyResult;
  copies: DuplicateMoveResult | undefined;
}

export class Applying {
  isChecking = $state(false);
  question = $state.raw<BackupQuestion>();
  // Some files could not be put back: nothing more is applied before the folder has been looked at again.
  isRestoreIncomplete = $state(false);
  result = $state.raw<Result>();

  readonly #sort: Sort;

  constructor(sort: Sort) {
    this.#sort = sort;
  }

  get canApply(): boolean {
    const { review } = this.#sort;
    const isWaiting = this.isChecking || review.areMergesLoading || this.question !== undefined;
    return !isWaiting && !this.isRestoreIncomplete && review.counts.selected > 0;
  }

  // "Apply Changes"
  apply = async () => {
    if (!this.canApply) return;
    const { review, folder } = this.#sort;
    this.isChecking = true;
    const backup = await findBackupQuestion(review.chosenRows, folder.path);
    this.isChecking = false;
    if (this.#sort.state !== "preview") return; // The person went on meanwhile.
    if (!backup) return this.#run("auto");
    this.question = { kind: "tooLarge", backup };
    const { totalBytes: total_bytes, limitBytes: limit_bytes, canOverride: can_override } = backup;
    analytics.trackSort("backup_gate_shown", { source: "sort_page", total_bytes, limit_bytes, can_override });
  };

  answer = async (choice: "cancel" | "backUp" | "withoutBackup") => {
    const { question } = this;
    this.question = undefined;
    const after_failure = question?.kind === "failed";
    analytics.trackSort("backup_gate_choice", { source: "sort_page", choice, after_failure });
    if (choice === "backUp") await this.#run("force");
    if (choice === "withoutBackup") await this.#run(after_failure ? "skip" : "auto");
  };

  clear() {
    this.isChecking = this.isRestoreIncomplete = false;
    this.question = this.result = undefined;
  }

  async #run(backupMode: PlanToApply["backupMode"]) {
    const { review, folder, setup, work } = this.#sort;
    this.#sort.error = undefined;
    const plan = review.chosenRows;
    if (plan.length === 0) return void (this.#sort.error = { text: t("sort.error.noFilesSelected") });
    this.#sort.state = "sorting";
    await work.run(async () => {
      if (review.chosenCopies?.selections.length) work.copies = "moving";
      const sort = applyPlan(
        {
          plan,
          folder: folder.path,
          prompt: setup.prompt,
          backupMode,
          duplicates: review.chosenCopies,
          merges: review.merges,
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
    const { provider, planning } = this.#sort;
    const { engine } = provider;
    if (outcome.kind === "applied") {
      const { result: files, duplicates: copies } = outcome;
      this.result = { files, copies };
      this.#sort.state = "applied";
      const duration_ms = Date.now() - planning.startedAt;
      analytics.trackSortCompleted({ file_count: files.movedFiles, duration_ms, engine });
      analytics.trackFunnel("sort", "sort_applied", { source: "sort_page" });
      return;
    }

    this.#sort.state = "preview";
    if (outcome.kind === "failed") {
      const facts = { reason: outcome.step, stage: "apply", engine, file_count: fileCount };
      analytics.trackSortError(errorText(outcome.failure), facts);
    }
    if (!outcome.isPutBack) {
      this.isRestoreIncomplete = true;
    } else if (outcome.kind === "stopped") {
      toast.info(t("sort.toast.sortStopped"));
    } else {
      this.#explain(outcome);
    }
  }

  #explain({ step, failure }: ApplyOutcome & { kind: "failed" }) {
    const refusal = asApplyError(failure);
    const error = errorText(failure);
    if (step === "duplicates") {
      this.#sort.error = { text: t(...duplicatesError(failure)) };
    } else if (step === "merges") {
      this.#sort.error = { text: t("sort.error.consolidationFailed", { error }) };
    } else if (refusal?.kind === "backup_failed") {
      this.question = { kind: "failed", message: refusal.message };
    } else if (refusal?.kind === "permission_denied") {
      showDiskAccess(refusal.path);
    } else {
      this.#sort.error = { text: t("sort.error.applyFailed", { error }) };
    }
  }
}
