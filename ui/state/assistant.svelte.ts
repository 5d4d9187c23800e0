// The assistant's panel, as all pages see it: whether it is open, and what has been said in it. shell/assistant/
// draws it and gets the answers.
//
//   askAssistant("What is this page?", "help_badge");
import { analytics } from "../analytics/analytics";
import type { ChatMessage } from "../generated/commands";
import { kept } from "./kept.svelte";
import { route } from "./router.svelte";

export interface AssistantMessage extends ChatMessage {
  serverId?: string | undefined; // With it, an answer can be rated.
  feedback?: 1 | -1 | undefined;
  isNotice?: true; // Quorva's own words about an answer. No model hears them.
}

export interface Feedback {
  id: string | null; // The service's, from the first message on.
  context: object; // The part of the window that it is about,
  subject: string; // and that in words.
  page: string;
  complete: boolean;
}

// A new conversation is a new object, so an answer that comes late goes into the one that asked for it.
export class PanelConversation {
  id: string | undefined; // Under which Activity keeps it.
  messages = $state<AssistantMessage[]>([]);
  feedback = $state<Feedback | null>(null);
  loading = $state(false);
  pendingContext = $state<string | null>(null); // A question that waits for the panel.
}

class Panel {
  conversation = $state.raw(new PanelConversation());
  isOpen = $state(false);
  isPicking = $state(false);
  saves = $state(0);
}

const panel = kept(() => new Panel()).get;

export const assistant = {
  get open(): boolean {
    return panel().isOpen;
  },
  get conversation(): PanelConversation {
    return panel().conversation;
  },
  // Rises whenever a conversation was stored.
  get saves(): number {
    return panel().saves;
  },
};

export const feedbackPick = {
  get picking(): boolean {
    return panel().isPicking;
  },
};

export function openAssistant(source: string) {
  analytics.track("chat_opened", { source, screen: route.path });
  panel().isOpen = true;
}

// What was said stays for the next opening, and is then stored as a conversation of its own.
export function closeAssistant() {
  panel().isOpen = false;
  panel().conversation.id = undefined;
}

export function resetAssistant() {
  panel().conversation = new PanelConversation();
  panel().isOpen = false;
}

export function askAssistant(question: string, source: string) {
  resetAssistant();
  panel().conversation.pendingContext = question;
  openAssistant(source);
}

export function loadConversation(id: string, messages: ChatMessage[]) {
  resetAssistant();
  panel().conversation.id = id;
  panel().conversation.messages = messages.map(({ role, content }) => ({ role, content }));
  panel().isOpen = true;
}

export function startFeedback(about: Omit<Feedback, "id" | "complete">, opener: string) {
  resetAssistant();
  panel().conversation.feedback = { ...about, id: null, complete: false };
  panel().conversation.messages = [{ role: "assistant", content: opener }];
  panel().isOpen = true;
}

export function noteSaved() {
  ++panel().saves;
}

export function setPicking(picking: boolean) {
  panel().isPicking = picking;
}
