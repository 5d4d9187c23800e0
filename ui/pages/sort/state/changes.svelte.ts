// The plan is changed in the person's own words, while they go on looking at it. What they change by hand meanwhile
// counts more than what a model says of the same file.
import { analytics } from "../../../analytics/analytics";
import { codeOf } from "../../../bridge/failure";
import type { Task } from "../../../bridge/runTask";
import { askForChange, changedRows, tellChange, type Change, type ShownPlan } from "../../../plan/planChange";
import { withSignals } from "../../../plan/contents";
import type { ReviewRow, ScannedFile } from "../../../plan/planReview";
import { rowKey } from "../../../plan/planTree";
import { Preparation } from "../../../plan/preparation.svelte";
import { modelTrouble } from "../../../plan/recovery";
import { sentences, t } from "../../../text/language.svelte";
import type { Review, RowState, RowStates } from "./review.svelte";

interface Outcome {
  text: string;
  isError?: boolean;
  needsNewPlan?: string; // The whole wish, which no change of some rows fulfils.
}

const kNone: RowStates = new Map();

const isSame = (one: RowState | undefined, other: RowState | undefined) =>
  one?.row === other?.row && one?.edit === other?.edit && one?.isSkipped === other?.isSkipped;

export class Changes {
  wish = $state("");
  isAsking = $state(false);
  outcome = $state.raw<Outcome>();
  #made = $state.raw<readonly { wish: string; before: RowStates; after: RowStates }[]>([]);

  readonly preparation = new Preparation("sort_page");
  readonly #review: Review;
  #task: Task<Change> | undefined;

  constructor(review: Review) {
    this.#review = review;
  }

  // It can be taken back, and then the one before it.
  get last() {
    return this.#made.at(-1);
  }

  ask = async () => {
    const wish = this.wish.trim();
    if (!wish || this.isAsking) return;
    const plan = this.#shownPlan;
    const since = this.#review.states;
    const task = askForChange(plan, wish, this.#read);
    this.#task = task;
    this.outcome = undefined;
    this.isAsking = true;
    try {
      const change = await task.result;
      if (this.#task === task) this.#take(change, plan, wish, since);
    } catch (failure) {
      if (this.#task === task) this.#explain(failure);
    } finally {
      if (this.#task === task) this.stop();
    }
  };

  stop = () => {
    void this.#task?.stop().catch((failure) => console.warn("[sort] stop:", failure));
    this.#task = undefined;
    this.isAsking = false;
  };

  takeBack = () => {
    if (this.isAsking) return;
    this.#restore();
    this.outcome = { text: t("sort.change.undone") };
  };

  clear() {
    this.stop();
    this.wish = "";
    this.outcome = undefined;
    this.#made = [];
  }

  readonly #read = async (files: readonly ScannedFile[], signal: AbortSignal) => {
    await this.preparation.run(() => withSignals(files), signal);
    const known = await withSignals(files);
    return known && this.preparation.withTried(known);
  };

  get #shownPlan(): ShownPlan {
    const { plan, rows, skipped, tickedCopies } = this.#review;
    return {
      folder: plan.folder,
      prompt: plan.prompt,
      files: plan.files,
      byNames: plan.byNames,
      rows,
      skipped,
      allowedFolders: plan.constraint?.allowed_folders,
      strictFolders: plan.constraint?.strict_subfolder_match,
      copies: tickedCopies,
      lastChange: this.last?.wish,
    };
  }

  #take(change: Change, plan: ShownPlan, wish: string, since: RowStates) {
    if (change.newPlan)
      return void (this.outcome = { text: t("sort.change.newPlan"), needsNewPlan: change.newPlan });
    const now = this.#review.states;
    const isUntouched = (row: ReviewRow) => isSame(since.get(rowKey(row)), now.get(rowKey(row)));
    const restored = change.undo ? this.#restore() : kNone;
    const { rows, leftOut } = changedRows(change, plan);
    const states = new Map(
      rows.filter(isUntouched).map((row) => {
        const key = rowKey(row);
        return [key, { row, edit: undefined, isSkipped: leftOut.has(key) }];
      }),
    );
    const before = this.#review.replace(states, this.#review.states);
    if (before.size) this.#made = [...this.#made, { wish, before, after: this.#review.states }];
    const changed = rows.filter((row) => before.has(rowKey(row)));
    const told = (!restored.size || changed.length > 0) && tellChange(change, changed, plan);
    this.outcome = { text: sentences([restored.size > 0 && t("sort.change.undone"), told]) };
    this.wish = "";
    const facts = { changed: changed.length, refused: change.refused.length, untold: change.untold };
    analytics.trackSort("plan_changed", { ...facts, undo: change.undo, source: "sort_page" });
  }

  #restore(): RowStates {
    const { last } = this;
    this.#made = this.#made.slice(0, -1);
    return last ? this.#review.replace(last.before, last.after) : kNone;
  }

  #explain(failure: unknown) {
    if (codeOf(failure) === "task.stopped") return;
    const error = codeOf(failure) === "llm.unreadable" ? t("sort.change.unreadable") : modelTrouble(failure);
    this.outcome = { text: t("sort.change.failed", { error }), isError: true };
  }
}
