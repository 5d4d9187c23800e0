// Publishing saved rules as a pack. The service takes the rules from the account, so they are synced, shown, and
// compared once more at the last moment: nothing becomes public that the person has not seen.
import { auth } from "../../../account/account.svelte";
import { call } from "../../../bridge/bridge";
import { sayFailure } from "../../../text/say";
import type { Rule } from "../../../generated/commands";
import { syncRules } from "../../../rules/syncRules";
import { t } from "../../../text/language.svelte";
import { listingErrors, publishData, reasonsNotToShare, shareRecord, type Listing } from "./listing";

export class Sharing {
  step = $state<"form" | "review" | "published">("form");
  listing = $state<Listing>({ title: "", description: "", vertical: "", tags: "", ruleIds: [] });
  errors = $state.raw<string[]>([]);
  isBusy = $state(false);
  reviewed = $state.raw<Rule[]>([]);
  isAcknowledged = $state(false);
  published = $state.raw({ title: "", count: 0 });

  #reviewer: string | null = null; // The account, by its address: its token is renewed now and then.

  get isBlocked(): boolean {
    return this.reviewed.some((rule) => reasonsNotToShare(rule).length > 0);
  }

  async review() {
    if (this.isBusy) return;
    this.errors = listingErrors(this.listing).map((key) => t(key));
    if (this.errors.length > 0) return;
    await this.#work(async () => {
      this.#reviewer = auth.email;
      [this.reviewed, this.isAcknowledged, this.step] = [await this.#fetchRulesForShare(), false, "review"];
    });
  }

  back() {
    [this.step, this.isAcknowledged, this.errors] = ["form", false, []];
  }

  async publish() {
    if (this.isBusy || !this.isAcknowledged || this.isBlocked || this.step !== "review") return;
    await this.#work(async () => {
      const rules = await this.#fetchRulesForShare();
      if (JSON.stringify(rules.map(shareRecord)) !== JSON.stringify(this.reviewed.map(shareRecord))) {
        [this.reviewed, this.isAcknowledged] = [rules, false];
        throw new Error(t(this.isBlocked ? "uiux.rules.share.unsupported" : "uiux.rules.share.changed"));
      }
      const answer = await call("publish_rule_pack", {
        token: this.#token(),
        data: publishData(this.listing),
      });
      const {
        error,
        id,
        is_published,
        title = "",
        rule_count = 0,
      } = Object(answer) as Record<string, unknown>;
      if (error) throw new Error(String(error));
      if (!id || is_published !== true) throw new Error(t("uiux.rules.share.unconfirmed"));
      [this.published, this.step] = [{ title: String(title), count: Number(rule_count) }, "published"];
    });
  }

  async #fetchRulesForShare(): Promise<Rule[]> {
    await syncRules(this.#token());
    const rules = await Promise.all(this.listing.ruleIds.map((ruleId) => call("get_rule", { ruleId })));
    this.#token();
    return rules;
  }

  // Throws when the reviewer is no longer the one who is signed in.
  #token(): string {
    if (auth.email !== this.#reviewer) throw new Error(t("uiux.rules.share.accountChanged"));
    if (!auth.token) throw new Error(t("uiux.rules.share.signIn"));
    return auth.token;
  }

  async #work(steps: () => Promise<void>) {
    [this.isBusy, this.errors] = [true, []];
    await steps().catch((failure) => (this.errors = [sayFailure(failure)]));
    this.isBusy = false;
  }
}
