// What the page knows beside the Spaces themselves: the rules, each folder's numbers, and whether files are read.
import { SvelteMap } from "svelte/reactivity";
import { call } from "../../../bridge/bridge";
import { isOn } from "../../../bridge/isOn";
import type { Rule, Space, SpaceKgStats } from "../../../generated/commands";
import { ai } from "../../../state/ai.svelte";
import { Fetched } from "../../../state/fetched.svelte";

export class Overview {
  readonly rules = new Fetched(() => call("get_rules"));
  readonly stats = new SvelteMap<string, SpaceKgStats>(); // By folder. Missing while not known.
  readonly missed = new SvelteMap<string, string[]>(); // By Space: new files that came while it wasn't watched.
  readsContents = $state<boolean>(); // The setting "content analysis"; not known at first.

  async load() {
    void this.rules.load();
    this.readsContents = await isOn("content_analysis_enabled");
  }

  async count(folderPath: string) {
    try {
      this.stats.set(folderPath, await call("get_space_stats_cmd", { folderPath }));
    } catch (failure) {
      console.warn("[spaces] no numbers of a folder:", failure);
    }
  }

  // How many files a model could still read, as those that came while Quorva was closed.
  lackDetails({ folderPath, kgIngest, paused }: Space): number {
    const isRead = kgIngest && !paused && this.readsContents && !ai.lacksModel;
    return (isRead && this.stats.get(folderPath)?.withoutCard) || 0;
  }

  async lookForMissed(spaceId: string) {
    this.missed.set(spaceId, await call("missed_files", { spaceId }).catch(() => []));
  }

  async forgetMissed(spaceId: string) {
    await call("forget_missed_files", { spaceId });
    this.missed.delete(spaceId);
  }

  // In the order of the list of rules.
  rulesOf({ ruleIds }: Space): Rule[] {
    return this.rules.value?.filter(({ id }) => ruleIds.includes(id!)) ?? [];
  }

  // A Space keeps the id of a rule that was deleted. Nobody could untick that one, so it doesn't count.
  ruleIdsOf({ ruleIds }: Space): string[] {
    const rules = this.rules.value;
    return rules ? ruleIds.filter((id) => rules.some((rule) => rule.id === id)) : ruleIds;
  }
}
