// The chat's sentences. Names and errors that stand in them are hostile: none may break a line or turn the text round.
import { isInside, joinPath, nameOf, onOneLine } from "../../lib/paths";
import { list, number, t as translate } from "../../text/language.svelte";
import type { TextKey } from "../../text/tables";
import type { Parameters } from "../../text/translate";

export function t(key: TextKey, parameters: Parameters = {}): string {
  const shown = Object.entries(parameters).map(([name, value]) => {
    if (typeof value === "string") return [name, onOneLine(value)];
    return [name, name === "count" ? value : number(value)];
  });
  return translate(key, Object.fromEntries(shown));
}

// A sentence about so many things; none when there are none.
export function ifAny(key: TextKey, count: number, parameters: Parameters = {}): string {
  return count > 0 ? t(key, { count, ...parameters }) : "";
}

// The first three, as examples: "Bills › 2024, Music and Work"
export function examples(paths: readonly string[]): string {
  return list(paths.slice(0, 3).map((path) => path.replaceAll("/", " › ")));
}

// A heading with a line for each of the first eight.
export function bulleted(heading: string, lines: readonly string[]): string {
  const more = ifAny("chatHome.sort.moves.problem.more", lines.length - 8);
  return [heading, ...lines.slice(0, 8).map((line) => `- ${line}`), more].filter(Boolean).join("\n");
}

// "Downloads › Bills", below the first of the roots that holds the folder.
export function breadcrumb(folder: string, ...roots: string[]): string {
  const root = roots.find((root) => root && isInside(folder, root));
  const below = root ? folder.slice(joinPath(root, "").length) : folder;
  const names = below
    .split("/")
    .filter(Boolean)
    .slice(root ? 0 : -3);
  return (names.length > 4 ? ["…", ...names.slice(-4)] : names).join(" › ") || nameOf(folder);
}
