// The folders that the AI may use, as a person writes or picks them.
import { isInside, joinPath } from "../../../../lib/paths";

const kMostFolders = 200;

// One for each line that names a folder inside the Space; of equal ones the first.
export function parseAllowedFolders(text: string): string[] {
  const folders = new Map<string, string>();
  for (const line of text.split("\n")) {
    const folder = line
      .trim()
      .replaceAll("\\", "/")
      .replace(/^\.\/+|\/+$/g, "");
    const leadsOut = /^(\/|[a-z]:)/i.test(folder) || folder.split("/").includes("..");
    if (folder && !leadsOut && !folders.has(folder.toLowerCase())) folders.set(folder.toLowerCase(), folder);
  }
  return [...folders.values()].slice(0, kMostFolders);
}

// Null for the Space's own folder, and for one outside it.
export function relativeInsideSpace(picked: string, root: string): string | null {
  const below = isInside(picked, root) ? picked.slice(joinPath(root, "").length) : "";
  return below.replace(/\/+$/, "") || null;
}
