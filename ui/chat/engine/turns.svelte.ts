// The turns that run. Several may at once: a new message beside an apply, or two conversations in two folders.
import { analytics } from "../../analytics/analytics";
import { sayFailure } from "../../text/say";
import type { BlockKind, ChatBlock, Folder, NewBlock, Payloads } from "../model/blocks";
import { findBlock, newId, type Conversation } from "../model/conversation";
import { overlap } from "../model/folders";
import { navigate, route } from "../../state/router.svelte";
import type { Place } from "../../state/atWork.svelte";
import { sayError, Stopped, type Flow, type TurnContext } from "../model/turn";
import { t } from "../words/words";
import type { Conversations } from "./conversations.svelte";
import { endSteps } from "./storage";

export interface TurnOptions {
  intent?: string; // For the usage event.
  isInstant?: boolean; // The chat is not busy with it, and Stop does not end it.
  moving?: string[] | undefined; // It moves files, probably in these folders. No new message ends it.
  pendingUser?: string | undefined; // A pressed option: the person's message, if the turn says anything.
  canRetry?: boolean;
}

export class Turns {
  running = $state.raw<readonly Turn[]>([]);
  readonly retries = new Map<string, Flow>(); // By the id of their error block.

  constructor(
    readonly conversations: Conversations,
    readonly place: { readonly home: string },
  ) {}

  // It never fails: what goes wrong is told in the conversation.
  async run(conversation: Conversation, flow: Flow, options: TurnOptions = {}) {
    const turn = new Turn(this, conversation, options);
    this.running = [...this.running, turn];
    this.noteAnswering(conversation);
    let outcome: unknown;
    try {
      outcome = await flow(turn);
    } catch (failure) {
      if (!(failure instanceof Stopped)) {
        console.warn("[chat-home] a turn failed:", failure);
        sayError(
          turn,
          t("chatHome.engine.error.generic", { error: sayFailure(failure) }),
          options.canRetry ? flow : undefined,
        );
      }
    }
    turn.end();
    this.running = this.running.filter((other) => other !== turn);
    this.noteAnswering(conversation);
    if (!turn.isInstant) this.conversations.flush(); // A kill may follow.
    if (options.intent) {
      analytics.trackChatHomeFlowFinished({
        intent: options.intent,
        outcome: typeof outcome === "string" ? outcome : turn.outcome,
      });
    }
  }

  // What moves files tells on its card how a kill has ended it.
  noteAnswering(conversation: Conversation) {
    const isAnswering = this.of(conversation).some(({ moving }) => !moving);
    if (isAnswering === !!conversation.isAnswering) return;
    conversation.isAnswering = isAnswering;
    this.conversations.touch(conversation);
  }

  // Those that make the conversation busy.
  of(conversation: Conversation | undefined): Turn[] {
    return this.running.filter((turn) => turn.conversation === conversation && !turn.isInstant);
  }

  // Resolves when they have ended, but after `longest` milliseconds at the latest.
  async waitFor(turns: readonly Turn[], longest: number) {
    await Promise.race([
      Promise.all(turns.map(({ ended }) => ended)),
      new Promise((resolve) => setTimeout(resolve, longest)),
    ]);
  }
}

export class Turn implements TurnContext {
  readonly addedKinds: BlockKind[] = [];
  readonly addedIds: string[] = [];
  readonly ended: Promise<void>;
  readonly isInstant: boolean;
  moving: string[] | undefined;

  readonly #turns: Turns;
  readonly #stop = new AbortController();
  #resolveEnded = () => {};
  #isSuperseded = false;
  #pendingUser: string | undefined;
  #prefix = "m";
  #messageId: string | undefined;

  constructor(
    turns: Turns,
    readonly conversation: Conversation,
    options: TurnOptions,
  ) {
    this.#turns = turns;
    this.isInstant = options.isInstant ?? false;
    this.moving = options.moving;
    this.#pendingUser = options.pendingUser;
    this.ended = new Promise((resolve) => (this.#resolveEnded = resolve));
  }

  get signal() {
    return this.#stop.signal;
  }

  get place(): Place {
    const { conversations } = this.#turns;
    const { id } = this.conversation;
    return {
      get isOpen() {
        return route.path === "/" && conversations.active?.id === id;
      },
      open() {
        conversations.open(id);
        navigate("/");
      },
      stop: () => this.stop(),
    };
  }

  get home() {
    return this.#turns.place.home;
  }

  get outcome(): string {
    const kind = (["plan", "rename", "safety", "question", "error"] as const).find((kind) =>
      this.addedKinds.includes(kind),
    );
    return this.signal.aborted ? "stopped" : kind === "safety" ? "safety_check" : (kind ?? "done");
  }

  stop() {
    this.#stop.abort();
  }

  supersede() {
    this.#isSuperseded = true;
    this.stop();
  }

  // However it ended, nothing that it has shown goes on spinning.
  end() {
    for (const id of this.addedIds) {
      this.update(id, "steps", (steps) =>
        endSteps(steps, this.signal.aborted ? undefined : { status: "failed" }),
      );
    }
    this.#resolveEnded();
  }

  add(block: NewBlock): string {
    const id = newId("b");
    if (this.#isSuperseded && this.addedIds.length === 0) return id;
    this.commitPendingUser();
    const { messages } = this.conversation;
    const own = messages.findLast((message) => message.id === this.#messageId);
    if (own?.role === "assistant") own.blocks.push({ ...block, id });
    else
      messages.push({
        id: (this.#messageId = newId(this.#prefix)),
        role: "assistant",
        at: Date.now(),
        blocks: [{ ...block, id }],
      });
    this.addedKinds.push(block.kind);
    this.addedIds.push(id);
    this.#turns.conversations.touch(this.conversation);
    return id;
  }

  get(blockId: string): ChatBlock | undefined {
    return findBlock(this.conversation, blockId);
  }

  update<Kind extends BlockKind>(blockId: string, kind: Kind, change: (payload: Payloads[Kind]) => void) {
    const block = this.get(blockId);
    if (block?.kind !== kind) return;
    change((block as unknown as Payloads)[kind]);
    this.#turns.conversations.changed();
  }

  event(text: string) {
    this.#turns.conversations.addLine(this.conversation, "e", text);
    this.newTurn();
  }

  newTurn() {
    this.#messageId = undefined;
  }

  commitPendingUser() {
    if (this.#pendingUser) this.#turns.conversations.addLine(this.conversation, "ua", this.#pendingUser);
    this.#pendingUser = undefined;
  }

  setMessagePrefix(prefix: "m" | "mh") {
    this.#prefix = prefix;
  }

  setFolder({ path, name }: Folder) {
    this.conversation.folder = { path, name };
    this.#turns.conversations.changed();
  }

  storeSoon() {
    this.#turns.conversations.changed();
  }

  movingIn(path: string): string | undefined {
    const folders = this.#turns.running.flatMap((turn) => (turn === this ? [] : (turn.moving ?? [])));
    return folders.find((folder) => overlap(folder, path));
  }

  noteMoving(...paths: string[]) {
    this.moving = [...(this.moving ?? []), ...paths];
    this.#turns.noteAnswering(this.conversation);
    this.#turns.conversations.flush();
  }

  offerRetry(blockId: string, recipe: Flow) {
    this.#turns.retries.set(blockId, recipe);
  }
}
