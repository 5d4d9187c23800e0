// What a notice says of files that were put into their folders unasked. A single one is named.
import type { Events } from "../generated/commands";
import { folderOf, isInside, joinPath, nameOf, onOneLine } from "../lib/paths";
import { t } from "../text/language.svelte";
import { spaces } from "./spaces.svelte";

type News = Events["watcher-automation-ran"] | Events["ai-step-applied"];

export function filedText(
  key: "spaces.autoRunNotification" | "spaces.autoRunRenamed" | "aiStep.toast.applied",
  { spaceId, spaceName, filePath }: News,
  count: number,
): string {
  const space = onOneLine(spaceName);
  if (count !== 1 || !filePath || key === "spaces.autoRunRenamed") return t(key, { space, count });
  const folder = folderOf(filePath);
  const root = spaces.all.find(({ id }) => id === spaceId)?.folderPath;
  const shown = root && isInside(folder, root) ? folder.slice(joinPath(root, "").length) : nameOf(folder);
  return t("spaces.filedOne", { space, file: onOneLine(nameOf(filePath)), folder: onOneLine(shown) });
}
