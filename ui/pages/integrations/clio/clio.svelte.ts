// Clio on the Integrations page. The account connects at the service; this computer then picks the tokens up.
import { inOurLanguage } from "../../../account/webService";
import { analytics } from "../../../analytics/analytics";
import { call } from "../../../bridge/bridge";
import { errorText } from "../../../bridge/failure";
import { toast } from "../../../components/toast.svelte";
import type { ClioConnectionStatus, IntegrationConnected } from "../../../generated/commands";
import { ask } from "../../../integrations/client";
import { matterCalled } from "../../../integrations/clio/matters";
import { clioDrawer } from "../../../integrations/clio/uploads.svelte";
import type { Link } from "../../../integrations/links";
import { latest } from "../../../lib/latest";
import { t } from "../../../text/language.svelte";
import { sayFailure } from "../../../text/say";
import type { Connection, Connections } from "../catalog/connections.svelte";
import type { Entry } from "../catalog/entries";
import type { CardParts, Provider } from "../catalog/provider";
import ClioView from "./ClioView.svelte";

export class Clio implements Provider {
  readonly slugs = ["clio"];
  readonly view = ClioView;

  status = $state.raw<ClioConnectionStatus>();
  connecting = $state.raw<Entry>(); // The person is asked for their region.
  isUploadingOne = $state(false);

  readonly #connections: Connections;
  readonly #newestStatus = latest();
  #isWelcomed = false; // The link and the return of the focus both tell of one sign-in.

  constructor(connections: Connections) {
    this.#connections = connections;
  }

  refresh() {
    void this.#readStatus();
    call("clio_claim_pending_pickup").then(
      (status) => {
        if (!status) return;
        analytics.track("clio_pickup_claimed", { region: status.region, source: "pending_poll" });
        this.#welcome(status);
        void this.#connections.refresh();
      },
      (failure) => console.warn("[clio] no waiting sign-in was looked for:", failure),
    );
  }

  card(entry: Entry, connection: Connection | undefined): CardParts {
    if (connection?.status !== "active") return {};
    if (this.status?.connected === false) {
      return {
        needsAttention: true,
        activeLabel: t("uiux.integrations.deviceSetupRequired"),
        lines: [t("integrationCard.notConnectedOnThisMac")],
        actions: [{ label: t("integrationCard.finishConnecting"), run: () => this.connect(entry) }],
      };
    }
    const sort = { label: t("integrations.sortToClio"), run: () => clioDrawer.open() };
    if (!this.status) return { actions: [sort] };
    return {
      lines: [t("integrationCard.mattersIndexed", { count: this.status.matter_count })],
      actions: [sort, { label: t("uiux.engine.clioUploadFile"), run: () => (this.isUploadingOne = true) }],
    };
  }

  connect(entry: Entry) {
    this.connecting = entry;
  }

  async signIn(region: string) {
    const entry = this.connecting;
    if (!entry) return;
    [this.connecting, this.#isWelcomed] = [undefined, false];
    analytics.track("clio_connect_started", { region });
    try {
      const path = inOurLanguage(`clio/connect/?region=${encodeURIComponent(region)}`);
      await this.#connections.signInAt(
        (await ask<{ authorize_url: string }>("POST", path)).authorize_url,
        entry,
      );
    } catch (failure) {
      const message = errorText(failure);
      analytics.track("clio_connect_failed", { region, error_code: "connect_begin_failed", message });
      toast.error(sayFailure(failure) || t("integrations.couldNotStartClioConnection"));
    }
  }

  async connected({ error, ticket }: IntegrationConnected) {
    if (error) return analytics.track("clio_connect_failed", { error_code: error });
    if (!ticket) {
      analytics.track("clio_connect_failed", { error_code: "missing_pickup_ticket" });
      return void toast.error(t("integrations.clioMissingPickupTicket"));
    }
    try {
      const status = await call("clio_pickup_tickets", { ticket });
      analytics.track("clio_connect_completed", {
        region: status.region,
        connection_id: status.connection_id,
      });
      this.#welcome(status);
    } catch (failure) {
      const message = errorText(failure);
      analytics.track("clio_connect_failed", { error_code: "pickup_failed", message });
      toast.error(t("integrations.clioPickupFailed", { message: sayFailure(failure) }));
    }
  }

  async disconnect(connection: Connection) {
    await call("clio_disconnect");
    await this.#connections.remove(connection).catch((failure) => {
      console.warn("[clio] the account still lists the connection:", failure);
    });
    await this.lookAgain();
  }

  async lookAgain() {
    await Promise.all([this.#readStatus(), this.#connections.refresh()]);
  }

  follow(link: Link) {
    if (link.event === "clio-open-matter") void this.#openMatter(link.payload.ticket);
  }

  async #openMatter(ticket: string | null) {
    if (!ticket) return void toast.error(t("integrations.openInQuorvaMissingTicket"));
    try {
      const { matter_id } = await call("clio_exchange_open_ticket", { ticket });
      clioDrawer.open({ matter: await matterCalled(matter_id) });
      analytics.track("clio_custom_action_invoked");
    } catch (failure) {
      toast.error(t("integrations.openInQuorvaFailed", { message: sayFailure(failure) }));
    }
  }

  #welcome(status: ClioConnectionStatus) {
    this.#connections.stopWaiting();
    if (this.#isWelcomed) return void this.#readStatus(); // This one may be older than the index by now.
    this.#newestStatus();
    this.status = status;
    this.#isWelcomed = true;
    const told = { region: status.region ?? "", who: status.email ?? "" };
    toast.success(t(told.who ? "integrations.connectedToClioAs" : "integrations.connectedToClio", told));
    call("clio_refresh_matter_index")
      .catch((failure) =>
        toast.warning(t("integrations.clioMattersFailed", { message: sayFailure(failure) })),
      )
      .finally(() => this.#readStatus());
  }

  async #readStatus() {
    const isNewest = this.#newestStatus();
    const status = await call("clio_get_status").catch(() => undefined);
    if (isNewest()) this.status = status ?? undefined;
  }
}
