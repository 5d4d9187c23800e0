// Zotero on the Integrations page: it connects with a key, and files a folder of papers.
import { analytics } from "../../../analytics/analytics";
import { toast } from "../../../components/toast.svelte";
import { t } from "../../../text/language.svelte";
import type { Connections } from "../catalog/connections.svelte";
import type { CardParts, Provider } from "../catalog/provider";
import { ZoteroSort } from "./zoteroSort.svelte";
import ZoteroView from "./ZoteroView.svelte";

export class Zotero implements Provider {
  readonly slugs = ["zotero"];
  readonly view = ZoteroView;

  asksForKey = $state(false);
  sort = $state.raw<ZoteroSort>(); // While the drawer is open.

  readonly #connections: Connections;

  constructor(connections: Connections) {
    this.#connections = connections;
  }

  card(): CardParts {
    return {
      actions: [{ label: t("integrations.sortToZotero"), run: () => (this.sort = new ZoteroSort()) }],
    };
  }

  connect() {
    this.asksForKey = true;
  }

  tellConnected(account_label: string) {
    this.asksForKey = false;
    toast.success(t("integrations.connectedToZotero", { account: account_label }));
    analytics.track("zotero_connected", { account_label });
    void this.#connections.refresh();
  }

  closeSort() {
    this.sort = undefined;
    void this.#connections.refresh(); // Zotero may have refused the key.
  }
}
