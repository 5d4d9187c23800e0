// Folders as a person or a model writes them: below the sorted folder, with "/" or "\" between their names.

export function folderNames(path: string): string[] {
  return path
    .split(/[/\\]/)
    .map((name) => name.trim())
    .filter(Boolean);
}

export function plainFolder(path: string): string {
  return folderNames(path).join("/");
}

// Names for what fits nowhere else, in the languages of the pages.
const kTheRest = new Set(
  (
    "other,others,misc,miscellaneous,junk,rest,the rest,everything else,various,unsorted,uncategorized,uncategorised," +
    "sonstiges,sonstige,anderes,andere,verschiedenes,diverses,übriges,unsortiert,nicht zugeordnet," +
    "otros,otras,varios,resto,el resto,lo demás,demás,sin clasificar,autre,autres,divers,reste,le reste,non classé," +
    "기타,나머지,그 외,미분류,其他,其它,其余,其餘,杂项,雜項,未分类,未分類"
  ).split(","),
);

export function folderForTheRest(folders: readonly string[]): string | undefined {
  return folders.find((folder) => kTheRest.has(folder.normalize().toLowerCase()));
}

// Where a planned folder will lie. Names in front that only repeat the end of the sorted folder's path are left
// out: "Downloads/Invoices" is "Invoices" in "/home/t/Downloads". The core does the same when the plan is applied.
export function placedFolder(sortedFolder: string, target: string): string {
  const names = target
    .replaceAll("\0", "")
    .replace(/^(\\\\\?\\)?[a-z]:(?=[/\\]|$)/i, "") // A drive of another system.
    .split(/[/\\]/)
    .filter((name) => name !== "" && name !== "." && name !== "..");
  const above = `/${sortedFolder}`.toLowerCase().replace(/\/+(?=\/|$)/g, "");
  let repeated = names.length;
  while (repeated > 0 && !above.endsWith(`/${names.slice(0, repeated).join("/").toLowerCase()}`)) --repeated;
  return names.slice(repeated).join("/");
}

const kLongestName = 255; // Bytes, on nearly every disk.

// Why a folder that somebody types can't be one: the last part of a text's key below "sort.folder".
export function folderProblem(
  path: string,
  sortedFolder = "",
): "elsewhere" | "hidden" | "tooLong" | undefined {
  const text = path.trim();
  const names = text.split(/[/\\]/);
  const isWhole = /^(?:[/\\]|(?:~|[a-z]:)(?:[/\\]|$))/i.test(text);
  const isInside = sortedFolder !== "" && `${text}/`.startsWith(`${sortedFolder}/`);
  if (names.includes("..") || (isWhole && !isInside)) return "elsewhere";
  const placed = isInside ? folderNames(text.slice(sortedFolder.length)) : folderNames(text);
  if (placed.some((name) => name.startsWith(".") && name !== ".")) return "hidden";
  return placed.some((name) => new TextEncoder().encode(name).length > kLongestName) ? "tooLong" : undefined;
}
