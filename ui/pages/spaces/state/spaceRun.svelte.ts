// Runs all rules of a Space over its folder. It looks first at what they would do, and waits for a yes before more
// than a few files move. A run on opening says nothing when it has nothing to do.
import { analytics } from "../../../analytics/analytics";
import { Failure } from "../../../bridge/failure";
import { toast, type ToastVariant } from "../../../components/toast.svelte";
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
import { undo } from "../../../state/undo.svelte";
import { number, t } from "../../../text/language.svelte";
import { say, sayAll, sayFailure } from "../../../text/say";

export type Trigger = "manual" | "auto_on_open";

interface Said {
  variant: ToastVariant;
  texts: string[];
}

interface Order {
  spaceId: string;
  trigger: Trigger;
  withSubfolders: boolean;
  args: { ruleIds: string[]; filePaths: string[]; rootPath: string };
}

export class SpaceRun {
  busy = $state.raw<{ spaceId: string; trigger: Trigger; step: "checking" | "running" }>();
  question = $state.raw<Order & { preview: RulesDryRunSummary }>();
  last = $state.raw<{ spaceId: string; run: FinishedRun }>();
  // How the last run went, until that is closed. An undo since then makes it untrue.
  said = $state.raw<Said & { spaceId: string; undosBefore: number }>();
  readonly stop = new RunStop();

  readonly #newest = latest();

  async start(space: Space, ruleIds: string[], trigger: Trigger, only?: string[]) {
    if (this.busy) return;
    const warn = (text: string) => {
      if (trigger === "manual") this.#say(space.id, { variant: "warning", texts: [text] });
    };
    if (ruleIds.length === 0) return warn(t("uiux.folders.copy.spaces.noAutomationsAssignedWarning"));
    const isWanted = this.#newest();
    this.question = this.last = this.said = undefined;

    await this.#work(space.id, trigger, "checking", async () => {
      const filePaths = only ?? (await listSpaceFiles(space, warn));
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
      const text = t("uiux.folders.copy.spaces.runAutomationsFailed", { error: sayFailure(failure) });
      this.#say(spaceId, { variant: "error", texts: [text] });
      analytics.trackAutomationRunFailed(failure, { source: "space", trigger });
    } finally {
      this.busy = undefined;
    }
  }

  #say(spaceId: string, said: Said) {
    this.said = { ...said, spaceId, undosBefore: undo.ended };
    if (!this.stop.onPage.isInSight) for (const text of said.texts) toast[said.variant](text);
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
    if (ran.results.length === 0) {
      const error = ran.errorMessage ?? t("uiux.folders.copy.spaces.noAutomationRan");
      throw new Failure({ error, ...ran.errorMessagePhrase });
    }
    this.last = { spaceId, run: new FinishedRun(ran.results, order.withSubfolders) };
    const said = outcomeOf(ran, trigger);
    if (said) this.#say(spaceId, said);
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
  tell: (text: string) => void,
): Promise<string[] | null> {
  if (!runScope.isLoaded) await loadIncludeSubfolders();
  try {
    return await listRunFiles(folderPath);
  } catch (failure) {
    if (!(failure instanceof FolderTooLarge)) throw failure;
    tell(t("spaces.folderTooManyFiles"));
    return null;
  }
}

function whyNothing({ rulesEvaluated, warnings, warningPhrases }: RulesDryRunSummary): string {
  return rulesEvaluated
    ? t("uiux.folders.copy.spaces.automationsCompleteNoMatch")
    : t("uiux.folders.copy.spaces.automationsPreviewFailed", {
        error: sayAll(warnings, warningPhrases)[0] ?? "",
      });
}

function outcomeOf(ran: RulesRunResult, trigger: Trigger): Said | undefined {
  const { filesMatched, filesProcessed, filesChanged, filesFailed, errorMessage } = ran;
  const isManual = trigger === "manual";
  if (!isManual && filesProcessed + filesFailed === 0) return undefined;

  const outcome = (): [ToastVariant, string] => {
    if (filesFailed > 0) {
      const counts = { processed: number(filesChanged), failed: number(filesFailed) };
      return ["warning", t("uiux.folders.copy.spaces.automationsCompletePartial", counts)];
    }
    if (ran.results.some((result) => runOutcome(result) === "stopped"))
      return ["info", t("automations.stoppedMidway")];
    if (filesMatched === 0) return ["info", t("uiux.folders.copy.spaces.automationsCompleteNoMatch")];
    if (filesProcessed === 0) {
      const { size } = new Set(ran.results.flatMap(({ matchedPaths }) => matchedPaths)); // None has moved.
      return ["info", t("spaces.automationsCompleteInPlace", { count: size })];
    }
    return ["success", t("uiux.folders.copy.spaces.automationsCompleteAll", { count: filesChanged })];
  };
  const [variant, text] = outcome();
  if (!errorMessage || !isManual) return { variant, texts: [text] };
  const error = say(errorMessage, ran.errorMessagePhrase);
  return {
    variant: "warning",
    texts: [t("uiux.folders.copy.spaces.runAutomationsRuleSkipped", { error }), text],
  };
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
