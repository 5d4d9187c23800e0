// What is said about a search and its results.
import type { FileQuery, SmartSearchHit } from "../generated/commands";
import { list, t } from "../text/language.svelte";
import { sayAll } from "../text/say";

// "PDF"; empty for a name without a type.
export function typeBadge(name: string): string {
  const dot = name.lastIndexOf(".");
  return dot < 0 ? "" : [...name.slice(dot + 1)].slice(0, 6).join("").toUpperCase();
}

// Letter case, accents and apostrophes don't count, and "ue" is as good as "ü", as in the core.
const plain = (text: string) =>
  text
    .normalize("NFKD")
    .replace(/[\p{M}'’]/gu, "")
    .toUpperCase()
    .replace(/([AOU])E/g, "$1");

const wordsOf = (text: string): string[] => plain(text).match(/[\p{L}\p{N}]+/gu) ?? [];
const holds = (text: string, words: string[]) =>
  words.length > 0 && words.every((word) => plain(text).includes(word));

export function holdsAllWords(text: string, query: string): boolean {
  return holds(text, wordsOf(query));
}

// The core's reasons, or else where the typed words stand.
export function matchReason(hit: SmartSearchHit, query: string): string {
  const { fileName, filePath, matchReasons, matchReasonPhrases } = hit;
  if (matchReasons.length > 0) return sayAll(matchReasons, matchReasonPhrases).join(" · ");
  if (holdsAllWords(fileName, query)) return t("uiux.search.matchName");
  if (holdsAllWords(filePath, query)) return t("uiux.search.matchPath");
  const long = wordsOf(query).filter((word) => word.length > 3); // "for the" may be missing in a name.
  return t(holds(fileName, long) ? "uiux.search.matchName" : "uiux.search.matchIndex");
}

export interface Insight {
  text: string; // "File type: pdf, docx"
  role: "relaxed" | "filter" | "preference";
}

const kFilters = ["ext", "space", "width", "height", "mediaType"];

// What the model understood beyond the words to look for.
export function insightsOf(query: FileQuery | null, relaxed: string[]): Insight[] {
  const entries = Object.entries(query ?? {}) as [keyof FileQuery, FileQuery[keyof FileQuery]][];
  return entries.flatMap(([field, value]) => {
    if (field === "text" || value == null || (Array.isArray(value) && value.length === 0)) return [];
    const role = relaxed.includes(field) ? "relaxed" : kFilters.includes(field) ? "filter" : "preference";
    return {
      text: t("common.labelled", {
        label: t(`uiux.searchEngine.field.${field}`),
        text: valueText(value),
      }),
      role,
    };
  });
}

function valueText(value: string | number | boolean | string[]): string {
  if (typeof value === "boolean") return t(value ? "uiux.searchEngine.yes" : "uiux.searchEngine.no");
  return Array.isArray(value) ? list(value) : String(value);
}
