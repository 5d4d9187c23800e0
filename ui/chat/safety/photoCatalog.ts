// Photo apps find their pictures by path. Their catalog often lies beside the pictures, or a little above them.
import { call } from "../../bridge/bridge";
import { folderOf, isInside } from "../../lib/paths";
import { isInCatalog } from "./fileKinds";

export async function isCatalogNear(folder: string, home: string): Promise<boolean> {
  if (await holdsCatalog(folder, 4)) return true;
  for (const parent of [folderOf(folder), folderOf(folderOf(folder))]) {
    const isTooHigh = isInside(folder, home || "/home")
      ? !isInside(parent, home)
      : parent.split("/").length < 3;
    if (isTooHigh) return false;
    if (await holdsCatalog(parent, 2)) return true;
  }
  return false;
}

// The folders below one, as relative paths. None when it cannot be read.
export function listTree(path: string, maxDepth: number): Promise<string[]> {
  return call("list_folder_tree", { path, maxDepth, maxEntries: 2_000 }).catch(() => []);
}

async function holdsCatalog(folder: string, depth: number): Promise<boolean> {
  return (await listTree(folder, depth)).some(isInCatalog);
}
