// When a run of rules asks first, and how it ended.
import type { RuleRunResult, RulesDryRunSummary } from "../generated/commands";
import { nameOf } from "../lib/paths";

const kMovesWithoutAsking = 10;
const kLargeChange = 200; // Files.

export type RunDecision =
  | { kind: "nothing-to-do" }
  | { kind: "proceed" }
  | { kind: "confirm"; filesMoved: number; destinationCount: number };

export function decideRuleRun(
  { filesMatched, filesMoved, destinationCount }: RulesDryRunSummary,
  threshold = kMovesWithoutAsking,
): RunDecision {
  if (filesMatched <= 0) return { kind: "nothing-to-do" };
  return filesMoved <= threshold ? { kind: "proceed" } : { kind: "confirm", filesMoved, destinationCount };
}

export function isLargeChange(preview: RulesDryRunSummary, filesEvaluated: number): boolean {
  const changed = preview.filesMoved + preview.filesChangedInPlace;
  return changed >= kLargeChange && 2 * changed > filesEvaluated;
}

export function isOutsideRoot(path: string, root?: string): boolean {
  return !!root && !`${path}/`.startsWith(withSlash(root));
}

// A destination as it is called in the folder of the run. One outside it is shown whole.
export function displayPathUnder(path: string, root?: string): string {
  if (!root) return nameOf(path);
  if (isOutsideRoot(path, root)) return path;
  return path.slice(withSlash(root).length).replace(/^\/+/, "") || nameOf(root.replace(/\/+$/, "")) || path;
}

function withSlash(folder: string): string {
  return folder.replace(/\/*$/, "/");
}

export type RunOutcome = "success" | "partial" | "no_match" | "skipped" | "stopped";

export function runOutcome(result: RuleRunResult): RunOutcome {
  const { status, filesFailed, filesMatched, filesProcessed, filesEvaluated, filesMissing } = result;
  // Only a stop leaves a message. One that came after the last file has changed nothing.
  if (result.errorMessage && filesProcessed + result.filesSkipped < filesMatched) return "stopped";
  if (status === "success" || status === "partial" || status === "no_match" || status === "skipped")
    return status;
  if (filesFailed > 0) return "partial";
  if (filesMatched === 0) return filesEvaluated > 0 || filesMissing > 0 ? "no_match" : "success";
  return filesProcessed === 0 ? "skipped" : "success";
}
