// What the engine is made of, for the modules that do its work.
import type { Conversations } from "./conversations.svelte";
import type { KnownFolders } from "./knownFolders.svelte";
import type { Modes } from "./mode";
import type { Turns } from "./turns.svelte";

export interface Parts {
  conversations: Conversations;
  folders: KnownFolders;
  turns: Turns;
  modes: Modes;
}
