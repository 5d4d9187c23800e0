// The tool list_folder.
import { call } from "../../../bridge/bridge";
import { errorText } from "../../../bridge/failure";
import type { DirectoryEntry } from "../../../generated/commands";
import { folderOf, joinPath } from "../../../lib/paths";
import type { Folder } from "../../model/blocks";
import { isOrIsInside } from "../../model/folders";
import { timeOf } from "../../model/sessions";
import { Stopped, untilStopped } from "../../model/turn";
import { kKindExtensions } from "../../plans/cleanup/filters";
import { extensionOf, isPackage } from "../../safety/fileKinds";
import { scopeOf } from "../../safety/protectedFolders";
import { ifAny, t } from "../../words/words";
import { folderToRead, readRoots, refuseProtected } from "./scope";
import { Declined, hear, localDay, textOf, type Tool, type ToolEnvironment } from "./tool";

const kMostEntries = 200;
const kMostSubfolders = 25;
const kKinds = ["installer", "app", "package", "folder", "file"] as const;

type Described = ReturnType<typeof describe>;

export const listFolder: Tool = async (environment, given) => {
  const { turn, lines } = environment;
  const folder = await folderToRead(environment, textOf(given["path"]));
  const { path, name } = folder;
  const endLine = lines.add(t("chatHome.engine.agent.step.list", { folder: name }));
  const found = await read(environment, path).catch((failure) => {
    if (failure instanceof Stopped) throw failure;
    endLine("failed", t("chatHome.engine.agent.step.listFailed", { folder: name }));
    throw failure instanceof Declined ? failure : new Declined({ error: errorText(failure), path });
  });
  const current = turn.conversation.folder;
  if (!current || !isOrIsInside(path, current.path)) turn.setFolder(folder);

  const top = inOrder(found);
  const entries = given["depth"] === 2 ? await withSubfolders(environment, folder, top) : top;
  for (const { name, kind } of entries.slice(0, kMostEntries))
    if (kind === "file") hear(environment, joinPath(path, name));
  const counts = countsOf(top);
  endLine("done", listedText(name, counts));
  return {
    path,
    counts,
    loose_files: found.filter(({ isDirectory }) => !isDirectory).length,
    entries: entries.slice(0, kMostEntries),
    truncated: entries.length > kMostEntries,
  };
};

const browse = ({ turn }: ToolEnvironment, path: string) =>
  untilStopped(turn, call("browse_directory", { path, showHidden: false }));

// The core follows symlinks, and names the entries by their real place.
const realPlace = ([first]: DirectoryEntry[]) => first && folderOf(first.path);

// A symlink may lead out of the opened folders. Only where a root is one does its real place count as a root.
async function read(environment: ToolEnvironment, path: string): Promise<DirectoryEntry[]> {
  const { home } = environment.turn;
  const entries = await browse(environment, path);
  const real = realPlace(entries) ?? path;
  if (real === path) return entries;
  refuseProtected(real, home, path);

  const roots = readRoots(environment).filter((root) => scopeOf(root, [root], home).kind === "ok");
  for (const root of roots.filter((root) => isOrIsInside(path, root))) {
    roots.push(realPlace(await browse(environment, root)) ?? root);
  }
  if (scopeOf(real, roots, home).kind === "ok") return entries;
  const message = "This folder is a link to another place, so Quorva didn’t look inside it.";
  throw new Declined({ error: "outside_scope", path, message });
}

async function withSubfolders(
  environment: ToolEnvironment,
  { path }: Folder,
  top: Described[],
): Promise<Described[]> {
  const entries = [...top];
  for (const { name } of top.filter(({ kind }) => kind === "folder").slice(0, kMostSubfolders)) {
    if (entries.length > kMostEntries) break;
    try {
      refuseProtected(joinPath(path, name), environment.turn.home, name);
      const below = inOrder(await read(environment, joinPath(path, name))).slice(0, kMostEntries);
      entries.push(...below.map((entry) => ({ ...entry, name: `${name}/${entry.name}` })));
    } catch (failure) {
      if (failure instanceof Stopped) throw failure; // Else it stays closed, and is listed all the same.
    }
  }
  return entries;
}

function inOrder(entries: DirectoryEntry[]): Described[] {
  const { compare } = new Intl.Collator();
  const days = new Set<string>();
  const sharedDays = new Set<string>();
  for (const { isDirectory, modified } of entries) {
    const day = !isDirectory && modified && localDay(new Date(timeOf(modified)));
    if (day) (days.has(day) ? sharedDays : days).add(day);
  }
  return entries
    .map((entry) => describe(entry, sharedDays))
    .sort(
      (one, other) => kKinds.indexOf(one.kind) - kKinds.indexOf(other.kind) || compare(one.name, other.name),
    );
}

// Of files that share their day only the time tells the order: "2026-03-04 14:05:33".
function describe(entry: DirectoryEntry, sharedDays: ReadonlySet<string>) {
  const { name, isDirectory, size, modified } = entry;
  const kind = kindOf(entry);
  const moment = new Date(timeOf(modified));
  const day = localDay(moment);
  return {
    name,
    kind,
    ext: (kind !== "folder" && extensionOf(name)) || undefined,
    size: isDirectory ? undefined : size,
    modified: modified
      ? day + (!isDirectory && sharedDays.has(day) ? ` ${moment.toTimeString().slice(0, 8)}` : "")
      : undefined,
  };
}

function kindOf({ name, isDirectory }: DirectoryEntry): (typeof kKinds)[number] {
  const extension = extensionOf(name);
  if (!isDirectory) return kKindExtensions.installers.includes(extension) ? "installer" : "file";
  if (extension === "app")
    return /\b(?:install(?:er|ing)?|setup|uninstall(?:er)?)\b/i.test(name) ? "installer" : "app";
  if (extension === "pkg" || extension === "mpkg") return "installer";
  return isPackage(name) ? "package" : "folder";
}

function countsOf(entries: Described[]) {
  const count = (wanted: Described["kind"]) => entries.filter(({ kind }) => kind === wanted).length;
  return {
    files: count("file"),
    folders: count("folder"),
    apps: count("app"),
    packages: count("package"),
    installers: count("installer"),
  };
}

function listedText(
  folder: string,
  { files, packages, folders, apps, installers }: ReturnType<typeof countsOf>,
): string {
  const parts = [
    ifAny("chatHome.engine.count.files", files + packages),
    ifAny("chatHome.engine.count.folders", folders),
    ifAny("chatHome.engine.count.apps", apps),
    ifAny("chatHome.engine.count.installers", installers),
  ];
  const summary = parts.filter(Boolean).join(", ");
  return t(summary ? "chatHome.engine.agent.step.listed" : "chatHome.engine.agent.step.listedEmpty", {
    folder,
    summary,
  });
}
