// Reads a request by the everyday words of the page's language. Whatever it leaves open is tried in English.
import type { Locale } from "../../text/form/locales";
import type { SortOptions } from "../model/blocks";
import type { FolderHint } from "./folderHint";
import type { ChatIntent, Situation } from "./router";
import { kWordings, type Wording } from "./wordings";

type Patterns = Record<keyof Wording, RegExp>;

const kCompiled = new Map<Locale, Patterns>();
const kStandard = { desktop: "Desktop", documents: "Documents", downloads: "Downloads" } as const;
const kLongestStop = 120; // Characters.
const kLongestFind = 300;
const kClause = /[.,;:!?，。；：！？、]|\s(?:und|aber|y|pero|et|mais)\s|(?<=말고|않고)\s/;

export function patternsOf(language: Locale): Patterns | undefined {
  const wording = kWordings[language];
  if (!wording) return undefined;
  let patterns = kCompiled.get(language);
  if (!patterns) {
    // "Can you …?" stands around a name, too. In Chinese a name may begin so: 请假条
    const filler = language.startsWith("zh") ? wording.filler : `${wording.filler}, ${wording.request}`;
    const compiled = Object.entries({ ...wording, filler }).map(([name, words]) => [
      name,
      compile(words, language),
    ]);
    kCompiled.set(language, (patterns = Object.fromEntries(compiled) as Patterns));
  }
  return patterns;
}

// `text` is normalised. A question mark alone decides nothing, because the text may be English.
export function readEveryday(text: string, situation: Situation, words: Patterns): ChatIntent | undefined {
  const has = (name: keyof Wording) => words[name].test(text);
  const isNothingBut = (name: "stop" | "cancel") =>
    text.length <= kLongestStop && has(name) && !withoutWords(text, words, name);
  const isUndo = has("undo");
  // In French one word cancels a plan, and undoes what was done.
  if (isNothingBut("cancel") && (situation.afterPlan || !isUndo))
    return { intent: "help", stop: true, cancelPlan: true };
  if (isNothingBut("stop")) return { intent: "help", stop: true, cancelPlan: false };

  const isQuestion = has("question") || (isAsked(text) && !has("request"));
  const isAboutApp = isQuestion && has("app");
  const hint = folderIn(text, situation, words);
  if (isUndo && !isQuestion) {
    const stopFirst = words.stop.exec(text)?.index === 0;
    return { intent: "undo", complaint: false, ...(stopFirst && { stopFirst }), ...hint };
  }
  if (has("rule") && !has("question")) return { intent: "rule" };
  const options = readOptions(text, words);
  if (has("find") && !has("duplicates") && !has("question") && !isAboutApp)
    return { intent: "find", term: withoutWords(text, words, "find") };
  if (has("question")) return { intent: "help" };
  if (isQuestion) return undefined;

  const intoFolders = movesFiles(options.rename ? withoutRefused(text, words) : text, words);
  if (options.duplicates) return { intent: "sort", options, onlyCopies: !intoFolders, intoFolders, ...hint };
  if (options.rename && !intoFolders) return { intent: "rename", options, intoFolders, ...hint };
  return intoFolders || options.rename ? { intent: "sort", options, intoFolders, ...hint } : undefined;
}

const kMoving = ["sort", "put", "into"] as const;
const movesFiles = (text: string, words: Patterns) => kMoving.some((name) => words[name].test(text));

// "Only rename them" is left of "Don't move anything, only rename them".
function withoutRefused(text: string, words: Patterns): string {
  const moving = kMoving.map((name) => words[name].source).join("|");
  const no = words.no.source;
  return text.replace(
    new RegExp(String.raw`${no}[\s\p{L}]{0,12}?(?:${moving})|(?:${moving})\s*${no}`, "giu"),
    " ",
  );
}

// "Thank you", or "Yes, do that". It wishes for no other plan.
export function isOnlyPolite(text: string, words: Patterns): boolean {
  return !withoutWords(text, words, "agree");
}

export function isAsked(text: string): boolean {
  return /[?？]$|(?:나요|가요|니까|[吗嗎])[.。]?$/.test(text);
}

function readOptions(text: string, words: Patterns): Partial<SortOptions> {
  const clauses = text.split(kClause);
  const said = (["rename", "duplicates"] as const).flatMap((name) => {
    const clause = clauses.find((clause) => words[name].test(clause));
    return clause === undefined ? [] : [[name, !words.no.test(clause)]];
  });
  return Object.fromEntries(said);
}

// Those that stand in the text, also without blanks around them: 整理下载文件夹
export function namedIn(text: string, names: readonly string[]): string[] {
  const lower = text.toLowerCase();
  return names.filter((name) => {
    const place = lower.indexOf(name.toLowerCase());
    const around = [text[place - 1], text[place + name.length]];
    return place >= 0 && name.length > 1 && !around.some((sign = "") => /[\p{Script=Latin}\d]/u.test(sign));
  });
}

function folderIn(text: string, { folderNames = [] }: Situation, words: Patterns): FolderHint | undefined {
  const [known] = namedIn(text, folderNames).sort((a, b) => b.length - a.length);
  const standard = (["desktop", "documents", "downloads"] as const).find((name) => words[name].test(text));
  const folderHint = known ?? (standard && kStandard[standard]);
  if (!folderHint) return undefined;
  return {
    folderHint,
    folderPlace: words.put.test(text) && !words.into.test(text) && !words.sort.test(text),
  };
}

// What is left when the words, and all that only stands around a name, are gone.
function withoutWords(text: string, words: Patterns, name: "stop" | "cancel" | "find" | "agree"): string {
  const quoted = /["«„「『《]\s*([^"»“」』》]{2,160}?)\s*["»“」』》]/.exec(text);
  if (quoted) return quoted[1]!;
  let rest = text.slice(0, kLongestFind).replace(new RegExp(words[name], "giu"), " ");
  // One after the other: a pattern for all of them would try every way to split a long text.
  const edge = String.raw`(?:[\s\p{P}]+|${words.filler.source})`;
  const ends = new RegExp(`^${edge}|${edge}$`, "giu");
  for (let before = ""; before !== rest;) [before, rest] = [rest, rest.replace(ends, "")];
  return rest.replace(/(?<=\p{Script=Hangul}{2})[을를은는이가]$/u, "").replace(/\s+/g, " ");
}

function compile(list: string, language: Locale): RegExp {
  const words = list
    .split(", ")
    .map((word) => word.replaceAll("~", String.raw`\p{L}*`).replaceAll("…", "[^.,;!?，。；！？、]{0,40}?"));
  const any = `(?:${words.join("|")})`;
  if (language.startsWith("zh")) return new RegExp(any, "iu"); // No blanks stand between words.
  return new RegExp(String.raw`(?<![\p{L}\p{N}])${any}(?:(?<=')|(?![\p{L}\p{N}]))`, "iu");
}
