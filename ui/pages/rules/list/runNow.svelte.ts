// "Run now" on a rule of the list: pick a folder, count its files, ask, run, show the result. Kept, so that whoever
// leaves the page meanwhile finds the result and its undo on coming back.
import { sayFailure } from "../../../text/say";
import { pickFolder } from "../../../bridge/pickFolder";
import { toast } from "../../../components/toast.svelte";
import type { Rule } from "../../../generated/commands";
import { latest } from "../../../lib/latest";
import { FinishedRun } from "../../../rules/finishedRun.svelte";
import { hasTagAction, runRulesAndTrack } from "../../../rules/runRule.svelte";
import { FolderTooLarge, listRunFiles, runScope } from "../../../rules/runScope.svelte";
import { RunStop } from "../../../rules/runStop.svelte";
import { tellOutcome } from "../../../rules/tellOutcome";
import { kept } from "../../../state/kept.svelte";
import { t } from "../../../text/language.svelte";
import type { TextKey } from "../../../text/tables";

export class RunNow {
  step = $state<"idle" | "scanning" | "asking" | "rescanning" | "running">("idle");
  rule = $state.raw<Rule | null>(null);
  folder = $state("");
  files = $state.raw<string[]>([]);
  finished = $state.raw<FinishedRun | null>(null);
  error = $state("");
  readonly stop = new RunStop();

  #trigger = "manual";
  #reachesSubfolders = $state<boolean>(); // Only for runs by hand: watched folders go by the setting.
  #button: Element | null = null; // Gets the focus back.
  readonly #newestScan = latest();

  get isIdle(): boolean {
    return this.step === "idle" && runScope.isLoaded && !this.finished?.isUndoing;
  }

  async start(rule: Rule) {
    if (!this.isIdle || !rule.enabled) return;
    this.#button = document.activeElement;
    this.step = "scanning";
    const isNewest = this.#newestScan();
    let folder: string | undefined;
    try {
      folder = await pickFolder();
    } catch (failure) {
      if (isNewest()) this.#show(rule, { error: sayFailure(failure) });
    }
    if (!isNewest()) return;
    if (!folder) return this.cancel();
    this.#show(rule);
    [this.folder, this.#trigger] = [folder, "manual"];
    await this.#scan("automations.scanFailed");
  }

  get withSubfolders(): boolean {
    return this.#reachesSubfolders ?? runScope.includeSubfolders;
  }

  async setIncludeSubfolders(value: boolean) {
    if (this.step !== "asking") return;
    this.#reachesSubfolders = value;
    this.step = "rescanning";
    await this.#scan("uiux.rules.copy.automations.rescanFailed");
  }

  async againWithSubfolders() {
    if (!this.isIdle) return;
    this.#reachesSubfolders = true;
    this.#show(this.rule);
    [this.step, this.#trigger] = ["scanning", "rerun_with_subfolders"];
    await this.#scan("automations.scanFailed");
  }

  // Gives up what has not begun to run.
  cancel() {
    if (this.step === "running") return;
    this.#newestScan();
    this.#end();
  }

  async confirm() {
    const { rule, files: filePaths, folder: rootPath, stop } = this;
    if (this.step !== "asking" || !rule?.id || filePaths.length === 0) return;
    this.step = "running";
    const includeSubfolders = this.withSubfolders;
    try {
      const results = await runRulesAndTrack(
        {
          ruleIds: [rule.id],
          filePaths,
          rootPath,
          source: "automations_page",
          alsoTags: hasTagAction(rule),
          stop,
        },
        { include_subfolders: includeSubfolders, trigger: this.#trigger },
      );
      const result = results?.[0];
      if (result) {
        this.#show(rule, { finished: new FinishedRun([result], includeSubfolders) });
        if (!stop.onPage.isInSight) tellOutcome(result);
      }
    } catch (failure) {
      const error = t("automations.executionFailed", { error: sayFailure(failure) });
      this.#show(rule, { error });
      if (!stop.onPage.isInSight) toast.error(error);
    }
    this.#end();
  }

  // In the card of the rule. What stood there, or at another one, goes.
  #show(rule: Rule | null, { finished = null as FinishedRun | null, error = "" } = {}) {
    [this.rule, this.finished, this.error] = [rule, finished, error];
  }

  async #scan(failed: TextKey) {
    const isNewest = this.#newestScan();
    try {
      const files = await listRunFiles(this.folder, this.withSubfolders);
      if (isNewest()) [this.files, this.step] = [files, "asking"];
    } catch (failure) {
      if (!isNewest()) return;
      const error =
        failure instanceof FolderTooLarge ? failure.message : t(failed, { error: sayFailure(failure) });
      this.#show(this.rule, { error });
      this.#end();
    }
  }

  #end() {
    [this.step, this.files] = ["idle", []];
    const button = this.#button;
    if (button instanceof HTMLElement) requestAnimationFrame(() => button.focus({ preventScroll: true }));
    this.#button = null;
  }
}

export const keptRunNow = kept(() => new RunNow());
