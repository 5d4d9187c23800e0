// How the parts of the home page reach the engine.
import { getContext, setContext } from "svelte";
import type { ChatHomeEngine } from "../../../chat/engine/engine.svelte";

const kChat = Symbol("home chat");

export function provideChat(engine: ChatHomeEngine): ChatHomeEngine {
  return setContext(kChat, engine);
}

export function getChat(): ChatHomeEngine {
  return getContext(kChat);
}

// The page shows no error of its own: what goes wrong in a turn stands in the conversation.
export async function logFailure(what: string, work: Promise<unknown>) {
  await work.catch((failure) => console.warn(`[chat-home] ${what} failed:`, failure));
}
