// The window's one home chat. It outlives every page: a turn goes on while the person looks at another.
//
//   engine/    conversations, turns, and who answers a message
//   agent/     a language model answers, with tools; loaded when it is first needed
//   answers/   undo, find and help
//   plans/     sort, rename, moves, duplicates and set aside: five kinds of card, one way to apply them
//   requests/  reads a typed request without a model
//   safety/    measures a plan before it is offered
//   words/     sentences, lists and times
//   model/     blocks, conversations, and the turn as a flow sees it
import { ChatHomeEngine } from "./engine/engine.svelte";

export const homeChat = new ChatHomeEngine(async () => (await import("./agent/agent")).runAgent);
