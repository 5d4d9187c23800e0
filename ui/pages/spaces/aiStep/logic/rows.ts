// The rows of a run, and what became of them.
import type { AiStepApplyResult, PreviewRow } from "../../../../generated/commands";

export type RowFilter = "all" | PreviewRow["kind"];

// Whether applying it does anything. A row that the AI leaves in place may still be renamed by a rule.
export function isSelectableRow({ moves, rulesPending, aiRefined }: PreviewRow): boolean {
  return Boolean(moves || rulesPending || aiRefined);
}

export function filterRowsByKind(rows: PreviewRow[], filter: RowFilter): PreviewRow[] {
  return filter === "all" ? rows : rows.filter(({ kind }) => kind === filter);
}

// Newest first, as an undo must take them.
export function undoSessionOrder({ aiSessionId, ruleSessionIds }: AiStepApplyResult): string[] {
  return [...ruleSessionIds, ...(aiSessionId ? [aiSessionId] : [])].reverse();
}

export const filesChangedCount = (result: AiStepApplyResult) =>
  result.ruleFilesProcessed + result.aiFilesMoved;
export const filesFailedCount = (result: AiStepApplyResult) => result.ruleFilesFailed + result.aiFilesFailed;
