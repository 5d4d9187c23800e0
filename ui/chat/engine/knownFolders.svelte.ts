// The person's folders: those of the desktop, those that they have added or worked in, and the picker for all others.
import { SvelteMap } from "svelte/reactivity";
import { call } from "../../bridge/bridge";
import { codeOf } from "../../bridge/failure";
import { pickFolder } from "../../bridge/pickFolder";
import type { IconName } from "../../components/icons";
import type { DirectoryEntry, HistoryEntry } from "../../generated/commands";
import { slipIn } from "../../lib/slips";
import { folderOf, homeFolder, isInside, joinPath, nameOf } from "../../lib/paths";
import { kStandardFolders, type FolderDesk, type StandardFolder } from "../model/agent";
import type { Folder } from "../model/blocks";
import { absolutePath, folderAt, folderIcon, plainName } from "../model/folders";
import { isUndo, readSessions } from "../model/sessions";
import { say, Stopped, untilStopped, type TurnContext } from "../model/turn";
import { spaces } from "../../spaces/spaces.svelte";
import { protectionOf, scopeOf } from "../safety/protectedFolders";
import { breadcrumb, t } from "../words/words";
import type { Conversations } from "./conversations.svelte";

export interface FolderChoice extends Folder {
  fileCount: number;
  icon: IconName;
}

export class KnownFolders implements FolderDesk {
  home = $state("");
  startFolder = $state.raw<Folder | null>(null); // Chosen for the next conversation.
  suggested = $state.raw<readonly FolderChoice[]>([]);
  sessions = $state.raw<readonly HistoryEntry[]>([]);

  readonly #conversations: Conversations;
  readonly #standard = new Map<StandardFolder, Folder>();
  #atHome: readonly Folder[] = [];
  readonly #counts = new SvelteMap<string, number | undefined>(); // Nothing for a folder that is gone.
  readonly #dismissed = new WeakSet<TurnContext>(); // Turns whose picker was closed without a choice.
  #loading: Promise<void> | undefined;

  constructor(conversations: Conversations) {
    this.#conversations = conversations;
  }

  load(): Promise<void> {
    return this.#loading ?? this.reload();
  }

