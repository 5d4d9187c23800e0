// The folders into which a sort may put files, when the person gives a list of them.

import { splitList } from "../../../lib/splitList";
import { folderForTheRest, plainFolder } from "../../../plan/folderPaths";

export type DestinationMode = "off" | "explicit" | "mirror";

// As the planners take it, also in the body of the web service's call.
export interface FolderConstraint {
  allowed_folders: string[];
  folder_notes?: Record<string, string>;
  unmatched_fallback?: string; // For files that fit no other.
  leave_unmatched?: boolean; // They stay.
  strict_subfolder_match: boolean;
  constraint_source: "explicit" | "mirror" | "prompt";
}

// One name a line, or with commas between them, or a JSON array.
export function parseFolderList(text: string): string[] {
  const names = parseArray(text)?.map(String) ?? splitList(text);
  return [...new Set(names.map(plainFolder))].filter(Boolean);
}

function parseArray(text: string): unknown[] | undefined {
  if (!text.trim().startsWith("[")) return undefined;
  try {
    const value: unknown = JSON.parse(text);
    return Array.isArray(value) ? value : undefined;
  } catch {
    return undefined;
  }
}

// Where files go that fit no folder: what was chosen, as long as it is in the list. Without one they stay.
export function fallbackIn(folders: readonly string[], chosen?: string): string {
  return chosen === "" || (chosen && folders.includes(chosen)) ? chosen : (folderForTheRest(folders) ?? "");
}

function isCatchAll(folder: string): boolean {
  return folder.toLowerCase() === "uncategorized";
}

// Folders that were asked for but get no file. A part such as "{client}", "YEAR" or "Tax {YYYY}" stands for any
// name. Letter case is that of the folder which is there.
export function emptyFolders(allowed: readonly string[], used: readonly string[]): string[] {
  const isAnyName = (name: string) => name === "YEAR" || /\{.*\S.*\}/.test(name);
  return allowed.filter((folder) => {
    const names = folder.split("/");
    if (isCatchAll(folder) || isAnyName(names[0]!)) return false;
    return !used.some((path) => {
      const others = path.split("/");
      return (
        others.length >= names.length &&
        names.every((name, at) => isAnyName(name) || name.toLowerCase() === others[at]!.toLowerCase())
      );
    });
  });
}
