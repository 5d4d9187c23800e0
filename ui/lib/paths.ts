// Paths as the core sends them: absolute, split at "/" only, and letter case counts.
import { call } from "../bridge/bridge";
import { visible } from "./visibleText";

export function nameOf(path: string): string {
  return path.slice(path.lastIndexOf("/", endOf(path) - 1) + 1, endOf(path)) || path;
}

// Nothing above "/".
export function folderOf(path: string): string {
  const slash = path.lastIndexOf("/", endOf(path) - 1);
  return slash > 0 ? path.slice(0, slash) : slash === 0 && endOf(path) > 1 ? "/" : "";
}

export function joinPath(folder: string, name: string): string {
  return folder.endsWith("/") ? folder + name : `${folder}/${name}`;
}

export function isInside(path: string, folder: string): boolean {
  return path.startsWith(joinPath(folder, ""));
}

// Seen from that folder: "Old/a.pdf". Of a path elsewhere all.
export function pathBelow(folder: string, path: string): string {
  return isInside(path, folder) ? path.slice(joinPath(folder, "").length) : path;
}

// Of "file:///home/ann/My%20letters", as the desktop gives what is copied or dragged.
export function pathOfLink(text: string): string | undefined {
  const path = /^file:\/\/[^/]*(\/.*)/.exec(text)?.[1];
  try {
    return path && decodeURIComponent(path);
  } catch {
    return undefined; // A "%" that stands for nothing.
  }
}

// The home folder as "~": for showing only.
export function shortPath(path: string, home: string): string {
  if (!home) return path;
  if (path === home) return "~";
  return isInside(path, home) ? `~${path.slice(home.length)}` : path;
}

// Linux allows line breaks in names. A row that shows one stays one line.
export function onOneLine(name: string): string {
  return visible(name.replace(/\p{Cc}/gu, "↵"));
}

let home: Promise<string> | undefined;

// Empty when the core does not tell.
export function homeFolder(): Promise<string> {
  return (home ??= call("plugin:path|resolve_directory", { directory: "home" }).catch(() => ""));
}

// A slash at the end says no more than the name before it.
function endOf(path: string): number {
  return path.length > 1 && path.endsWith("/") ? path.length - 1 : path.length;
}
