// The home chat: it turns each typed message and each pressed button into a turn, and keeps the conversations. The
// home page and the sidebar only show what it holds. What does the work is loaded when it is first needed.
import { analytics } from "../../analytics/analytics";
import { pickFolder } from "../../bridge/pickFolder";
import { latest } from "../../lib/latest";
import { locales } from "../../text/form/locales";
import { locale } from "../../text/language.svelte";
import { navigate } from "../../state/router.svelte";
import type { CardAction, SinceAction } from "../model/actions";
import type { Agent, StandardFolder } from "../model/agent";
import type { Folder } from "../model/blocks";
import type { Conversation } from "../model/conversation";
import { folderAt } from "../model/folders";
import { isUndo } from "../model/sessions";
import { review, setSkipped } from "../plans/live/cards";
import { t } from "../words/words";
import { Conversations } from "./conversations.svelte";
import { keptDrafts } from "./drafts.svelte";
import { KnownFolders } from "./knownFolders.svelte";
import { Modes } from "./mode";
import type { Begun } from "./messages";
import type { Parts } from "./parts";
import { sinceLastTime, type SinceItem } from "./sinceLastTime";
import { Turns } from "./turns.svelte";
import { markUndone } from "./undoneElsewhere";

type Messages = typeof import("./messages");

const kLongestRead = 3_000; // Milliseconds.

export class ChatHomeEngine {
  readonly review = review;
  readonly setSkipped = setSkipped;

  wantsTyping = $state(false); // After "New chat", until the composer has the focus.

  readonly #parts: Parts;
  readonly #underWay = new Set<string>();
  readonly #newestHome = latest();
  #begun: Promise<unknown> = Promise.resolve(); // That the message before was read, and its answer has begun.
  #isHomeLoading = $state(true);
  #since = $state.raw<SinceItem[]>([]);

