// A run that has ended, of one rule or of several together, and its undo.
import type { RuleRunResult } from "../generated/commands";
import { OnPage } from "../state/onPage.svelte";
import { undoAndTell } from "../undo/undoAndTell";
import { runOutcome } from "./runDecision";

export class FinishedRun {
  isUndoing = $state(false);
  isUndone = $state(false);
  readonly place = new OnPage();

  readonly result: RuleRunResult; // Of all rules.

  constructor(
    readonly results: readonly RuleRunResult[], // One for each.
    readonly withSubfolders: boolean, // As it was for this run.
  ) {
    this.result = joined(results);
  }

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

function joined(results: readonly RuleRunResult[]): RuleRunResult {
  const [first, ...others] = results;
  if (others.length === 0) return first!;
  const sum = (count: (result: RuleRunResult) => number) => results.reduce((all, one) => all + count(one), 0);
  const filesFailed = sum((one) => one.filesFailed);
  const filesMatched = sum((one) => one.filesMatched);
  const filesProcessed = sum((one) => one.filesProcessed);
  const stopped = results.find((one) => runOutcome(one) === "stopped");
  return {
    ...(stopped ?? first!),
    ruleName: "",
    sessionId: results.find(({ sessionId }) => sessionId)?.sessionId ?? "", // They share it.
    status: filesFailed ? "partial" : filesProcessed ? "success" : filesMatched ? "skipped" : "no_match",
    filesEvaluated: Math.max(...results.map((one) => one.filesEvaluated)),
    filesMatched,
    filesProcessed,
    filesFailed,
    filesSkipped: sum((one) => one.filesSkipped),
    filesAlreadyProcessed: sum((one) => one.filesAlreadyProcessed),
    filesMissing: sum((one) => one.filesMissing),
    actionLogs: results.flatMap((one) => one.actionLogs),
  };
}
