// The integrations that bring more than a plain card. A new one adds its line here.
import { Assistants } from "./assistants/assistants.svelte";
import type { Connections } from "./catalog/connections.svelte";
import type { Provider } from "./catalog/provider";
import { Clio } from "./clio/clio.svelte";
import { Drive } from "./drive/drive.svelte";
import { Zotero } from "./zotero/zotero.svelte";

export const providers: ((connections: Connections) => Provider)[] = [
  (connections) => new Clio(connections),
  (connections) => new Drive(connections),
  (connections) => new Zotero(connections),
  () => new Assistants(),
];
