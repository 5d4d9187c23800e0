// The person's rules as the list shows them, and what can be done to one there.
import { auth } from "../../../account/account.svelte";
import { analytics } from "../../../analytics/analytics";
import { call } from "../../../bridge/bridge";
import { sayFailure } from "../../../text/say";
import { toast } from "../../../components/toast.svelte";
import type { Rule } from "../../../generated/commands";
import { latest } from "../../../lib/latest";
import { backgroundRuleSync, syncRules } from "../../../rules/syncRules";
import { t } from "../../../text/language.svelte";

const kPauseBeforeSync = 1_500; // ms after a deletion or a switch. Several in a row go together.

export class SavedRules {
  all = $state<Rule[]>([]);
  isLoading = $state(true);
  error = $state("");
  switching = $state.raw<Rule["id"][]>([]);
  syncPending = $state(false); // A pack is in the account and not yet here.
  isSyncing = $state(false);

  readonly #newest = latest();
  #syncTimer: ReturnType<typeof setTimeout> | undefined;

  // Answers whether that worked. `quietly`: when it fails, a list that is shown stays.
  async load({ quietly = false } = {}): Promise<boolean> {
    const isNewest = this.#newest();
    try {
      const rules = await call("get_rules");
      if (isNewest()) [this.all, this.error] = [rules, ""];
    } catch (failure) {
      console.error("get_rules failed, using empty state:", failure);
      if (isNewest() && (!quietly || this.isLoading)) this.error = sayFailure(failure);
    }
    if (isNewest()) this.isLoading = false;
    return !this.error;
  }

  async setEnabled(rule: Rule, enabled: boolean) {
    if (this.switching.includes(rule.id)) return;
    this.switching = [...this.switching, rule.id];
    rule.enabled = enabled;
    try {
      await call("set_rule_enabled", { ruleId: rule.id!, enabled });
      // A rule that is stored damaged stays off, whatever the switch says.
      if (enabled && !(await call("get_rule", { ruleId: rule.id! })).enabled)
        throw new Error(t("uiux.rules.damaged"));
      // A sync may have loaded the list meanwhile, with the switch as it was.
      for (const shown of this.all) if (shown.id === rule.id) shown.enabled = enabled;
      analytics.track("automation_toggled", { name: rule.name, enabled });
      this.#syncSoon();
    } catch (failure) {
      rule.enabled = !enabled;
      toast.error(t("uiux.rules.copy.automations.toggleFailed", { error: sayFailure(failure) }));
    }
    this.switching = this.switching.filter((id) => id !== rule.id);
  }

  async delete({ id, name }: Rule) {
    try {
      await call("delete_rule", { ruleId: id! });
      this.all = this.all.filter((rule) => rule.id !== id);
      analytics.track("automation_deleted", { name });
      this.#syncSoon();
    } catch (failure) {
      toast.error(t("uiux.rules.copy.automations.deleteFailed", { error: sayFailure(failure) }));
    }
  }

  #syncSoon() {
    clearTimeout(this.#syncTimer);
    this.#syncTimer = setTimeout(() => void backgroundRuleSync(auth.token), kPauseBeforeSync);
  }

  // Fetches what has come into the account. Answers why that failed, if it did.
  async fetchFromAccount(): Promise<string> {
    if (!auth.token) return "";
    this.isSyncing = true;
    const reason = await syncRules(auth.token).then(() => "", sayFailure);
    this.syncPending = !(await this.load()) || !!reason;
    this.isSyncing = false;
    return reason || this.error;
  }
}
