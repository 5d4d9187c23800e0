// All conversations, the most recently touched first. They are changed in place; whoever does so calls `changed`.
import type { Folder } from "../model/blocks";
import { newId, type Conversation } from "../model/conversation";
import { keptDrafts } from "./drafts.svelte";
import { kMostConfirmed, kMostConversations, readStored, writeStored } from "./storage";

const kSaveDelay = 400; // Milliseconds.

export class Conversations {
  all = $state<Conversation[]>([]);
  #activeId = $state<string | null>(null);
  #canWrite = false; // Not before what is stored has been read: an empty list must not replace it.
  #timer: ReturnType<typeof setTimeout> | undefined;

  load() {
    try {
      ({ conversations: this.all, activeId: this.#activeId } = readStored());
      this.#canWrite = true;
    } catch (failure) {
      console.warn("[chat-home] the stored conversations cannot be read:", failure);
    }
    for (const event of ["pagehide", "beforeunload"]) addEventListener(event, () => this.flush());
  }

  get active(): Conversation | undefined {
    return this.all.find(({ id }) => id === this.#activeId);
  }

  open(id: string | null) {
    this.#activeId = id;
    this.changed();
  }

  // It becomes the active one.
  create(title: string, folder: Folder | null): Conversation {
    const [id, now] = [newId("c"), Date.now()];
    this.all.unshift({ id, title, createdAt: now, updatedAt: now, folder, messages: [] });
    this.all.splice(kMostConversations);
    keptDrafts.get().moveInto(id);
    this.open(id);
    return this.all[0]!;
  }

  remove(id: string) {
    this.all = this.all.filter((conversation) => conversation.id !== id);
    this.changed();
  }

  // The person speaks, or presses a button.
  addLine(conversation: Conversation, prefix: "u" | "uh" | "ua" | "e", text: string) {
    conversation.messages.push({
      id: newId(prefix),
      role: prefix === "e" ? "event" : "user",
      at: Date.now(),
      text,
    });
    this.touch(conversation);
  }

  // Only for a folder that the person chose in the picker, or pressed.
  confirm(conversation: Conversation, path: string) {
    const others = conversation.confirmed?.filter((other) => other !== path) ?? [];
    conversation.confirmed = [...others, path].slice(-kMostConfirmed);
    this.changed();
  }

  touch(conversation: Conversation) {
    conversation.updatedAt = Math.max(Date.now(), conversation.updatedAt + 1);
    const place = this.all.indexOf(conversation);
    if (place > 0) this.all.unshift(...this.all.splice(place, 1));
    this.changed();
  }

  changed() {
    this.#timer ??= setTimeout(() => this.flush(), kSaveDelay);
  }

  flush() {
    if (this.#timer === undefined) return;
    clearTimeout(this.#timer);
    this.#timer = undefined;
    if (this.#canWrite) writeStored({ conversations: this.all, activeId: this.#activeId });
  }
}
