// A plan stays within the sorted folder. When the wish names a place outside of it, no model can help: the person hears
// what can.
import { folderOf, isInside, shortPath } from "../lib/paths";
import { t } from "../text/language.svelte";

// "~/Office", and whatever begins as the paths of people's files do. "/2024" may mean a folder to be made. A name goes on
// over blanks up to the quote, and without one before capital letters: ~/Office Berlin.
const kBegin = "((?:~|/(?:home|media|mnt|run/media)(?=/))/";
const kQuoted = new RegExp(`["“”„«‹「]${kBegin}[^"“”»›」]+)`, "u");
const kBare = new RegExp(`(?:^|[\\s'(])${kBegin}[^\\s'),;]+(?: [\\p{Lu}\\d][^\\s'),;]*)*)`, "u");

// Nothing when the wish stays inside.
export function sayIfOutside(wish: string, sortedFolder: string, home: string): string | undefined {
  const isOther = (text: string) => !/^[\p{L}\p{N}]/u.test(text);
  // Its own name may have blanks in it.
  const elsewhere = [sortedFolder, shortPath(sortedFolder, home)].reduce(
    (text, own) => text.split(own).reduce((before, after) => before + (isOther(after) ? "" : own) + after),
    wish,
  );
  const written = (kQuoted.exec(elsewhere) ?? kBare.exec(elsewhere))?.[1]?.replace(/[/.:!?]+$/, "");
  if (!written) return undefined;
  const place = written.replace(/^~/, home);
  if (place === sortedFolder || isInside(place, sortedFolder)) return undefined;
  let both = sortedFolder;
  while (both && place !== both && !isInside(place, both)) both = folderOf(both);
  // The home folder is never sorted, nor what lies above it.
  if (!home || !isInside(both, home)) return t("sort.validation.outside", { place: written });
  return t("sort.validation.outsideBoth", { place: written, folder: shortPath(both, home) });
}
