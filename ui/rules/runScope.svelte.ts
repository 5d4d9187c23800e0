// Which files of a watched folder its rules get: those at its top level, or those in its subfolders too. It is a
// setting; local storage has a copy for the moment before the core has answered. A run by hand begins with it.
import { call } from "../bridge/bridge";
import { readSwitch } from "../bridge/isOn";
import { t } from "../text/language.svelte";

const kSetting = "automation_include_subfolders";
const kCopy = "quorva_automation_include_subfolders";

let includeSubfolders = $state(readIncludeSubfoldersCached());
let isLoaded = $state(false);

export const runScope = {
  get includeSubfolders(): boolean {
    return includeSubfolders;
  },
  // No folder is listed before.
  get isLoaded(): boolean {
    return isLoaded;
  },
};

export async function loadIncludeSubfolders() {
  try {
    remember(await readSwitch(kSetting));
  } catch (failure) {
    console.error("loadIncludeSubfolders failed, defaulting to top level only:", failure);
  }
  isLoaded = true;
}

export function saveIncludeSubfolders(value: boolean) {
  remember(value);
  call("save_setting", { key: kSetting, value: String(value) }).catch((failure) =>
    console.error("saveIncludeSubfolders failed:", failure),
  );
}

// Its message is for the person as it stands.
export class FolderTooLarge extends Error {}

// The paths that a run on this folder gets. Throws FolderTooLarge rather than answer a part of them.
export async function listRunFiles(folder: string, withSubfolders = includeSubfolders): Promise<string[]> {
  const { files, truncated } = await call("get_files_for_sorting", {
    path: folder,
    maxDepth: withSubfolders ? 10 : 1,
    excludePatterns: [],
    includeHidden: false,
    scanMode: "automation",
  });
  if (truncated) throw new FolderTooLarge(t("automations.folderTooLarge"));
  return files.map(({ path }) => path);
}

function readIncludeSubfoldersCached(): boolean {
  try {
    return localStorage.getItem(kCopy) === "true";
  } catch {
    return false; // Without local storage the setting alone decides.
  }
}

function remember(value: boolean) {
  includeSubfolders = value;
  try {
    localStorage.setItem(kCopy, String(value));
  } catch {
    // As above.
  }
}
