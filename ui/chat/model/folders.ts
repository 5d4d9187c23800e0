// Folders as the chat names and compares them.
import type { IconName } from "../../components/icons";
import { folderOf, isInside, joinPath, nameOf, pathOfLink } from "../../lib/paths";
import type { Folder } from "./blocks";

export function folderAt(path: string): Folder {
  return { path, name: nameOf(path) };
}

// As people may type a name: letter case, accents and blanks tell nothing.
export function plainName(name: string): string {
  return name
    .normalize("NFD")
    .replace(/[\p{M}\s]+/gu, "")
    .normalize("NFC")
    .toLowerCase();
}

// Finds what a model calls by its path: also in other letters, or without its extension, if only one is called so.
export function byName<Item>(items: readonly Item[], wayOf: (item: Item) => string) {
  const tableBy = (form: (way: string) => string) => {
    const table = new Map<string, Item | undefined>();
    for (const item of items) {
      const key = form(wayOf(item));
      table.set(key, table.has(key) ? undefined : item);
    }
    return table;
  };
  const [whole, plain] = [tableBy((way) => way), tableBy(plainName)];
  const stems = tableBy((way) => plainName(way.replace(/(?<=[^/])\.\w+$/, "")));
  return (said: string) =>
    whole.get(said) ?? (plain.has(plainName(said)) ? plain : stems).get(plainName(said));
}

export function isOrIsInside(path: string, folder: string): boolean {
  return path === folder || isInside(path, folder);
}

// A change in one of them may concern the other.
export function overlap(one: string, other: string): boolean {
  return isOrIsInside(one, other) || isInside(other, one);
}

// The folder that holds a file, below `root`; empty for a loose file.
export function relativeFolder(file: string, root: string): string {
  const folder = folderOf(file);
  return isInside(folder, root) ? folder.slice(joinPath(root, "").length) : "";
}

// "a/b" gives "a" and "a/b".
export function withAncestors(folder: string): string[] {
  const names = folder.split("/").filter(Boolean);
  return names.map((_, last) => names.slice(0, last + 1).join("/"));
}

// "/a/./b//" and "~/b" as the core would write them. Nothing for other texts, and for paths with "..".
export function absolutePath(text: string, home: string): string | undefined {
  const path = pathOfLink(text) ?? (/^~(?:\/|$)/.test(text) && home ? home + text.slice(1) : text);
  const names = path.split("/").filter((name) => name !== "" && name !== ".");
  return path.startsWith("/") && !names.includes("..") ? `/${names.join("/")}` : undefined;
}

const kIcons = new Map<string, IconName>([
  ["downloads", "arrow-down-to-line"],
  ["desktop", "monitor"],
  ["documents", "file-text"],
]);

export function folderIcon(name: string): IconName {
  return kIcons.get(name.toLowerCase()) ?? "folder";
}

// By path. Folders of the same name are told apart by the one above: "Bills · 2024".
export function folderLabels(folders: readonly Folder[], home: string): Map<string, string> {
  const labelOf = ({ path, name }: Folder) => {
    const isShared = folders.some(
      (other) => other.path !== path && other.name.toLowerCase() === name.toLowerCase(),
    );
    const parent = folderOf(path);
    return isShared && parent.length > 1 && parent !== home ? `${name} · ${nameOf(parent)}` : name;
  };
  return new Map(folders.map((folder) => [folder.path, labelOf(folder)]));
}
