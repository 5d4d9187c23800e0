// A plan stays within the sorted folder. When the wish names a place outside of it, no model can help: the person hears
// what can.
import { call } from "../bridge/bridge";
import { folderOf, isInside, shortPath } from "../lib/paths";
import { t } from "../text/language.svelte";

// "~/Office", and whatever begins as the paths of people's files do. "/2024" may mean a folder to be made. A name goes on
// over blanks up to the quote, and without one before capital letters: ~/Office Berlin.
const kBegin = "((?:~|/(?:home|media|mnt|run/media)(?=/))/";
const kQuoted = new RegExp(`["“”„«‹「]${kBegin}[^"“”»›」]+)`, "u");
const kBare = new RegExp(`(?:^|[\\s'(])${kBegin}[^\\s'),;]+(?: [\\p{Lu}\\d][^\\s'),;]*)*)`, "u");

// Nothing when the wish stays inside.
export function sayIfOutside(wish: string, sortedFolder: string, home: string): string | undefined {
  const place = placeOutside(wish, sortedFolder, home);
  if (!place) return undefined;
  const both = foldersAbove(sortedFolder, home).find(place.isIn);
  return both
    ? t("sort.validation.outsideBoth", { place: place.written, folder: shortPath(both, home) })
    : t("sort.validation.outside", { place: place.written });
}

// Other folders that the wish names, by a path or only by their names, and the folder that holds them and the sorted one.
export async function foldersBeside(wish: string, sortedFolder: string, home: string) {
  const above = foldersAbove(sortedFolder, home);
  const place = placeOutside(wish, sortedFolder, home);
  if (place) return { names: [], both: above.find(place.isIn) };
  const foldersIn = async (path: string) =>
    (await call("list_top_level_subdirs", { path }).catch((): string[] => [])).map((name) =>
      name.normalize(),
    );
  const words = wish.normalize().toLowerCase();
  const own = new Set([...sortedFolder.normalize().split("/"), ...(await foldersIn(sortedFolder))]);
  for (const folder of above) {
    const isNamed = (name: string) => words.includes(name.toLowerCase()) && !own.has(name);
    const names = (await foldersIn(folder)).filter(isNamed);
    if (names.length) return { names, both: folder };
  }
  return { names: [] };
}

// The nearest first. The home folder is never sorted, nor what lies above it.
function foldersAbove(path: string, home: string): string[] {
  const folder = folderOf(path);
  return home && isInside(folder, home) ? [folder, ...foldersAbove(folder, home)] : [];
}

function placeOutside(wish: string, sortedFolder: string, home: string) {
  const isOther = (text: string) => !/^[\p{L}\p{N}]/u.test(text);
  // Its own name may have blanks in it.
  const elsewhere = [sortedFolder, shortPath(sortedFolder, home)].reduce(
    (text, own) => text.split(own).reduce((before, after) => before + (isOther(after) ? "" : own) + after),
    wish,
  );
  const written = (kQuoted.exec(elsewhere) ?? kBare.exec(elsewhere))?.[1]?.replace(/[/.:!?]+$/, "");
  if (!written) return undefined;
  const path = written.replace(/^~/, home);
  const isIn = (folder: string) => isInside(`${path}/`, folder);
  return isIn(sortedFolder) ? undefined : { written, isIn };
}
