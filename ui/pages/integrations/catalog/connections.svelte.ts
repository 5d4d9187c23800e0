// The account's connections to other services, and the way to a new one through the browser.
import { inOurLanguage } from "../../../account/webService";
import { forgetAddress, openAddress } from "../../../bridge/openAddress.svelte";
import { sayFailure } from "../../../text/say";
import { toast } from "../../../components/toast.svelte";
import { ask } from "../../../integrations/client";
import { t } from "../../../text/language.svelte";
import type { Entry } from "./entries";
import { SharedList } from "./sharedList.svelte";

export interface Connection {
  id: string;
  provider_slug: string;
  display_name: string;
  account_label: string;
  status: "active" | "error" | "expired" | "revoked" | "needs_reauth";
  scopes: string[];
  created_at: string;
  last_refreshed_at: string | null;
}

export class Connections extends SharedList<Connection[]> {
  awaited = $state.raw<Entry>(); // The person signs in to it in the browser; the waiting dialog is open.

  constructor() {
    const load = async () => (await ask<{ results?: Connection[] }>("GET", "connections/")).results ?? [];
    super([], load, "integrations.loadConnectionsFailed");
  }

  of(slug: string): Connection | undefined {
    return this.content.findLast(({ provider_slug }) => provider_slug === slug);
  }

  async connect(entry: Entry) {
    try {
      await this.signInAt(await askWhereToSignIn(entry.slug), entry);
    } catch (failure) {
      this.stopWaiting();
      toast.error(sayFailure(failure) || t("integrations.couldNotStartConnection"));
    }
  }

  async signInAt(url: string, entry: Entry) {
    this.awaited = entry;
    await openAddress(url);
  }

  stopWaiting() {
    if (this.awaited) forgetAddress();
    this.awaited = undefined;
  }

  // It leaves the list at once, and comes back when the service refuses.
  async remove({ id }: Connection) {
    const before = this.content;
    this.content = before.filter((other) => other.id !== id);
    try {
      await ask("DELETE", `connections/${encodeURIComponent(id)}/`);
    } catch (failure) {
      this.content = before;
      throw failure;
    }
    await this.refresh(); // One that ran meanwhile may have brought it back.
  }
}

export async function askWhereToSignIn(slug: string): Promise<string> {
  const path = inOurLanguage(`${encodeURIComponent(slug)}/connect/`);
  const reply = await ask<{ authorize_url: string }>("POST", path, {});
  return reply.authorize_url;
}
