// The other way to sort a folder: with one of the person's rules, and without a model.
import { analytics } from "../../../analytics/analytics";
import { call } from "../../../bridge/bridge";
import { sayFailure } from "../../../text/say";
import { toast } from "../../../components/toast.svelte";
import type { Rule } from "../../../generated/commands";
import { FinishedRun } from "../../../rules/finishedRun.svelte";
import { hasTagAction, runRulesAndTrack } from "../../../rules/runRule.svelte";
import { RunStop } from "../../../rules/runStop.svelte";
import { tellOutcome } from "../../../rules/tellOutcome";
import { t } from "../../../text/language.svelte";
import type { SortParts } from "./parts.svelte";

export class SavedRule {
  isWanted = $state(false); // In the place of a prompt.
  enabledRules = $state.raw<Rule[]>([]);
  selectedId = $state<string | null>(null);
  finished = $state.raw<FinishedRun>();
  readonly stop = new RunStop();

  readonly #sort: SortParts;

  constructor(sort: SortParts) {
    this.#sort = sort;
  }

  get selected(): Rule | undefined {
    return this.enabledRules.find(({ id }) => id === this.selectedId);
  }

  get canRun(): boolean {
    const { state, folder } = this.#sort;
    return state === "selected" && !folder.isScanning && !folder.failure && folder.files.length > 0;
  }

  async loadRules() {
    const rules = await call("get_rules").catch((failure) => console.warn("[sort] no rules:", failure));
    this.enabledRules = rules?.filter(({ enabled }) => enabled) ?? [];
  }

  want(isWanted: boolean) {
    [this.isWanted, this.selectedId] = [isWanted, null];
    analytics.trackClick(isWanted ? "sort_switch_to_automation" : "sort_switch_to_prompt", "sort");
  }

  run = async () => {
    const [sort, rule] = [this.#sort, this.selected];
    if (!rule?.id || !this.canRun) return;
    const { path: rootPath, files, includeSubfolders } = sort.folder;
    const filePaths = files.map(({ path }) => path);
    [sort.error, sort.state] = [undefined, "sorting"];
    try {
      const results = await runRulesAndTrack(
        {
          ruleIds: [rule.id],
          filePaths,
          rootPath,
          source: "sort_page",
          alsoTags: hasTagAction(rule),
          stop: this.stop,
        },
        { include_subfolders: includeSubfolders },
      );
      const result = results?.[0];
      if (result) this.finished = new FinishedRun([result], includeSubfolders);
      if (result && sort.hasLeft) tellOutcome(result);
      sort.state = result ? "applied" : "selected";
    } catch (failure) {
      const text = t("sort.error.automationFailed", { error: sayFailure(failure) });
      [sort.error, sort.state] = [{ text }, "selected"];
      if (sort.hasLeft) toast.error(text);
    }
  };
}
