// A run that has ended, and its undo.
import type { RuleRunResult } from "../generated/commands";
import { OnPage } from "../state/onPage.svelte";
import { undoAndTell } from "../undo/undoAndTell";

export class FinishedRun {
  isUndoing = $state(false);
  isUndone = $state(false);
  readonly place = new OnPage();

  constructor(
    readonly result: RuleRunResult,
    readonly withSubfolders: boolean, // As it was for this run.
  ) {}

  // A run that moved nothing, such as one that only tags, is not in History.
  get canUndo(): boolean {
    return !!this.result.sessionId && !this.isUndone;
  }

  async undo(source: string) {
    if (!this.canUndo || this.isUndoing) return;
    this.isUndoing = true;
    this.isUndone = await undoAndTell(
      source,
      [this.result.sessionId],
      {},
      {
        isToldThere: () => this.place.isInSight,
      },
    );
    this.isUndoing = false;
  }
}
