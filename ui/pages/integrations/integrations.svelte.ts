// What the Integrations page knows and does. It outlives the page, and so does its providers' work.
import { call } from "../../bridge/bridge";
import { sayFailure } from "../../text/say";
import { toast } from "../../components/toast.svelte";
import type { IntegrationConnected } from "../../generated/commands";
import type { Link } from "../../integrations/links";
import { kept } from "../../state/kept.svelte";
import { t } from "../../text/language.svelte";
import { Connections, type Connection } from "./catalog/connections.svelte";
import { loadEntries, savedEntries, type Entry } from "./catalog/entries";
import type { CardParts } from "./catalog/provider";
import { SharedList } from "./catalog/sharedList.svelte";
import { providers } from "./providers";
import { Board } from "./requests/board.svelte";

class Integrations {
  readonly catalog = new SharedList(savedEntries(), loadEntries, "integrations.loadCatalogFailed");
  readonly connections = new Connections();
  readonly board = new Board();
  readonly providers = providers.map((make) => make(this.connections));
  readonly assistants = this.providers.flatMap(({ assistants }) => assistants ?? []);

  version = $state("");
  lacksVersion = $state(false);
  #told = ""; // The connection that was told of before its link came.

  async readVersion() {
    this.version = (await call("plugin:app|version").catch(() => "")) ?? "";
    this.lacksVersion = !this.version;
  }

  // Whatever may have changed while the person was in the browser, or in the file of credentials.
  refresh() {
    void this.catalog.refresh();
    void this.connections.refresh().then(() => this.#noticeAwaited());
    for (const provider of this.providers) provider.refresh?.();
  }

  cardOf(entry: Entry): CardParts {
    const connection = this.connections.of(entry.slug);
    const isKnown = this.connections.isLoaded && !this.connections.error;
    return { connection, isKnown, ...this.#providerOf(entry.slug)?.card?.(entry, connection) };
  }

  connect(entry: Entry) {
    const provider = this.#providerOf(entry.slug);
    if (provider?.connect) provider.connect(entry);
    else void this.connections.connect(entry);
  }

  async disconnect(connection: Connection) {
    const provider = this.#providerOf(connection.provider_slug);
    try {
      await (provider?.disconnect?.(connection) ?? this.connections.remove(connection));
      toast.success(t("integrations.integrationDisconnected"));
    } catch (failure) {
      toast.error(sayFailure(failure) || t("integrations.couldNotDisconnect"));
    }
  }

  follow(link: Link) {
    if (link.event === "integration-connected") return void this.#connected(link.payload);
    for (const provider of this.providers) provider.follow?.(link);
  }

  // The browser's last page has a link that leads back. Whoever closes the page instead has connected all the same.
  #noticeAwaited() {
    const { awaited } = this.connections;
    const connection = this.connections.of(awaited?.slug ?? "");
    if (connection?.status !== "active" || this.#providerOf(awaited!.slug)?.connected) return;
    this.connections.stopWaiting();
    this.#told = connection.id;
    this.#tellConnected(connection);
  }

  async #connected(link: IntegrationConnected) {
    const { provider: slug, label, error } = link;
    const own = this.#providerOf(slug);
    this.connections.stopWaiting();
    if (error) toast.error(t("integrations.connectionFailed", { error }), 10_000);
    await own?.connected?.(link);
    await this.connections.refresh();
    // Anybody can make such a link: only the service knows whether it is true.
    const connection = this.connections.of(slug ?? "");
    if (error || own?.connected || connection?.status !== "active") return;
    if (this.#told !== connection.id) this.#tellConnected(connection, label);
    this.#told = "";
  }

  #tellConnected({ display_name: provider, account_label }: Connection, label?: string | null) {
    const told = { provider, label: account_label || (label ?? "") };
    toast.success(
      t(told.label ? "integrations.connectedToProviderAs" : "integrations.connectedToProvider", told),
    );
  }

  #providerOf(slug: string | null) {
    return this.providers.find(({ slugs }) => slugs.includes(slug ?? ""));
  }
}

export const keptIntegrations = kept(() => new Integrations());
