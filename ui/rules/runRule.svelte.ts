// The one way in which a page runs a rule: it looks first at what the rule would do, and asks before more than a few
// files move. The questions are drawn by RunQuestions.svelte, over whichever page is open.
//
//   const result = await runRuleWithConfirmation({ ruleId, filePaths, rootPath, source, alsoTags, stop });
import { analytics } from "../analytics/analytics";
import { codeOf } from "../bridge/failure";
import type {
  BroadMatchConfirmation,
  PhraseCode,
  RuleRunResult,
  RulesDryRunSummary,
} from "../generated/commands";
import { decideRuleRun } from "./runDecision";
import type { RunStop } from "./runStop.svelte";

export interface RuleRun {
  ruleId: string;
  filePaths: string[];
  rootPath: string;
  source: string; // The page, for usage events.
  alsoTags: boolean; // Then the question says that an undo leaves the tags.
  stop: RunStop;
}

type Question =
  | { kind: "preview"; preview: RulesDryRunSummary; run: RuleRun }
  | { kind: "broadMatch"; broadMatch: BroadMatchConfirmation; ruleName: string; run: RuleRun };

// Refusals because of another run, as usage events call them.
const kBusy = new Map<PhraseCode | undefined, string>([
  ["rules.already_running", "same_rule"],
  ["rules.folder_busy", "same_folder"],
]);

let open = $state.raw<(Question & { resolve: (isYes: boolean) => void }) | null>(null);
let checks = $state(0);

export const ruleRun = {
  get question() {
    return open;
  },
  get isChecking(): boolean {
    return checks > 0;
  },
};

// Answers null when the person said no, or stopped it before it changed anything. Throws what the core refuses with.
export async function runRuleWithConfirmation(run: RuleRun): Promise<RuleRunResult | null> {
  const { ruleId, source } = run;
  try {
    const verdict = await checkRuleRun(run);
    if (verdict === "declined") return null;
    if (verdict === "run") {
      const result = await execute("execute_rule", run);
      if (result?.status !== "needs_confirmation" || !result.broadMatch) return result;
      if (!(await confirmBroadMatch(run, result.ruleName, result.broadMatch))) return null;
    }
    return await execute("execute_rule_confirmed", run);
  } catch (failure) {
    const reason = kBusy.get(codeOf(failure));
    if (reason) analytics.track("automation_run_refused_busy", { source, rule_id: ruleId, reason });
    throw failure;
  }
}

// The same, told as usage events from its start to its end.
export async function runRuleAndTrack(
  run: RuleRun,
  facts: { include_subfolders: boolean; trigger?: string },
) {
  const about = { source: run.source, rule_id: run.ruleId, ...facts };
  const file_count = run.filePaths.length;
  const startedAt = Date.now();
  analytics.trackAutomationRunStarted({ ...about, file_count });
  try {
    const result = await runRuleWithConfirmation(run);
    if (!result) return null;
    analytics.trackAutomationRunCompleted({
      ...about,
      files_processed: result.filesProcessed,
      files_matched: result.filesMatched,
      files_failed: result.filesFailed,
      files_missing: result.filesMissing,
      files_already_processed: result.filesAlreadyProcessed,
      rules_run: 1,
      duration_ms: Date.now() - startedAt,
    });
    return result;
  } catch (failure) {
    analytics.trackAutomationRunFailed(failure, { ...about, file_count });
    throw failure;
  }
}

export function hasTagAction({ actions }: { actions?: { actionType: string }[] }): boolean {
  return !!actions?.some(({ actionType }) => actionType.toUpperCase() === "TAG");
}

function execute(command: "execute_rule" | "execute_rule_confirmed", run: RuleRun) {
  const { ruleId, filePaths, rootPath, stop } = run;
  return stop.follow(
    command,
    { ruleId, filePaths, rootPath },
    ({ status }) => status !== "needs_confirmation",
  );
}

async function checkRuleRun(run: RuleRun): Promise<"run" | "approved" | "declined"> {
  const { ruleId, filePaths, rootPath, source } = run;
  ++checks;
  try {
    const preview = await run.stop
      .follow("execute_rules_dry_run", { ruleIds: [ruleId], filePaths, rootPath })
      .catch(
        (failure) => void console.error("Rule preview failed, running with the engine guard only:", failure),
      );
    if (preview === null) return "declined";
    if (!preview || decideRuleRun(preview).kind !== "confirm") return "run";
    const facts = {
      source,
      trigger: "manual",
      rule_id: ruleId,
      files_moved: preview.filesMoved,
      destination_count: preview.destinationCount,
      source_folder_count: preview.sourceFolderCount,
      file_count: filePaths.length,
      rule_count: 1,
    };
    analytics.track("automation_confirm_shown", facts);
    const isYes = await ask({ kind: "preview", preview, run });
    if (isYes) analytics.trackAutomationConfirmAccepted(facts);
    else analytics.trackAutomationConfirmCancelled({ ...facts, reason: "declined" });
    return isYes ? "approved" : "declined";
  } finally {
    --checks;
  }
}

async function confirmBroadMatch(run: RuleRun, ruleName: string, broadMatch: BroadMatchConfirmation) {
  const facts = {
    source: run.source,
    rule_id: run.ruleId,
    files_matched: broadMatch.filesToChange,
    file_count: broadMatch.filesEvaluated,
    folders: broadMatch.destinationFolders,
  };
  analytics.track("automation_broad_match_shown", { ...facts, new_folders: broadMatch.newFolders });
  const isYes = await ask({ kind: "broadMatch", broadMatch, ruleName, run });
  analytics.track(isYes ? "automation_broad_match_confirmed" : "automation_broad_match_cancelled", facts);
  return isYes;
}

// Runs of two pages can meet. The later one gets a no: a question never changes under the person's eyes.
function ask(question: Question): Promise<boolean> {
  if (open) return Promise.resolve(false);
  return new Promise((settle) => {
    open = {
      ...question,
      resolve(isYes) {
        open = null;
        settle(isYes);
      },
    };
  });
}
