// The packs that others have published: listing, looking inside, voting, importing.
import { auth } from "../../../account/account.svelte";
import { analytics } from "../../../analytics/analytics";
import { call } from "../../../bridge/bridge";
import { sayFailure } from "../../../text/say";
import { toast } from "../../../components/toast.svelte";
import type { Action, ConditionGroup, RulePackSummary as Pack } from "../../../generated/commands";
import { t } from "../../../text/language.svelte";

interface PackRule {
  name?: string;
  conditions?: ConditionGroup;
  actions?: Action[];
  scope_glob_pattern?: string | null;
  // All that an older service tells of them:
  condition_summary?: string;
  action_summary?: string;
}

interface ImportAnswer {
  imported_rules?: number;
  refreshed_rules?: number;
  duplicates_skipped?: number;
  no_op?: boolean;
}

export class Marketplace {
  packs = $state<Pack[]>([]);
  status = $state<"unasked" | "loading" | "loaded">("unasked");
  error = $state("");
  search = $state("");
  openId = $state<string | null>(null);
  rulesOf = $state<Record<string, PackRule[] | "loading" | "failed">>({});
  importingId = $state<string | null>(null);
  votingIds = $state.raw<string[]>([]);

  // `afterImport` fetches the new rules from the account.
  constructor(readonly afterImport: () => Promise<void>) {}

  get shown(): Pack[] {
    const wanted = this.search.toLowerCase();
    return this.packs.filter(({ name, description, author }) =>
      [name, description, author].some((text) => text?.toLowerCase().includes(wanted)),
    );
  }

  async load() {
    if (this.status === "loading") return;
    [this.status, this.error, this.rulesOf, this.openId] = ["loading", "", {}, null];
    try {
      this.packs = auth.token ? await call("get_rule_packs", { token: auth.token }) : [];
    } catch (failure) {
      this.error = sayFailure(failure);
    }
    this.status = "loaded";
  }

  async open({ id: packId, name }: Pack) {
    this.openId = packId;
    if (!auth.token || Array.isArray(this.rulesOf[packId])) return;
    this.rulesOf[packId] = "loading";
    try {
      const { rules } = await call("get_rule_pack", { token: auth.token, packId });
      this.rulesOf[packId] = (rules ?? []).map((rule) => Object(rule) as PackRule);
      analytics.trackClick("rule_pack_rules_viewed", "discover", { name });
    } catch (failure) {
      console.error("get_rule_pack failed:", failure);
      this.rulesOf[packId] = "failed";
    }
  }

  async vote(pack: Pack) {
    if (!auth.token || this.votingIds.includes(pack.id)) return;
    this.votingIds = [...this.votingIds, pack.id];
    try {
      await call(pack.user_voted ? "unvote_rule_pack" : "vote_rule_pack", {
        token: auth.token,
        packId: pack.id,
      });
      pack.votes = pack.user_voted ? (pack.votes || 1) - 1 : (pack.votes ?? 0) + 1;
      pack.user_voted = !pack.user_voted;
      analytics.trackClick("rule_pack_voted", "discover", { name: pack.name });
    } catch (failure) {
      toast.error(t("uiux.rules.voteFailed", { error: sayFailure(failure) }));
    }
    this.votingIds = this.votingIds.filter((id) => id !== pack.id);
  }

  async import(pack: Pack) {
    if (!auth.token || this.importingId) return;
    this.importingId = pack.id;
    try {
      const answer = Object(
        await call("import_rule_pack", { token: auth.token, packId: pack.id }),
      ) as ImportAnswer;
      if (typeof answer.imported_rules !== "number" && typeof answer.refreshed_rules !== "number") {
        throw new Error(t("uiux.rules.importUnconfirmed"));
      }
      const {
        imported_rules: imported = 0,
        refreshed_rules: refreshed = 0,
        duplicates_skipped: skipped = 0,
      } = answer;
      analytics.trackAction("rule_pack_imported", { name: pack.name, imported, refreshed, skipped });
      await this.afterImport();
      [pack.has_imported, pack.update_available] = [true, false];
      tellImport(pack, answer);
    } catch (failure) {
      const label = t("automations.failedToImportPack");
      toast.error(t("common.labelled", { label, text: sayFailure(failure) }), 6_000);
    }
    this.importingId = null;
  }
}

function tellImport({ name, rules_count }: Pack, { no_op, refreshed_rules, imported_rules }: ImportAnswer) {
  if (no_op) toast.info(t("uiux.rules.copy.automations.packAlreadyImported", { name }));
  else if (refreshed_rules) toast.success(t("automations.refreshedPack", { name, count: refreshed_rules }));
  else toast.success(t("automations.importedPack", { name, count: imported_rules ?? rules_count ?? 0 }));
}
