// Folders that the chat neither looks into nor changes. The core judges alike (classify_protected_folder), and
// tests/cases/protected_folders.json holds both to it. For the chat every hidden folder at home is app data, too.
import { nameOf } from "../../lib/paths";
import { isOrIsInside } from "../model/folders";

const kSystem =
  "system, library, usr, bin, sbin, etc, var, private, dev, opt, cores, applications, network, proc, sys, boot, lib, lib64, root, run, windows, program files, program files (x86), programdata, $recycle.bin, system volume information, perflogs, recovery".split(
    ", ",
  );
const kCloud =
  /^\/library\/(?:cloudstorage\/.|mobile documents\/(?:com~apple~clouddocs|[^/]+\/documents)(?:\/|$))/;

// Why, in the words of the core; nothing for a folder of the person's own.
export function protectedReason(folder: string, homeFolder: string): string | undefined {
  const [whole, home] = [plain(folder), plain(homeFolder)];
  // Debian mounts at /media/USER what others mount at /run/media/USER.
  const path = home !== "/" && isOrIsInside(whole, `/media/${nameOf(home)}`) ? `/run${whole}` : whole;
  if (path === "/") return "the filesystem root";
  if (whole === home) return "your home folder";
  if (/^\/(?:mnt|srv|home|users|media|volumes)$/.test(path)) return "a system folder";

  const onVolume = /^\/(?:run\/media\/[^/]+|volumes|mnt|media)\/[^/]+(\/.*)$/.exec(path)?.[1];
  if (onVolume && isSystem(onVolume)) return "a system folder on a mounted volume";
  if (/^\/run\/media\/[^/]+\/./.test(path)) return undefined;
  if (isSystem(path)) return "a protected system folder";

  const atHome = home !== "/" && isOrIsInside(whole, home) ? whole.slice(home.length) : "";
  const isAppData = /^\/(?:\.|(?:library|appdata)(?:\/|$))/.test(atHome) && !kCloud.test(atHome);
  return isAppData ? "your personal app-data folder" : undefined;
}

export type Scope = { kind: "ok" | "outside" } | { kind: "protected"; reason: string };

// Whether a folder may be read. A root that is protected itself opens nothing.
export function scopeOf(folder: string, roots: readonly string[], home: string): Scope {
  const reason = protectedReason(folder, home);
  if (reason) return { kind: "protected", reason };
  const isOpen = roots.some((root) => isOrIsInside(folder, root) && !protectedReason(root, home));
  return { kind: isOpen && !folder.split("/").includes("..") ? "ok" : "outside" };
}

function isSystem(path: string): boolean {
  return kSystem.includes(path.split("/")[1] ?? "");
}

function plain(path: string): string {
  const names: string[] = [];
  for (const name of path.toLowerCase().split("/")) {
    if (name === "..") names.pop();
    else if (name !== "" && name !== ".") names.push(name);
  }
  return `/${names.join("/")}`;
}