  // Without an agent every message is answered in simple mode.
  constructor(loadAgent?: () => Promise<Agent>) {
    const conversations = new Conversations();
    const folders = new KnownFolders(conversations);
    this.#parts = {
      conversations,
      folders,
      turns: new Turns(conversations, folders),
      modes: new Modes(loadAgent),
    };
    conversations.load();
  }

  get conversations() {
    return this.#parts.conversations.all;
  }

  get active() {
    return this.#parts.conversations.active;
  }

  get draft(): string {
    return keptDrafts.get().of(this.active?.id);
  }

  set draft(text: string) {
    keptDrafts.get().set(text, this.active?.id);
  }

  get busy(): boolean {
    return this.#parts.turns.of(this.active).length > 0;
  }

  // The one in which the next message will work.
  get folder(): Folder | null {
    return this.active ? this.active.folder : this.#parts.folders.startFolder;
  }

  get folderChoices() {
    return this.#parts.folders.choices;
  }

  get homeFolder(): string {
    return this.#parts.folders.home;
  }

  // What the start view shows.
  get home() {
    const { sessions, suggested } = this.#parts.folders;
    return {
      loading: this.#isHomeLoading,
      returning: this.conversations.length > 0 || sessions.some((session) => !isUndo(session)),
      suggestedFolders: suggested.slice(0, 3),
      hasFilesIn: (name: StandardFolder) =>
        suggested.some(({ path }) => path === this.#parts.folders.standard(name)?.path),
      since: this.#since,
    };
  }

  async init() {
    await this.#parts.folders.load();
    await this.countFolders();
  }

  // Each time they are offered: sorts and people change them.
  countFolders() {
    return this.#parts.folders.countChoices();
  }

  async refreshHome() {
    const { folders } = this.#parts;
    const isNewest = this.#newestHome();
    this.#isHomeLoading = true;
    try {
      await folders.reload();
      const since = await sinceLastTime(folders.sessions);
      if (isNewest()) this.#since = since;
    } finally {
      if (isNewest()) this.#isHomeLoading = false;
    }
  }

  // At each sign-in.
  claimConversations() {
    this.#parts.conversations.claim();
    for (const conversation of this.conversations) this.#giveBack(conversation);
  }

  // For when an undo may have run outside the chat.
  markUndone() {
    return markUndone(this.#parts.conversations);
  }

  newChat() {
    this.wantsTyping = true;
    this.#parts.folders.startFolder = null;
    this.#parts.conversations.open(null);
  }

  open(id: string) {
    this.#parts.conversations.open(id);
  }

  remove(id: string) {
    for (const turn of this.#parts.turns.running) if (turn.conversation.id === id) turn.stop();
    for (const conversation of this.conversations) if (conversation.id === id) conversation.waiting = [];
    this.#parts.conversations.remove(id);
  }

  // What was sent while an answer is worked on. It goes out once that is there.
  get waiting(): readonly string[] {
    return this.active?.waiting ?? [];
  }

  async send(message: string) {
    const text = message.trim();
    const typedIn = this.active;
    if (text) await this.#inTurn((messages) => this.#take(messages, text, typedIn));
  }

  // The first message begins the conversation that the next one belongs to.
  #take(messages: Messages, text: string, conversation = this.active): Begun | Promise<Begun> {
    if (conversation && messages.interrupts(text)) this.#giveBack(conversation);
    else if (conversation && (conversation.waiting?.length || this.#parts.turns.of(conversation).length)) {
      conversation.waiting = [...(conversation.waiting ?? []), text];
      this.#parts.conversations.changed();
      return { ended: this.#sendWaiting(conversation) };
    }
    return messages.answer(this.#parts, conversation, text);
  }

  async #sendWaiting(conversation: Conversation) {
    while (conversation.waiting?.length) {
      await Promise.all(this.#parts.turns.of(conversation).map(({ ended }) => ended));
      await this.#inTurn((messages) => {
        const isBusy = this.#parts.turns.of(conversation).length > 0;
        const [next, ...others] = conversation.waiting ?? [];
        if (isBusy || next === undefined) return { ended: Promise.resolve() };
        conversation.waiting = others;
        return messages.answer(this.#parts, conversation, next);
      });
    }
  }

  // One message is read after another, since the second may be about what the first begins. A path on a drive that
  // doesn't answer holds up no other.
  async #inTurn(begin: (messages: Messages) => Begun | Promise<Begun>) {
    const before = Promise.race([this.#begun, new Promise((goOn) => setTimeout(goOn, kLongestRead))]);
    const begun = Promise.all([import("./messages"), this.#load(), before]).then(([all]) => begin(all));
    this.#begun = begun.catch(() => {});
    await (
      await begun
    ).ended;
  }

  // Into the field. Whoever says stop wants nothing else to begin, and after a restart nobody remembers what waited.
  #giveBack(conversation: Conversation) {
    if (!conversation.waiting?.length) return;
    const drafts = keptDrafts.get();
    const texts = [...conversation.waiting, drafts.of(conversation.id)];
    drafts.set(texts.filter(Boolean).join("\n"), conversation.id);
    conversation.waiting = [];
    this.#parts.conversations.changed();
  }

  // Also what moves files.
  stop() {
    const { active } = this;
    for (const turn of this.#parts.turns.of(active)) turn.stop();
    if (active) this.#giveBack(active);
  }

  // For a folder that the person has pressed or picked.
  setFolder({ path, name }: Folder) {
    const { conversations, folders } = this.#parts;
    const { active } = this;
    if (!active) return void (folders.startFolder = { path, name });
    active.folder = { path, name };
    conversations.confirm(active, path);
  }

  async chooseFolder() {
    const path = await pickFolder();
    if (path) this.setFolder(folderAt(path));
  }

  startWithFolder(folder: Folder) {
    const title = t("chatHome.engine.title.organize", { folder: folder.name });
    return this.#once(folder.path, ({ sortFolder }) => sortFolder(this.#parts, title, folder));
  }

  async act(action: CardAction | SinceAction) {
    analytics.trackChatHomeAction({ type: action.type });
    if (action.type === "since.seeChanges") return navigate("/history");
    await this.#once(JSON.stringify(action), async ({ press, sortFolder, offerUndo }) => {
      if ("blockId" in action) return press(this.#parts, action);
      const { folder, sessionId } = this.#since.find(({ id }) => id === action.itemId) ?? {};
      if (!folder || !sessionId) return;
      if (action.type === "since.undo") return offerUndo(this.#parts, folder, sessionId);
      return sortFolder(this.#parts, t("chatHome.engine.title.sortNew", { folder: folder.name }), folder);
    });
  }

  // Stores what has changed now, not in a moment.
  flush() {
    this.#parts.conversations.flush();
  }

  // What it takes to read a message.
  async #load() {
    const [{ loadWords }] = await Promise.all([import("../requests/words"), this.#parts.folders.load()]);
    await loadWords(locale.current);
    void Promise.all(locales.map(({ code }) => loadWords(code))); // For a "no" in another language.
  }

  // A second press while the first is under way does nothing.
  async #once(press: string, work: (presses: typeof import("./presses")) => Promise<void>) {
    if (this.#underWay.has(press)) return;
    this.#underWay.add(press);
    try {
      const [presses] = await Promise.all([import("./presses"), this.#load()]);
      await work(presses);
    } finally {
      this.#underWay.delete(press);
    }
  }
}
