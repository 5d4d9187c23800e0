// What one integration adds to the page. Everything is optional: a service without a provider gets the plain
// card, connects through the browser and disconnects at the service. ../providers.ts lists them.
import type { Component } from "svelte";
import type { IntegrationConnected } from "../../../generated/commands";
import type { Link } from "../../../integrations/links";
import type { Connection } from "./connections.svelte";
import type { Entry } from "./entries";

export interface Provider {
  slugs: string[];
  assistants?: Entry[]; // Built-in entries, which the page shows under "AI assistants".

  // Its dialogs and sections, below the catalog. It gets the provider itself as the property `provider`.
  view?: Component<{ provider: any }>;

  refresh?(): void; // The page has opened, or the window has the focus again.
  card?(entry: Entry, connection: Connection | undefined): CardParts;
  connect?(entry: Entry): void; // "Connect" and "Reconnect".
  disconnect?(connection: Connection): Promise<void>; // Confirmed. The page tells how it went.

  // In place of the page's toast of success. It is called with an `error` too, which the page has told.
  connected?(link: IntegrationConnected): Promise<void>;
  follow?(link: Link): void; // Every other link, whoever it is for.
}

export interface CardParts {
  connection?: Connection | undefined; // In place of the account's.
  isKnown?: boolean; // Whether it is connected. Usually once the account's connections have loaded.
  isComingSoon?: boolean;
  needsAttention?: boolean;
  activeLabel?: string | undefined; // In place of "Connected".
  lines?: string[];
  actions?: { label: string; run: () => void }[]; // While the connection is active.
}
