// One turn of the chat, as a flow sees it: where it writes, and whether it shall go on.
//
//   say(turn, "Here’s the plan.");
//   const verdict = await untilStopped(turn, call("validate_sort_prompt", { prompt }));
import type { Task } from "../../bridge/runTask";
import { showWorkAt, type Place } from "../../state/atWork.svelte";
import type { BlockKind, ChatBlock, Folder, NewBlock, Payloads } from "./blocks";
import type { Conversation } from "./conversation";
import { sentences as joined } from "../../text/language.svelte";

export interface TurnContext {
  readonly conversation: Conversation; // Its own, whichever one the person looks at.
  readonly signal: AbortSignal; // Aborted by Stop, or by a newer message.
  readonly home: string; // The home folder.
  readonly place?: Place; // Where the person finds it again.
  readonly addedKinds: readonly BlockKind[];
  readonly addedIds: readonly string[];

  // Answers the new block's id. A turn that a newer message has replaced before it said anything adds nothing.
  add(block: NewBlock): string;
  get(blockId: string): ChatBlock | undefined;
  // The change is made in place; it is drawn and stored.
  update<Kind extends BlockKind>(
    blockId: string,
    kind: Kind,
    change: (payload: Payloads[Kind]) => void,
  ): void;
  event(text: string): void; // A line between the messages.
  newTurn(): void; // The next block begins a new message.
  commitPendingUser(): void; // Shows the pressed option as the person's message.
  setMessagePrefix(prefix: "m" | "mh"): void;
  setFolder(folder: Folder): void; // It confirms nothing.
  storeSoon(): void; // After a change of the conversation that no other of these has made.

  // The folder in which another turn is moving files, if that lies in or around the path.
  movingIn(path: string): string | undefined;
  // Call it before anything moves. From then on only Stop ends the turn, and the conversation is stored as it
  // stands, so that a kill cannot bring back a card that looks untouched.
  noteMoving(...paths: string[]): void;
  // What "Retry" on an error block does.
  offerRetry(blockId: string, recipe: Flow): void;
}

export type Flow = (turn: TurnContext) => Promise<unknown>;

// Thrown through a flow whose turn was aborted. It is no failure.
export class Stopped extends Error {}

export function say(turn: TurnContext, ...sentences: (string | false | 0 | undefined)[]) {
  const text = joined(sentences);
  if (text) turn.add({ kind: "text", text });
}

export function sayNote(turn: TurnContext, text: string) {
  turn.add({ kind: "text", text, tone: "note" });
}

export function sayError(turn: TurnContext, text: string, retry?: Flow) {
  const id = turn.add({ kind: "error", error: { text, retry: retry !== undefined } });
  if (retry) turn.offerRetry(id, retry);
}

type Abortable = Pick<TurnContext, "signal" | "place">;

// Stop drops the answer at once.
export function untilStopped<Answer>({ signal }: Abortable, question: Promise<Answer>): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const drop = () => reject(new Stopped());
    if (signal.aborted) drop();
    signal.addEventListener("abort", drop, { once: true });
    question.then(resolve, reject).finally(() => signal.removeEventListener("abort", drop));
  });
}

// For work that changes no file: Stop ends it in the core, and nobody waits for that. `explain` gives what is thrown
// when it fails by itself.
export function follow<Result>(
  turn: Abortable,
  task: Task<Result>,
  explain = (failure: unknown) => failure,
): Promise<Result> {
  return untilStopped(turn, finish(turn, task)).catch((failure) => {
    throw failure instanceof Stopped ? failure : explain(failure);
  });
}

// For work that moves files: Stop ends it in the core, and its answer tells how far it came.
export async function finish<Result>({ signal, place }: Abortable, task: Task<Result>): Promise<Result> {
  if (place) showWorkAt(task.id, place);
  const stop = () => void task.stop().catch((failure) => console.warn("[chat-home] stop failed:", failure));
  if (signal.aborted) stop();
  signal.addEventListener("abort", stop, { once: true });
  try {
    return await task.result;
  } finally {
    signal.removeEventListener("abort", stop);
  }
}
