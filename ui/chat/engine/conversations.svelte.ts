// The conversations of whoever is signed in, the last touched first. They are changed in place; whoever does so
// calls `changed`. Those of others on this computer are kept beside them, and shown to nobody else.
import { auth } from "../../account/account.svelte";
import type { Folder } from "../model/blocks";
import { newId, type Conversation } from "../model/conversation";
import { keptDrafts } from "./drafts.svelte";
import {
  joinStored,
  kMostConfirmed,
  kMostConversations,
  kStorageKey,
  readStored,
  storedText,
  tellCutOff,
  writeStored,
} from "./storage";

const kSaveDelay = 400; // Milliseconds.

// One address, in whichever letter case somebody signs in. Empty while nobody is signed in.
const owner = () => auth.email?.trim().toLowerCase() ?? "";

export class Conversations {
  #everyones = $state<Conversation[]>([]);
  #activeId = $state<string | null>(null);
  #stored = ""; // As it was last read or written here.
  #canWrite = false; // Not before what is stored has been read: an empty list must not replace it.
  #timer: ReturnType<typeof setTimeout> | undefined;

  load() {
    try {
      this.#stored = storedText();
      ({ conversations: this.#everyones, activeId: this.#activeId } = readStored(this.#stored));
      for (const conversation of this.#everyones) tellCutOff(conversation);
      this.#canWrite = true;
      this.changed(); // Also at the next start it is known when this one was.
    } catch (failure) {
      console.warn("[chat-home] the stored conversations cannot be read:", failure);
    }
    for (const event of ["pagehide", "beforeunload"]) addEventListener(event, () => this.flush());
    addEventListener("storage", ({ key }) => {
      if (key === kStorageKey && this.#canWrite) this.#joinOthers();
    });
  }

  get all(): Conversation[] {
    return this.#everyones.filter(({ account = "" }) => account === owner());
  }

  get active(): Conversation | undefined {
    return this.all.find(({ id }) => id === this.#activeId);
  }

  // Those from before conversations had an owner belong to the first one who signs in.
  claim() {
    const account = owner();
    const unowned = account ? this.#everyones.filter((conversation) => !conversation.account) : [];
    for (const conversation of unowned) conversation.account = account;
    if (unowned.length > 0) this.changed();
  }

  open(id: string | null) {
    this.#activeId = id;
    this.changed();
  }

  // It becomes the active one.
  create(title: string, folder: Folder | null): Conversation {
    const [id, now] = [newId("c"), Date.now()];
    const account = owner() || undefined;
    this.#everyones.unshift({ id, title, createdAt: now, updatedAt: now, folder, messages: [], account });
    const tooMany = this.all.slice(kMostConversations);
    this.#everyones = this.#everyones.filter((conversation) => !tooMany.includes(conversation));
    keptDrafts.get().moveInto(id);
    this.open(id);
    return this.all[0]!;
  }

  remove(id: string) {
    this.#everyones = this.#everyones.filter((conversation) => conversation.id !== id);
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
    const place = this.#everyones.indexOf(conversation);
    if (place > 0) this.#everyones.unshift(...this.#everyones.splice(place, 1));
    this.changed();
  }

  changed() {
    this.#timer ??= setTimeout(() => this.flush(), kSaveDelay);
  }

  flush() {
    if (this.#timer === undefined) return;
    clearTimeout(this.#timer);
    this.#timer = undefined;
    if (!this.#canWrite) return;
    this.#joinOthers();
    writeStored({ conversations: this.#everyones, activeId: this.#activeId });
    this.#stored = storedText();
  }

  // Another window may have written meanwhile.
  #joinOthers() {
    const text = storedText();
    if (text === this.#stored) return;
    const joined = joinStored(this.#everyones, readStored(this.#stored), readStored(text));
    this.#stored = text;
    this.#everyones = joined;
  }
}
