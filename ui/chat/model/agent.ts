// The seam between the engine and the agent. The engine chooses the mode, shows the person's message and falls back
// to simple mode. The agent answers one message: it writes into the turn, keeps `turn.conversation.agentLog`, and
// calls the flows of plans/ and answers/.
import type { Folder } from "./blocks";
import type { TurnContext } from "./turn";

export const kStandardFolders = [
  "Downloads",
  "Desktop",
  "Documents",
  "Pictures",
  "Music",
  "Movies",
  "Videos",
] as const;

export type StandardFolder = (typeof kStandardFolders)[number];

// What the engine knows about the person's folders.
export interface FolderDesk {
  // Where the desktop has it: "Documents" may be "~/Dokumente".
  standard(name: StandardFolder): Folder | undefined;
  // A path, "~/path", or the name of a standard or known folder.
  resolve(hint: string): Folder | undefined;
  // "~/Dokumente" is ~/Documents, and "~/Undo" may be ~/Documents/Undo, unless there is such a folder.
  meant(path: string): Promise<string>;
  // Those that the person has added. Quorva may look into them.
  readonly added: readonly string[];
  // A folder that was added, or lies in one, is confirmed by that. For any other the picker opens there; what is chosen
  // is confirmed for the conversation, with all that lies in it. Nothing when it is closed without a choice, and from then on for the whole turn.
  // For a folder that isn't there none opens, and the person is told, unless it was only a guess.
  // Without a path it opens in any case, at `start`. Stop throws Stopped, even while it is open.
  confirm(turn: TurnContext, path?: string, isGuess?: boolean, start?: string): Promise<Folder | undefined>;
}

// The model on this computer that the person has chosen. The service asks no other in its place.
export interface ChosenModel {
  server: "ollama" | "lmstudio";
  name: string;
  address?: string; // Of LM Studio, where it isn't the usual one.
}

export interface AgentRequest {
  turn: TurnContext;
  folders: FolderDesk;
  userText: string; // As the chat shows it,
  sendText: string; // and as the model is told: an answer to its question names that question.
  model?: ChosenModel | undefined; // Without one the service takes the one that it finds.
}

export interface AgentFailure {
  kind:
    "unauthorized" | "aborted" | "unavailable" | "bad_response" | "refused" | "rate_limited" | "bad_request";
  message: string;
  status: number | null;
}

// "no_plan": a plan was looked for, and the chat tells why there is none.
// "fallback": the first round failed and nothing was added; simple mode takes the message. "failed": a later one
// did. For both the engine says what happened.
export type AgentEnd =
  | { outcome: "answered" | "no_plan" | "question" | "card" | "round_cap" | "stopped" }
  | { outcome: "fallback" | "failed"; error: AgentFailure };

export type Agent = (request: AgentRequest) => Promise<AgentEnd>;
