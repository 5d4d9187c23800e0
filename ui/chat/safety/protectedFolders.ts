// Folders that the chat neither looks into nor changes. The core judges alike (classify_protected_folder), and
// tests/cases/protected_folders.json holds both to it. For the chat every hidden folder at home is app data, too.
import type { PhraseCode } from "../../generated/commands";
import { nameOf } from "../../lib/paths";
import { isOrIsInside } from "../model/folders";

const kSystem =
  "system, library, usr, bin, sbin, etc, var, private, dev, opt, cores, applications, network, proc, sys, boot, lib, lib64, root, run, windows, program files, program files (x86), programdata, $recycle.bin, system volume information, perflogs, recovery".split(
    ", ",
  );
const kCloud =
  /^\/library\/(?:cloudstorage\/.|mobile documents\/(?:com~apple~clouddocs|[^/]+\/documents)(?:\/|$))/;

// As models hear it. People hear the core's phrase: say("", { code, facts: {} }).
export const kProtected = {
  "protected.disk": "the filesystem root",
  "protected.home": "your home folder",
  "protected.holder": "a system folder",
  "protected.system": "a protected system folder",
  "protected.system_on_volume": "a system folder on a mounted volume",
  "protected.app_data": "your personal app-data folder",
} satisfies Partial<Record<PhraseCode, string>>;
export type Protected = keyof typeof kProtected;

// What the folder is; nothing for one of the person's own.
export function protectionOf(folder: string, homeFolder: string): Protected | undefined {
  const [whole, home] = [plain(folder), plain(homeFolder)];
  // Debian mounts at /media/USER what others mount at /run/media/USER.
  const path = home !== "/" && isOrIsInside(whole, `/media/${nameOf(home)}`) ? `/run${whole}` : whole;
  if (path === "/") return "protected.disk";
  if (whole === home) return "protected.home";
  if (/^\/(?:mnt|srv|home|users|media|volumes)$/.test(path)) return "protected.holder";

  const onVolume = /^\/(?:run\/media\/[^/]+|volumes|mnt|media)\/[^/]+(\/.*)$/.exec(path)?.[1];
  if (onVolume && isSystem(onVolume)) return "protected.system_on_volume";
  if (/^\/run\/media\/[^/]+\/./.test(path)) return undefined;
  if (isSystem(path)) return "protected.system";

  const atHome = home !== "/" && isOrIsInside(whole, home) ? whole.slice(home.length) : "";
  const isAppData = /^\/(?:\.|(?:library|appdata)(?:\/|$))/.test(atHome) && !kCloud.test(atHome);
  return isAppData ? "protected.app_data" : undefined;
}

export type Scope = { kind: "ok" | "outside" | "protected" };

// Whether a folder may be read. A root that is protected itself opens nothing.
export function scopeOf(folder: string, roots: readonly string[], home: string): Scope {
  if (protectionOf(folder, home)) return { kind: "protected" };
  const isOpen = roots.some((root) => isOrIsInside(folder, root) && !protectionOf(root, home));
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
