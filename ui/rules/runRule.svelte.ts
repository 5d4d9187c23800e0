// The one way in which a page runs rules, one after another: it looks first at what they would do, and asks before more
// than a few files move. The questions are drawn by RunQuestions.svelte, over whichever page is open.
//
//   const results = await runRulesWithConfirmation({ ruleIds, filePaths, rootPath, source, alsoTags, stop });
import { analytics } from "../analytics/analytics";
import { codeOf, Failure } from "../bridge/failure";
import { toast } from "../components/toast.svelte";
import type {
  BroadMatchConfirmation,
  PhraseCode,
  RuleRunResult,
  RulesDryRunSummary,
} from "../generated/commands";
import { t } from "../text/language.svelte";
import { say } from "../text/say";
import { decideRuleRun } from "./runDecision";
import type { RunStop } from "./runStop.svelte";

export interface RuleRun {
  ruleIds: string[];
  filePaths: string[];
  rootPath: string;
  source: string; // The page, for usage events.
  alsoTags: boolean; // Then the question says that an undo leaves the tags.
  stop: RunStop;
  asksAlways?: boolean; // Nothing has told the person yet what will change.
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

// Answers one result for each rule, or null when the person said no, or stopped it before it changed anything. Throws
// what the core refuses with.
export async function runRulesWithConfirmation(run: RuleRun): Promise<RuleRunResult[] | null> {
  const { ruleIds, source } = run;
  try {
    const verdict = await checkRuleRun(run);
    if (verdict === "declined") return null;
    if (ruleIds.length > 1) return await executeAll(run);
    if (verdict === "run") {
      const result = await execute("execute_rule", run);
      if (result?.status !== "needs_confirmation" || !result.broadMatch) return result && [result];
      if (!(await confirmBroadMatch(run, result.ruleName, result.broadMatch))) return null;
    }
    const result = await execute("execute_rule_confirmed", run);
    return result && [result];
  } catch (failure) {
    const reason = kBusy.get(codeOf(failure));
    if (reason) analytics.track("automation_run_refused_busy", { source, rule_id: ruleIds[0], reason });
    throw failure;
  }
}

// The same, told as usage events from its start to its end.
export async function runRulesAndTrack(
  run: RuleRun,
  facts: { include_subfolders: boolean; trigger?: string },
) {
  const about = { source: run.source, rule_id: run.ruleIds[0], ...facts };
  const file_count = run.filePaths.length;
  const startedAt = Date.now();
  analytics.trackAutomationRunStarted({ ...about, file_count });
  try {
    const results = await runRulesWithConfirmation(run);
    if (!results) return null;
    const sum = (count: (result: RuleRunResult) => number) =>
      results.reduce((all, result) => all + count(result), 0);
    analytics.trackAutomationRunCompleted({
      ...about,
      files_processed: sum((result) => result.filesProcessed),
      files_matched: sum((result) => result.filesMatched),
      files_failed: sum((result) => result.filesFailed),
      files_missing: sum((result) => result.filesMissing),
      files_already_processed: sum((result) => result.filesAlreadyProcessed),
      rules_run: results.length,
      duration_ms: Date.now() - startedAt,
    });
    return results;
  } catch (failure) {
    analytics.trackAutomationRunFailed(failure, { ...about, file_count });
    throw failure;
  }
}

export function hasTagAction({ actions }: { actions?: { actionType: string }[] }): boolean {
  return !!actions?.some(({ actionType }) => actionType.toUpperCase() === "TAG");
}

function execute(command: "execute_rule" | "execute_rule_confirmed", run: RuleRun) {
  const { ruleIds, filePaths, rootPath, stop } = run;
  return stop.follow(
    command,
    { ruleId: ruleIds[0]!, filePaths, rootPath },
    ({ status }) => status !== "needs_confirmation",
  );
}

async function executeAll({ ruleIds, filePaths, rootPath, stop }: RuleRun): Promise<RuleRunResult[] | null> {
  const args = { ruleIds, filePaths, rootPath };
  const ran = await stop.follow("execute_rules", args, ({ results }) => results.length > 0);
  if (!ran) return null;
  const { results, errorMessage, errorMessagePhrase } = ran;
  if (errorMessage && results.length === 0) throw new Failure({ error: errorMessage, ...errorMessagePhrase });
  if (errorMessage) {
    const error = say(errorMessage, errorMessagePhrase);
    toast.warning(t("uiux.folders.copy.spaces.runAutomationsRuleSkipped", { error }));
  }
  return results;
}

async function checkRuleRun(run: RuleRun): Promise<"run" | "approved" | "declined"> {
  const { ruleIds, filePaths, rootPath, source } = run;
  ++checks;
  try {
    const preview = await run.stop
      .follow("execute_rules_dry_run", { ruleIds, filePaths, rootPath })
      .catch((failure) => {
        // The core asks about single rules only, and not about a few files.
        if (ruleIds.length > 1 || run.asksAlways) throw failure;
        console.error("Rule preview failed, running with the engine guard only:", failure);
      });
    if (preview === null) return "declined";
    if (!preview || !asksFirst(run, preview)) return "run";
    const facts = {
      source,
      trigger: "manual",
      rule_id: ruleIds[0],
      files_moved: preview.filesMoved,
      destination_count: preview.destinationCount,
      source_folder_count: preview.sourceFolderCount,
      file_count: filePaths.length,
      rule_count: ruleIds.length,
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

function asksFirst({ asksAlways }: RuleRun, preview: RulesDryRunSummary): boolean {
  if (asksAlways) return preview.filesMoved + preview.filesChangedInPlace > 0;
  return decideRuleRun(preview).kind === "confirm";
}

async function confirmBroadMatch(run: RuleRun, ruleName: string, broadMatch: BroadMatchConfirmation) {
  const facts = {
    source: run.source,
    rule_id: run.ruleIds[0],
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
