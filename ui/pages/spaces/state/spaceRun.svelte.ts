// Runs all rules of a Space over its folder. It looks first at what they would do, and waits for a yes before more
// than a few files move. A run on opening says nothing when it has nothing to do.
import { analytics } from "../../../analytics/analytics";
import { errorText } from "../../../bridge/failure";
import { toast } from "../../../components/toast.svelte";
import type { RulesDryRunSummary, RulesRunResult, Space } from "../../../generated/commands";
import { latest } from "../../../lib/latest";
import { FinishedRun } from "../../../rules/finishedRun.svelte";
import { decideRuleRun, runOutcome } from "../../../rules/runDecision";
import {
  FolderTooLarge,
  listRunFiles,
  loadIncludeSubfolders,
  runScope,
} from "../../../rules/runScope.svelte";
import { RunStop } from "../../../rules/runStop.svelte";
import { number, t } from "../../../text/language.svelte";

export type Trigger = "manual" | "auto_on_open";

interface Order {
  spaceId: string;
  trigger: Trigger;
  withSubfolders: boolean;
  args: { ruleIds: string[]; filePaths: string[]; rootPath: string };
}

export class SpaceRun {
  busy = $state.raw<{ spaceId: string; trigger: Trigger; step: "checking" | "running" }>();
  question = $state.raw<Order & { preview: RulesDryRunSummary }>();
  last = $state.raw<{ spaceId: string; runs: FinishedRun[] }>(); // One for each rule.
  readonly stop = new RunStop();

  readonly #newest = latest();

  async start(space: Space, ruleIds: string[], trigger: Trigger) {
    if (this.busy) return;
    const warn = (text: string) => void (trigger === "manual" && toast.warning(text));
    if (ruleIds.length === 0) return warn(t("uiux.folders.copy.spaces.noAutomationsAssignedWarning"));
    const isWanted = this.#newest();
    this.question = this.last = undefined;

    await this.#work(space.id, trigger, "checking", async () => {
      const filePaths = await listSpaceFiles(space, { isSilent: trigger !== "manual" });
      if (!filePaths || !isWanted()) return;
      if (filePaths.length === 0) return warn(t("uiux.folders.copy.spaces.noFilesInFolder"));
      const args = { ruleIds, filePaths, rootPath: space.folderPath };
      const order = { spaceId: space.id, trigger, withSubfolders: runScope.includeSubfolders, args };
      const preview = await this.stop.follow("execute_rules_dry_run", args);
      if (!preview || !isWanted()) return;

      const { kind } = decideRuleRun(preview);
      if (kind === "nothing-to-do") warn(whyNothing(preview));
      else if (kind === "proceed") await this.#execute(order);
      else this.#ask({ ...order, preview });
    });
  }

  // It runs on the files of the preview, whatever has come since.
  async accept() {
    const { question } = this;
    if (!question || this.busy) return;
    analytics.trackAutomationConfirmAccepted(factsOf(question));
    this.question = undefined;
    await this.#work(question.spaceId, question.trigger, "running", () => this.#execute(question));
  }

  // Gives up what has not begun to move files.
  decline(reason: "declined" | "navigated_away") {
    this.#newest();
    if (this.question) analytics.trackAutomationConfirmCancelled({ ...factsOf(this.question), reason });
    this.question = undefined;
  }

  async #work(spaceId: string, trigger: Trigger, step: "checking" | "running", steps: () => Promise<void>) {
    this.busy = { spaceId, trigger, step };
    try {
      await steps();
    } catch (failure) {
      const error = errorText(failure);
      toast.error(t("uiux.folders.copy.spaces.runAutomationsFailed", { error }));
      analytics.trackAutomationRunFailed(error, { source: "space", trigger });
    } finally {
      this.busy = undefined;
    }
  }

  #ask(question: Order & { preview: RulesDryRunSummary }) {
    this.question = question;
    analytics.trackAutomationConfirmShown({ ...factsOf(question), ...scopeOf(question) });
  }

  async #execute(order: Order) {
    const { spaceId, trigger, args } = order;
    const about = { source: "space", trigger, ...scopeOf(order) };
    const startedAt = Date.now();
    this.busy = { spaceId, trigger, step: "running" };
    analytics.trackAutomationRunStarted({ ...about, file_count: args.filePaths.length });

    const ran = await this.stop.follow("execute_rules", args, ({ results }) => results.length > 0);
    if (!ran) return;
    if (ran.results.length === 0) throw new Error(ran.errorMessage ?? "all automations failed");
    this.last = { spaceId, runs: ran.results.map((result) => new FinishedRun(result, order.withSubfolders)) };
    tell(ran, trigger);
    analytics.trackAutomationRunCompleted({
      ...about,
      files_processed: ran.filesProcessed,
      files_matched: ran.filesMatched,
      files_failed: ran.filesFailed,
      files_missing: ran.filesMissing,
      files_already_processed: ran.filesAlreadyProcessed,
      rules_run: ran.rulesRun,
      duration_ms: Date.now() - startedAt,
    });
  }
}

// Null for a folder that holds too many; that has been told then.
export async function listSpaceFiles(
  { folderPath }: Space,
  { isSilent = false } = {},
): Promise<string[] | null> {
  if (!runScope.isLoaded) await loadIncludeSubfolders();
  try {
    return await listRunFiles(folderPath);
  } catch (failure) {
    if (!(failure instanceof FolderTooLarge)) throw failure;
    if (!isSilent) toast.error(t("spaces.folderTooManyFiles"));
    return null;
  }
}

function whyNothing({ rulesEvaluated, warnings }: RulesDryRunSummary): string {
  return rulesEvaluated
    ? t("uiux.folders.copy.spaces.automationsCompleteNoMatch")
    : t("uiux.folders.copy.spaces.automationsPreviewFailed", { error: warnings[0] ?? "" });
}

function tell(ran: RulesRunResult, trigger: Trigger) {
  const { filesMatched, filesProcessed, filesFailed, filesSkipped, errorMessage: error } = ran;
  const isManual = trigger === "manual";
  if (error && isManual) toast.warning(t("uiux.folders.copy.spaces.runAutomationsRuleSkipped", { error }));
  if (!isManual && filesProcessed + filesFailed === 0) return;

  if (filesFailed > 0) {
    const counts = { processed: number(filesProcessed), failed: number(filesFailed) };
    toast.warning(t("uiux.folders.copy.spaces.automationsCompletePartial", counts));
  } else if (ran.results.some((result) => runOutcome(result) === "stopped")) {
    toast.info(t("automations.stoppedMidway"));
  } else if (filesMatched === 0) {
    toast.info(t("uiux.folders.copy.spaces.automationsCompleteNoMatch"));
  } else if (filesProcessed === 0) {
    toast.info(t("spaces.automationsCompleteInPlace", { count: filesSkipped || filesMatched }));
  } else {
    toast.success(t("uiux.folders.copy.spaces.automationsCompleteAll", { count: filesProcessed }));
  }
}

function factsOf({ trigger, preview }: { trigger: Trigger; preview: RulesDryRunSummary }) {
  return {
    source: "space",
    trigger,
    files_moved: preview.filesMoved,
    destination_count: preview.destinationCount,
  };
}

function scopeOf({ args, withSubfolders }: Order) {
  return { rule_count: args.ruleIds.length, include_subfolders: withSubfolders };
}
