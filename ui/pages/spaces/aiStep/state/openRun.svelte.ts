// One run while the person looks at it: which rows are ticked, its apply, and the undo of that.
import { analytics } from "../../../../analytics/analytics";
import { call } from "../../../../bridge/bridge";
import { runTask } from "../../../../bridge/runTask";
import { say } from "../../../../text/say";
import { toast } from "../../../../components/toast.svelte";
import type { AiStepApplyResult, CombinedPreview, PreviewRow } from "../../../../generated/commands";
import { pageNow, showWorkAt } from "../../../../state/atWork.svelte";
import { navigate } from "../../../../state/router.svelte";
import { OnPage } from "../../../../state/onPage.svelte";
import { isAlreadyUndone, runUndo } from "../../../../state/undo.svelte";
import { number, t } from "../../../../text/language.svelte";
import { sayUndoFailure } from "../../../../undo/undoAndTell";
import { filesChangedCount, filesFailedCount, isSelectableRow, undoSessionOrder } from "../logic/rows";

export class OpenRun {
  result = $state.raw<AiStepApplyResult | null>(null);
  ticked = $state.raw<ReadonlySet<string>>(new Set());
  undoState = $state<"possible" | "running" | "done">("possible");

  undoNote = $state(""); // Why some files have stayed.
  wasSeen = false;
  readonly onPage = new OnPage();

  readonly #selectable: string[];

  constructor(
    readonly preview: CombinedPreview,
    result: AiStepApplyResult | null = null,
  ) {
    this.#selectable = preview.rows.filter(isSelectableRow).map(({ rowId }) => rowId);
    this.ticked = new Set(this.#selectable);
    this.result = result;
  }

  get isPending(): boolean {
    return !this.result && this.preview.status === "pending";
  }

  tick(rows: PreviewRow[], isTicked: boolean) {
    const ticked = new Set(this.ticked);
    for (const { rowId } of rows) ticked[isTicked ? "add" : "delete"](rowId);
    this.ticked = ticked;
  }

  // Throws when the core does not take the run; then nothing has changed.
  async apply() {
    const { runId, trigger } = this.preview;
    const subset = this.ticked.size < this.#selectable.length;
    const chosen = subset ? { rowIds: this.#selectable.filter((id) => this.ticked.has(id)) } : {};
    const task = runTask("apply_rules_then_ai", { runId, ...chosen, backupMode: "auto" });
    showWorkAt(task.id, { ...pageNow(), isOpen: false }); // The panel has no Stop button.
    const result = (this.result = await task.result);

    const [count, failed] = [filesChangedCount(result), filesFailedCount(result)];
    const moved = { rule_files: result.ruleFilesProcessed, ai_files: result.aiFilesMoved };
    analytics.track("ai_step_applied", { trigger, ...moved, failed, missing: result.filesMissing, subset });
    if (this.onPage.isInSight) return; // The result stands there.
    const error = say(result.error ?? "", result.errorPhrase);
    if (result.status === "failed") toast.error(t("aiStep.result.failedToast", { error }));
    else if (failed > 0) toast.warning(t("aiStep.result.partialToast", { count, failed: number(failed) }));
    else if (error) toast.warning(t("aiStep.result.troubleToast", { count, error }));
    else toast.success(t("aiStep.result.doneToast", { count }));
  }

  // Its files may have been put back from a notice, or from Activity.
  async lookWhetherUndone() {
    if (!this.result || this.undoState !== "possible") return;
    const answers = undoSessionOrder(this.result).map((sessionId) =>
      call("get_session_details", { sessionId }),
    );
    const details = await Promise.all(answers).catch(() => []); // Its undo would say so.
    const moves = details.flatMap(({ operations }) => operations);
    if (moves.length > 0 && moves.every(({ undone }) => undone)) this.undoState = "done";
  }

  async undo() {
    if (!this.result || this.undoState !== "possible") return;
    const source = "ai_step_panel";
    const sessions = undoSessionOrder(this.result);
    [this.undoState, this.undoNote] = ["running", ""];
    try {
      const { filesRestored: count, filesFailed, filesSkipped, cancelled } = await runUndo(source, sessions);
      if (cancelled) {
        this.#tell("info", t("undoRun.stoppedToast", { count }));
      } else if (filesFailed + filesSkipped > 0) {
        this.#tell("warning", t("aiStep.result.undonePartly", { count: filesFailed + filesSkipped }));
      } else {
        this.undoState = "done";
        analytics.track("ai_step_undone", { source, sessions: sessions.length, restored: count });
        if (!this.onPage.isInSight)
          toast.success(
            count > 0 ? t("aiStep.result.undoneToast", { count }) : t("aiStep.result.undoneNote"),
          );
      }
    } catch (failure) {
      if (isAlreadyUndone(failure)) this.undoState = "done";
      else this.#tell("error", sayUndoFailure(failure, "aiStep.result.undoFailed"));
    }
    if (this.undoState === "running") this.undoState = "possible";
  }

  #tell(variant: "info" | "warning" | "error", text: string) {
    this.undoNote = text;
    if (this.onPage.isInSight) return;
    const openActivity = { label: t("interruptedUndo.openActivity"), run: () => navigate("/history") };
    toast.withAction(text, openActivity, variant);
  }
}
