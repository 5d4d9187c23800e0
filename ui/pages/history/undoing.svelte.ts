// Undoes one run of Activity: it is checked, the person decides about the files that need it, and the files go
// back. The row of the run and the two dialogs show each step; there is one run at a time.
import { tick } from "svelte";
import { call } from "../../bridge/bridge";
import type { HistoryEntry, PreflightResult, UndoResult } from "../../generated/commands";
import { analytics } from "../../analytics/analytics";
import { runTask } from "../../bridge/runTask";
import { runUndo } from "../../state/undo.svelte";
import { t } from "../../text/language.svelte";
import { sayFailure } from "../../text/say";
import { hasGivenTags } from "../../rules/givenTags";
import { sayUndoFailure, tellUndone } from "../../undo/undoAndTell";
import { defaultChoices, toResolutions, type Choices } from "./undoChoices";

export type UndoStep =
  | { kind: "checking"; entry: HistoryEntry }
  | { kind: "deciding" | "undoing"; entry: HistoryEntry; check: PreflightResult; leavesTags: boolean }
  | { kind: "done"; entry: HistoryEntry; result: UndoResult };

interface Page {
  fail: (error: string) => void;
  refresh: () => void;
}

export class Undoing {
  step = $state.raw<UndoStep | null>(null);
  choices = $state.raw<Choices>({});
  progress = $state.raw({ processed: 0, total: 0 }); // Of the check.
  isStopping = $state(false);

  private taskId = "";
  private cameFrom: Element | null = null; // The focus goes back there after the last dialog.
  private hasLeft = false;

  constructor(private readonly page: Page) {}

  async check(entry: HistoryEntry) {
    if (this.step) return;
    this.page.fail("");
    this.cameFrom = document.activeElement;
    this.step = { kind: "checking", entry };
    this.isStopping = false;
    this.progress = { processed: 0, total: 0 };
    const { id: sessionId } = entry;
    analytics.trackUndoStarted({
      undo_session_id: sessionId,
      stage: "preflight",
      source: "history",
      count: 1,
    });
    const task = runTask(
      "preflight_undo",
      { sessionId },
      { "undo-progress": (now) => (this.progress = now) },
    );
    this.taskId = task.id;
    try {
      const [check, leavesTags] = await Promise.all([task.result, hasGivenTags(entry)]);
      this.step = null;
      if (check.cancelled || this.hasLeft) {
        analytics.trackUndoCancelled("preflight", sessionId);
        return;
      }
      analytics.trackUndoPreflighted(
        sessionId,
        check.operations.map(({ status }) => status),
      );
      this.choices = defaultChoices(check);
      this.step = { kind: "deciding", entry, check, leavesTags };
      if (check.operations.some(({ status }) => status === "missing")) this.page.refresh(); // They may be all.
    } catch (failure) {
      this.step = null;
      analytics.trackUndoFailed(failure, {
        stage: "preflight",
        source: "history",
        undo_session_id: sessionId,
      });
      this.page.fail(t("history.preflightFailed", { error: sayFailure(failure) }));
    }
  }

  async run() {
    if (this.step?.kind !== "deciding") return;
    const { entry, check, leavesTags } = this.step;
    this.page.fail("");
    this.step = { kind: "undoing", entry, check, leavesTags };
    this.isStopping = false;
    this.taskId = `undo-${crypto.randomUUID()}`;
    const resolutions = { [entry.id]: toResolutions(this.choices) };
    try {
      const { results } = await runUndo("history", [entry.id], { taskId: this.taskId, resolutions });
      if (this.hasLeft) return tellUndone({ ...results[0]!, results });
      this.step = { kind: "done", entry, result: results[0]! };
      this.page.refresh();
    } catch (failure) {
      this.step = null;
      this.page.fail(sayUndoFailure(failure, "history.undoFailed"));
    }
  }

  // What is back stays back.
  async stop() {
    if (this.step?.kind !== "checking" && this.step?.kind !== "undoing") return;
    if (this.isStopping) return;
    this.isStopping = true;
    try {
      await call("cancel_sort_task", { taskId: this.taskId, reason: "stop" });
    } catch (failure) {
      console.warn("cancel_sort_task failed:", failure);
      this.isStopping = false;
    }
  }

  close() {
    if (this.step?.kind === "deciding") analytics.trackUndoCancelled("confirm", this.step.entry.id);
    this.step = null;
    void tick().then(() => this.cameFrom instanceof HTMLElement && this.cameFrom.focus());
  }

  leavePage() {
    this.hasLeft = true;
    void this.stop();
  }
}
