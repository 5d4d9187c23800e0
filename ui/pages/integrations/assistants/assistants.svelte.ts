// The assistants' cards. All of them show the one connection of this device.
import { analytics } from "../../../analytics/analytics";
import { t } from "../../../text/language.svelte";
import type { Connection } from "../catalog/connections.svelte";
import type { Entry } from "../catalog/entries";
import type { CardParts, Provider } from "../catalog/provider";
import AssistantsView from "./AssistantsView.svelte";
import { kAssistants, type Assistant } from "./catalogue";
import { Device } from "./device.svelte";

export class Assistants implements Provider {
  readonly slugs = kAssistants.map(({ slug }) => slug);
  readonly assistants = kAssistants;
  readonly view = AssistantsView;

  readonly device = new Device();
  inSetup = $state.raw<Assistant>(); // Its dialog is open.

  refresh() {
    void this.device.read();
  }

  card(entry: Assistant): CardParts {
    if (!entry.setupPage) return { connection: undefined, isComingSoon: true };
    return {
      connection: this.device.isConnected ? this.#connectionOf(entry) : undefined,
      isKnown: this.device.status !== undefined,
      activeLabel: t("uiux.integrations.assistantReady"),
      actions: [{ label: `${t("uiux.integrations.assistantSetup")} ↗`, run: () => this.connect(entry) }],
    };
  }

  connect(entry: Assistant) {
    this.inSetup = entry;
    analytics.track("connected_ai_opened", { assistant: entry.slug });
  }

  disconnect({ provider_slug }: Connection) {
    return this.device.disconnect(provider_slug);
  }

  #connectionOf({ slug, display_name }: Entry): Connection {
    return {
      id: `relay-${slug}`,
      provider_slug: slug,
      display_name,
      account_label: this.device.status?.device_name || t("assistants.thisDevice"),
      status: "active",
      scopes: ["kg:read"],
      created_at: new Date().toISOString(),
      last_refreshed_at: null,
    };
  }
}
