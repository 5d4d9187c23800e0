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
import { folderAt } from "../model/folders";
import { isUndo } from "../model/sessions";
import { review, setSkipped } from "../plans/live/cards";
import { t } from "../words/words";
import { Conversations } from "./conversations.svelte";
import { keptDrafts } from "./drafts.svelte";
import { KnownFolders } from "./knownFolders.svelte";
import { Modes } from "./mode";
import type { Parts } from "./parts";
import { sinceLastTime, type SinceItem } from "./sinceLastTime";
import { Turns } from "./turns.svelte";
import { markUndone } from "./undoneElsewhere";

export class ChatHomeEngine {
  readonly review = review;
  readonly setSkipped = setSkipped;

  wantsTyping = $state(false); // After "New chat", until the composer has the focus.

  readonly #parts: Parts;
  readonly #underWay = new Set<string>();
  readonly #newestHome = latest();
  readonly #lastSent = new Map<string, Promise<void>>(); // Of those that waited, by conversation.
  #waiting = $state.raw<readonly { id: string; text: string }[]>([]);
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
    this.#parts.conversations.remove(id);
  }

  // What was sent while an answer is worked on. It goes out once that is there.
  get waiting(): string[] {
    return this.#waiting.filter(({ id }) => id === this.active?.id).map(({ text }) => text);
  }

  async send(message: string) {
    const { active } = this;
    const text = message.trim();
    if (!text) return;
    const running = this.#parts.turns.of(active);
    const [{ send, interrupts }] = await Promise.all([import("./messages"), this.#load()]);
    if (!active || running.length === 0 || interrupts(text)) return send(this.#parts, active, text, running);

    const waiting = { id: active.id, text };
    this.#waiting = [...this.#waiting, waiting];
    const before = this.#lastSent.get(active.id);
    const sent = (async () => {
      await before;
      for (let turns = running; turns.length; turns = this.#parts.turns.of(active))
        await Promise.all(turns.map(({ ended }) => ended));
      this.#waiting = this.#waiting.filter((other) => other !== waiting);
      if (this.conversations.some(({ id }) => id === active.id)) await send(this.#parts, active, text, []);
    })();
    this.#lastSent.set(
      active.id,
      sent.catch(() => {}),
    );
    await sent;
  }

  // Also what moves files.
  stop() {
    for (const turn of this.#parts.turns.of(this.active)) turn.stop();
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
