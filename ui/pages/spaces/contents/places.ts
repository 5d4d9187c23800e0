// Where a file lies and has lain, as the Contents tab shows it.
import type { HistoryStep } from "../../../generated/commands";
import { isInside, joinPath, onOneLine } from "../../../lib/paths";

const kPartsShown = 3;
const kLongestSortName = 40;

export interface Crumb {
  name: string;
  path: string;
}

// From the Space down to the folder. One outside it, where a related file may lie, is a single further crumb.
export function crumbsTo(folder: string, root: Crumb): Crumb[] {
  const crumbs = [root];
  const top = joinPath(root.path, "");
  if (joinPath(folder, "") === top) return crumbs;
  if (!isInside(folder, root.path)) return [root, { name: lastParts(folder), path: folder }];
  for (const name of folder.slice(top.length).split("/").filter(Boolean))
    crumbs.push({ name, path: joinPath(crumbs.at(-1)!.path, name) });
  return crumbs;
}

export function lastParts(path: string): string {
  const parts = path.split("/").filter(Boolean);
  return onOneLine(parts.length <= kPartsShown ? path : `.../${parts.slice(-kPartsShown).join("/")}`);
}

export function shortSortName(prompt: string): string {
  const letters = [...prompt];
  return letters.length <= kLongestSortName
    ? prompt
    : `${letters.slice(0, kLongestSortName - 3).join("")}...`;
}

// `history` is oldest first, as the core tells it. No `original` for a file that lies where it began. What has
// only ever moved with its folder goes back with that.
export function timelineOf(history: HistoryStep[], currentPath: string) {
  const first = history[0]?.sourcePath;
  return {
    newestFirst: history.toReversed(),
    original: first === currentPath ? undefined : first,
    canGoBack: history.some(({ folderSourcePath }) => !folderSourcePath),
  };
}