  // What the core cannot tell is left empty.
  reload(): Promise<void> {
    const locate = async (name: StandardFolder) => {
      const directory = name === "Movies" ? "videos" : name.toLowerCase(); // An XDG user folder.
      const path = await call("plugin:path|resolve_directory", { directory }).catch(() => "");
      if (path) this.#standard.set(name, folderAt(path));
    };
    const asked = Promise.all([
      homeFolder(),
      call("suggest_onboarding_folders").catch(() => []),
      readSessions(50).catch(() => []),
      ...kStandardFolders.map(locate),
    ]);
    return (this.#loading = asked.then(([home, suggested, sessions]) => {
      this.home = home;
      // Some desktops are the home folder. The core's names are English, and choose the icon.
      this.suggested = suggested
        .filter(({ path }) => !protectionOf(path, home))
        .map(({ path, name, fileCount }) => ({ ...folderAt(path), fileCount, icon: folderIcon(name) }));
      this.sessions = sessions;
      for (const { path, fileCount } of suggested) this.#counts.set(path, fileCount);
    }));
  }

  get all(): Folder[] {
    const { active, all } = this.#conversations;
    const sorted = this.sessions
      .filter((session) => !isUndo(session))
      .map(({ folderPath }) => folderAt(folderPath));
    const folders = [
      active?.folder,
      this.startFolder,
      ...this.suggested,
      ...spaces.all.map(({ folderPath }) => folderAt(folderPath)),
      ...all.map(({ folder }) => folder),
      ...sorted,
    ];
    const byPath = new Map<string, Folder>();
    for (const folder of folders)
      if (folder && !byPath.has(folder.path))
        byPath.set(folder.path, { path: folder.path, name: folder.name });
    return [...byPath.values()];
  }

  // By which a request may name one.
  get names(): string[] {
    const standard = [...this.#standard.values()].filter(({ path }) => path !== this.home);
    return [...new Set([...this.#atHome, ...this.all, ...standard].map(({ name }) => name))];
  }

  get choices(): FolderChoice[] {
    const isGone = (path: string) => this.#counts.has(path) && this.#counts.get(path) === undefined;
    const usable = this.all.filter(({ path }) => !protectionOf(path, this.home) && !isGone(path));
    return usable.slice(0, 6).map((folder) => ({
      ...folder,
      fileCount: this.#counts.get(folder.path) ?? 0,
      icon: this.suggested.find(({ path }) => path === folder.path)?.icon ?? folderIcon(folder.name),
    }));
  }

  async countChoices() {
    const count = async ({ path }: Folder) => {
      const counted = call("count_files_fast", { path, maxDepth: 1 }).then(({ total }) => total);
      const unless = (failure: unknown) => (codeOf(failure) === "folder.gone" ? undefined : 0);
      this.#counts.set(path, await counted.catch(unless));
    };
    await Promise.all(this.choices.map(count));
  }

  standard(name: StandardFolder): Folder | undefined {
    return this.#standard.get(name);
  }

  // `inside`: the folders in the open one. Of those that are called alike, the highest is meant.
  resolve(hint: string, inside: readonly Folder[] = []): Folder | undefined {
    if (/^(?:[~/]|file:)/.test(hint)) {
      const path = absolutePath(hint, this.home);
      return path ? folderAt(path) : undefined;
    }
    const [outer, inner] = [hint.replace(/\/.*/, ""), hint.replace(/^[^/]*/, "")];
    if (inner) {
      const folder = this.resolve(outer, inside);
      return folder && folderAt(folder.path + inner);
    }
    const standard = kStandardFolders.find((name) => plainName(name) === plainName(hint));
    return (
      nearest([...this.#atHome, ...this.#standard.values(), ...inside], hint) ??
      (standard && this.standard(standard)) ??
      nearest(this.all, hint)
    );
  }

  // "Dowloads", "Donwloads". But "Taxes 2023" isn't "Taxes 2024".
  nearly(name: string): Folder | undefined {
    const isSlip = (folder: Folder) =>
      ["missing", "swapped"].includes(slipIn(plainName(name), plainName(folder.name)) ?? "");
    const folders = [...this.#atHome, ...this.#standard.values(), ...this.all];
    const standard = kStandardFolders.find((known) => isSlip({ name: known, path: "" }));
    return folders.find(isSlip) ?? (standard && this.standard(standard));
  }

  async meant(path: string): Promise<string> {
    if (!isInside(path, this.home)) return path;
    const [name = "", ...below] = path.slice(joinPath(this.home, "").length).split("/");
    const { readWish } = await import("../requests/reader"); // The first page does without.
    const { folderHint, isPlain } = readWish(name);
    const standard = isPlain && kStandardFolders.find((known) => known === folderHint);
    const called = standard ? this.standard(standard) : undefined;
    const own = joinPath(this.home, name);
    const isThere = called?.path === own || (await listing(own));
    const found = isThere ? undefined : (called ?? (await this.search(name)) ?? this.nearly(name));
    let folder = found?.path ?? own;
    for (const inner of below) {
      // "étienne" may be "Étienne". A link stays one: it may lead anywhere.
      const folders = ((await listing(folder)) ?? []).filter(({ isDirectory }) => isDirectory);
      const names = folders.map(({ name }) => name);
      const isAlike = (name: string) => plainName(name) === plainName(inner);
      folder = joinPath(folder, names.includes(inner) ? inner : (names.find(isAlike) ?? inner));
    }
    return folder;
  }

  // One that isn't known yet, where most folders lie.
  async search(name: string): Promise<Folder | undefined> {
    const places = [this.home, ...[...this.#standard.values()].map(({ path }) => path), ...this.added];
    const entries = (await Promise.all([...new Set(places)].map(listing))).flatMap(
      (entries) => entries ?? [],
    );
    return nearest(
      entries.filter(({ isDirectory }) => isDirectory),
      name,
    );
  }

  // What lies at home may have changed since the last message.
  async look() {
    this.#atHome = await this.foldersIn(this.home);
  }

  async foldersIn(path: string): Promise<Folder[]> {
    const names = await call("list_top_level_subdirs", { path }).catch((): string[] => []);
    return names.map((name) => folderAt(joinPath(path, name)));
  }

  // "Sort ~/Old Stuff/usb stick": where a path with blanks ends, only the disk tells. It is put in quotes.
  async withWholePath(said: string): Promise<string> {
    const text = said.normalize("NFC");
    const begin = text.search(/(?<!\S)~?\/\S*\s/);
    if (begin < 0) return text;
    const typed = text.slice(begin);
    let end = typed.indexOf("/");
    let folder = typed.startsWith("~") ? this.home : "/";
    while (typed[end] === "/") {
      const rest = plain(typed.slice(end + 1));
      const lengthOf = ({ name }: DirectoryEntry) => plain(name).length;
      const isHere = (entry: DirectoryEntry) =>
        entry.isDirectory &&
        rest.startsWith(plain(entry.name)) &&
        !/^[\p{Script=Latin}\d]/u.test(rest.slice(lengthOf(entry)));
      const here = ((await listing(folder)) ?? []).filter(isHere);
      const [next] = here.sort((a, b) => lengthOf(b) - lengthOf(a));
      if (!next) break;
      folder = next.path;
      end += 1 + lengthOf(next);
    }
    end += typed.slice(end).match(/^\/\S*/)?.[0].length ?? 0; // What isn't there is missed by its name.
    const path = typed.slice(0, end);
    return /\s/.test(path) ? `${text.slice(0, begin)}"${path}"${typed.slice(end)}` : text;
  }

  get added(): string[] {
    return spaces.all.map(({ folderPath }) => folderPath);
  }

  // Not where it is missing, or a link to another place.
  async #liesIn(roots: readonly string[], path: string): Promise<boolean> {
    if (scopeOf(path, roots, this.home).kind !== "ok") return false;
    return (await listing(path))?.every((entry) => folderOf(entry.path) === path) ?? false;
  }

  async confirm(
    turn: TurnContext,
    path?: string,
    isGuess = false,
    start = path,
  ): Promise<Folder | undefined> {
    const confirmed = turn.conversation.confirmed ?? [];
    if (path && confirmed.includes(path)) return folderAt(path);
    if (this.#dismissed.has(turn)) return undefined;
    if (path && (await untilStopped(turn, this.#liesIn([...this.added, ...confirmed], path))))
      return folderAt(path);
    if (path && (await untilStopped(turn, isMissing(path))))
      return void (isGuess || say(turn, t("chatHome.engine.sort.noSuchFolder", { folder: nameOf(path) })));
    if (turn.signal.aborted) throw new Stopped();
    say(
      turn,
      start
        ? t("chatHome.engine.sort.confirmFolder", { folder: breadcrumb(start, this.home) })
        : t("chatHome.engine.sort.confirmFolderAny"),
    );
    const picking = pickFolder({
      defaultPath: start ?? this.home,
      title: t("chatHome.engine.sort.confirmFolderTitle"),
    });
    const chosen = await untilStopped(
      turn,
      picking.catch((failure) => void console.warn("[chat-home] no folder picker:", failure)),
    );
    if (!chosen) return void this.#dismissed.add(turn);
    this.#conversations.confirm(turn.conversation, chosen);
    return folderAt(chosen);
  }
}

// The one that is called so, as it is written; or else whatever its letter case, accents and blanks.
function nearest(folders: readonly Folder[], name: string): Folder | undefined {
  const alike = folders
    .filter((folder) => plainName(folder.name) === plainName(name))
    .sort((a, b) => a.path.split("/").length - b.path.split("/").length);
  const found = alike.find((folder) => folder.name === name) ?? alike[0];
  return found && folderAt(found.path);
}

const plain = (name: string) => name.normalize("NFC").toLowerCase();

// Nothing where there is no such folder.
const listing = (path: string) => call("browse_directory", { path, showHidden: true }).catch(() => undefined);

const isMissing = (path: string) =>
  call("browse_directory", { path }).then(
    () => false,
    (failure) => codeOf(failure) === "folder.gone",
  );
