// A plan stays within the sorted folder. When the wish names a place outside of it, no model can help: the person hears
// what can.
import { folderOf, isInside, shortPath } from "../lib/paths";
import { t } from "../text/language.svelte";

// "~/Office", and whatever begins as the paths of people's files do. "/2024" may mean a folder to be made.
const kPath = /(?:^|[\s"'“”„«‹「(])((?:~|\/(?:home|media|mnt|run\/media)(?=\/))\/[^\s"'“”»›」),;]+)/u;

// Nothing when the wish stays inside.
export function sayIfOutside(wish: string, sortedFolder: string, home: string): string | undefined {
  const written = kPath.exec(wish)?.[1]?.replace(/[/.:!?]+$/, "");
  if (!written) return undefined;
  const place = written.replace(/^~/, home);
  if (place === sortedFolder || isInside(place, sortedFolder)) return undefined;
  let both = sortedFolder;
  while (both && place !== both && !isInside(place, both)) both = folderOf(both);
  // The home folder is never sorted, nor what lies above it.
  if (!home || !isInside(both, home)) return t("sort.validation.outside", { place: written });
  return t("sort.validation.outsideBoth", { place: written, folder: shortPath(both, home) });
}
