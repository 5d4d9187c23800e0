// What the page of people and topics knows: the list, the whole graph and one neighbourhood. An edit is carried
// into all three, so that the person keeps their place.
import { analytics } from "../../analytics/analytics";
import { call } from "../../bridge/bridge";
import { codeOf } from "../../bridge/failure";
import { sayFailure } from "../../text/say";
import type { EntityRecord, GraphData } from "../../generated/commands";
import { t } from "../../text/language.svelte";
import { Fetched } from "../../state/fetched.svelte";

const kMostListed = 2_000;
const kMostDrawn = 60;
const kSuccessShown = 5_000; // ms

// Damage is mended by the check that Search makes, too.
async function orMended<Value>(ask: () => Promise<Value>): Promise<Value> {
  try {
    return await ask();
  } catch (failure) {
    const isDamaged = codeOf(failure) === "database.damaged";
    const report = isDamaged ? await call("search_index_health").catch(() => undefined) : undefined;
    if (report?.status !== "repaired") throw failure;
    return ask();
  }
}

export class Entities {
  readonly list = new Fetched(() => orMended(() => call("get_all_entities_cmd", { limit: kMostListed })));
  readonly graph = new Fetched(() => call("get_graph_data_cmd", { limit: kMostDrawn }));
  readonly neighbourhood = new Fetched(() => call("get_ego_graph", this.#centre!));
  isMerging = $state(false);
  mergeOutcome = $state.raw<{ text: string; hasFailed: boolean }>();
  #centre: { entityId: string; depth: number } | undefined;

  // Of nobody, when there is no id.
  async showNeighbourhood(entityId: string | undefined, depth: number) {
    if (entityId !== this.#centre?.entityId) this.neighbourhood.drop();
    this.#centre = entityId ? { entityId, depth } : undefined;
    const graph = this.#centre && (await this.neighbourhood.load());
    if (graph) analytics.track("entities_ego_viewed", { depth, nodes: graph.nodes.length });
  }

  async mergeDuplicates() {
    if (this.isMerging) return;
    this.isMerging = true;
    this.mergeOutcome = undefined;
    try {
      const { duplicates_merged: count } = await call("deduplicate_entities_cmd");
      analytics.track("entities_merge_duplicates", { merged: count });
      const outcome = {
        text: count > 0 ? t("entities.mergeDone", { count }) : t("entities.mergeNone"),
        hasFailed: false,
      };
      this.mergeOutcome = outcome;
      setTimeout(() => this.mergeOutcome === outcome && (this.mergeOutcome = undefined), kSuccessShown);
      if (count > 0) this.reload();
    } catch (failure) {
      this.mergeOutcome = { text: sayFailure(failure), hasFailed: true };
    } finally {
      this.isMerging = false;
    }
  }

  // For when files have been read. A graph that somebody looks at does not jump.
  refresh() {
    void this.list.load();
    if (this.graph.value?.nodes.length === 0) void this.graph.load();
  }

  replace(saved: EntityRecord) {
    const replaced = (all: EntityRecord[]) => all.map((entity) => (entity.id === saved.id ? saved : entity));
    this.list.change(replaced);
    this.#changeGraphs(({ nodes, edges }) => ({ nodes: replaced(nodes), edges }));
  }

  remove(id: string) {
    const without = (all: EntityRecord[]) => all.filter((entity) => entity.id !== id);
    this.list.change(without);
    this.#changeGraphs(({ nodes, edges }) => ({
      nodes: without(nodes),
      edges: edges.filter(({ source, target }) => source !== id && target !== id),
    }));
  }

  #changeGraphs(changed: (graph: GraphData) => GraphData) {
    this.graph.change(changed);
    this.neighbourhood.change(changed);
  }

  reload() {
    void this.list.load();
    if (this.graph.value || this.graph.isLoading) void this.graph.load();
    if (this.#centre) void this.neighbourhood.load();
  }
}
