// A real sort of the folder's first few documents: planned, applied with a backup, and taken back.
import { runTask, type Task } from "../../bridge/runTask";
import type { SortingPlan, SortingResult } from "../../generated/commands";
import { nameOf } from "../../lib/paths";
import { applyPlan, tellNotMoved, type ApplyOutcome } from "../../plan/applyPlan";
import { kFirstLaunchPrompt } from "../../plan/sortPrompt";
import { isAlreadyUndone, runUndo, type UndoTotals } from "../../state/undo.svelte";
import { contentLanguageName, sentences, t } from "../../text/language.svelte";
import { say, sayFailure } from "../../text/say";
import { sayUndoFailure } from "../../undo/undoAndTell";
import { extensionOf } from "./documents";

export const kSampleSize = 30;

export class SampleSort {
  work = $state<"planning" | "applying" | "undoing">();
  rows = $state.raw<SortingPlan[]>([]);
  note = $state(""); // What the core says about the whole plan.
  planError = $state("");
  moved = $state(0); // Files that Undo would put back.
  applyError = $state("");
  undoMessage = $state("");

  #folder: string;
  #documents: string[];
  #planning: Task<SortingResult> | undefined;
  #sessionId: string | null = null;

  constructor(folder: string, documents: string[]) {
    this.#folder = folder;
    this.#documents = documents.slice(0, kSampleSize);
  }

  async plan() {
    if (this.work) return;
    this.work = "planning";
    this.planError = "";
    const files = this.#documents.map((path) => ({
      name: nameOf(path),
      path,
      extension: `.${extensionOf(path)}`,
      size: 0,
    }));
    try {
      this.#planning = runTask("preview_sort", {
        files,
        basePath: this.#folder,
        prompt: kFirstLaunchPrompt,
        renameFiles: false,
        contentLanguage: contentLanguageName(),
      });
      const { sortingPlan, message, messagePhrase } = await this.#planning.result;
      this.rows = sortingPlan;
      this.note = say(message ?? "", messagePhrase);
    } catch (failure) {
      this.planError = sayFailure(failure);
    }
    this.work = undefined;
  }

  stopPlanning() {
    this.#planning
      ?.stop("teardown")
      .catch((failure) => console.warn("[first launch] the plan goes on:", failure));
  }

  async apply() {
    this.work = "applying";
    const outcome = await applyPlan({
      folder: this.#folder,
      prompt: "",
      plan: this.rows,
      backupMode: "force",
    }).result;
    if (outcome.kind === "applied") {
      this.#sessionId = outcome.result.sessionId;
      this.moved = outcome.result.movedFiles;
    }
    this.applyError = troubleOf(outcome);
    this.work = undefined;
  }

  async undo() {
    if (this.work || !this.#sessionId) return;
    this.work = "undoing";
    const { message, isBack } = await undoSort(this.#sessionId);
    this.undoMessage = message;
    if (isBack) this.moved = 0;
    this.work = undefined;
  }
}

function troubleOf(outcome: ApplyOutcome): string {
  if (outcome.kind === "applied") {
    const { movedFiles, failedFiles } = outcome.result;
    if (failedFiles > 0) return tellNotMoved(outcome.result);
    return movedFiles > 0 ? "" : t("onboarding.nothingMoved");
  }
  const reason = outcome.kind === "failed" ? sayFailure(outcome.failure) : "";
  return sentences([
    t(outcome.isPutBack ? "onboarding.applyFailed" : "onboarding.applyFailedMidway"),
    reason,
  ]);
}

export async function undoSort(sessionId: string): Promise<{ message: string; isBack: boolean }> {
  try {
    const totals = await runUndo("onboarding", [sessionId]);
    return { message: undoText(totals), isBack: totals.filesRestored > 0 };
  } catch (failure) {
    return { message: sayUndoFailure(failure, "history.undoFailed"), isBack: isAlreadyUndone(failure) };
  }
}

function undoText({ filesRestored: count, filesSkipped, filesFailed, cancelled }: UndoTotals): string {
  if (cancelled) return t("undoRun.stoppedToast", { count });
  if (count === 0) return t("onboarding.undo.none");
  const left = filesSkipped + filesFailed;
  const done = t("onboarding.undo.done", { count });
  return left > 0 ? `${done} ${t("onboarding.undo.left", { count: left })}` : done;
}
