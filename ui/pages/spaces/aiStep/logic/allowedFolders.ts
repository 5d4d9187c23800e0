// The folders that the AI may use, as a person writes or picks them.
import { isInside, pathBelow } from "../../../../lib/paths";

// One for each line; of equal ones the first. The core tells where a full path leads, and refuses those that lead out.
export function parseAllowedFolders(text: string): string[] {
  const folders = new Map<string, string>();
  for (const line of text.split("\n")) {
    const folder = line.trim();
    if (folder && !folders.has(folder.toLowerCase())) folders.set(folder.toLowerCase(), folder);
  }
  return [...folders.values()];
}

// Null for the Space's own folder, and for one outside it.
export function relativeInsideSpace(picked: string, root: string): string | null {
  return isInside(picked, root) ? pathBelow(root, picked).replace(/\/+$/, "") || null : null;
}
