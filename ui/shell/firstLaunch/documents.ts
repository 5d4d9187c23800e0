// Which files of a folder the first launch works with, and which of the things found in them it shows.
import { nameOf } from "../../lib/paths";

export interface FoundEntity {
  kind: string;
  name: string;
}

// The most telling kinds first.
const kDocuments = [
  ["pdf"],
  ["docx", "doc", "rtf", "odt"],
  ["xlsx", "xls", "ods", "pptx", "ppt", "odp"],
  ["txt", "md"],
  ["csv"],
  ["html", "htm"],
];

export const extensionOf = (path: string) => /\.([^./]+)$/.exec(path)?.[1]!.toLowerCase() ?? "";
const stemOf = (path: string) => nameOf(path).replace(/\.[^.]+$/, "");
const rankOf = (path: string) => kDocuments.findIndex((kinds) => kinds.includes(extensionOf(path)));

export const isDocument = (path: string) => rankOf(path) >= 0;

export function inReadingOrder(documents: string[]): string[] {
  return [...new Set(documents)].sort((one, other) => rankOf(one) - rankOf(other));
}

// No numbers, identifiers from code, addresses, empty words, or the file's own name.
export function isWorthShowing({ kind, name }: FoundEntity, file: string): boolean {
  const bare = (text: string) => text.toLowerCase().replace(/[^\p{L}\p{N}]/gu, "");
  if (name.length < 3 || /^(?:\d+|file|document|page|text|data)$/i.test(name)) return false;
  if (!name.includes(" ") && /^[a-z][a-zA-Z]*[A-Z]|_/.test(name)) return false;
  if (name.includes("://") || (name.includes("@") && name.includes("."))) return false;
  return kind !== "document" || !bare(name).includes(bare(stemOf(file)));
}

// Something to search for that is sure to be found. A real word goes before numbers and initials.
export function commonestWord(files: string[]): string {
  for (const pattern of [/\p{L}{3,}/gu, /[\p{L}\p{N}]{2,}/gu]) {
    const counts = new Map<string, number>();
    for (const file of files) {
      for (const word of new Set(stemOf(file).toLowerCase().match(pattern)))
        counts.set(word, (counts.get(word) ?? 0) + 1);
    }
    const [commonest] = [...counts].sort((one, other) => other[1] - one[1]);
    if (commonest) return commonest[0];
  }
  return nameOf(files[0] ?? "");
}
