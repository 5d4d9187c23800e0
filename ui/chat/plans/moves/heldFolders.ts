// Folders that must stay where they are, because Quorva or a sync service watches them there.
import { call } from "../../../bridge/bridge";
import { folderOf, isInside } from "../../../lib/paths";
import { isOrIsInside } from "../../model/folders";
import { list } from "../../../text/language.svelte";
import { t } from "../../words/words";
import type { Move } from "./checkMoves";

type Reason = "space" | "holdsSpace" | "automation" | "automationUnnamed" | "synced" | "icloudDesktop";

const kMostListed = 60;
const kSyncMarker =
  /^\.(?:dropbox(?:\.cache)?|tmp\.drive(?:down|up)load|shortcut-targets-by-id|849c9593-d756-4e56-8d6e-42412f2a707b)$/i;
const kAppDataMarker = /^\.(?:git|svn|hg)$|\.(?:pst|ost|vmx|vmdk|vbox|vdi|pvm|vmwarevm|utm)$/i;
const kSyncedName = /^(?:dropbox(?: \(.+\))?|onedrive(?: - .+)?|google drive|icloud ?drive)$/i;
const kICloud = /\/library\/mobile documents\/com~apple~clouddocs$|\/icloud ?drive$/i;
const kCloudStorage =
  /\/library\/cloudstorage\/(?:[^/]+|googledrive-[^/]*\/(?:my drive|shared drives|other computers))$/i;

// `free`: the moves that are left. `appData`: the names of those among them that hold an app's data.
export async function leaveHeldFolders(moves: readonly Move[]) {
  const folders = moves.filter(({ kind }) => kind !== "file");
  const held = new Map<Move, Reason>();
  const appData = new Set<string>();
  const ruleNames = new Set<string>();
  const [spaces, rules] = folders.length > 0 ? await Promise.all([spaceFolders(), scopedRules()]) : [[], []];

  for (const [place, move] of folders.entries()) {
    const { name, path } = move;
    const inside = place < kMostListed ? await namesIn(path) : [];
    const own = rules.filter(({ scope }) => isOrIsInside(scope, path));
    for (const rule of own) if (rule.name) ruleNames.add(rule.name);
    if (inside.some((name) => kAppDataMarker.test(name))) appData.add(name);

    if (spaces.includes(path)) held.set(move, "space");
    else if (spaces.some((space) => isInside(space, path))) held.set(move, "holdsSpace");
    else if (own.length > 0)
      held.set(move, own.some(({ name }) => name) ? "automation" : "automationUnnamed");
    else if (kICloud.test(folderOf(path)) && /^(?:desktop|documents)$/i.test(name))
      held.set(move, "icloudDesktop");
    else if (isSynced(move) || inside.some((name) => kSyncMarker.test(name))) held.set(move, "synced");
  }

  const texts = [...new Set(held.values())].map((reason) => {
    const names = folders.filter((move) => held.get(move) === reason).map(({ name }) => name);
    return t(`chatHome.sort.moves.watched.${reason}`, {
      names: quoted(names),
      rules: quoted([...ruleNames].slice(0, 3)),
    });
  });
  return { free: moves.filter((move) => !held.has(move)), appData, texts };
}

async function spaceFolders(): Promise<string[]> {
  const spaces = await call("get_spaces").catch(() => []);
  return spaces.map(({ folderPath }) => folderPath);
}

// The enabled rules that work in one folder.
async function scopedRules(): Promise<{ name: string; scope: string }[]> {
  const rules = await call("get_rules").catch(() => []);
  return rules.flatMap(({ enabled, name, scopeFolderPath: scope }) =>
    enabled && scope ? [{ name, scope }] : [],
  );
}

function isSynced({ name, path }: Move): boolean {
  return kSyncedName.test(name) || kICloud.test(path) || kCloudStorage.test(path);
}

async function namesIn(path: string): Promise<string[]> {
  const entries = await call("browse_directory", { path, showHidden: true }).catch(() => []);
  return entries.map(({ name }) => name);
}

function quoted(names: string[]): string {
  return list(names.map((text) => t("common.quoted", { text })));
}
