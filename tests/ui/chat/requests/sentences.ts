// Puts sentences together by chance, with what they mean. Some follow each other in one chat.
import { readFileSync } from "node:fs";
import type { ChatIntent } from "../../../../ui/chat/requests/reader";
import type { Situation } from "../../../../ui/chat/requests/sentence";
import { plainName } from "../../../../ui/chat/model/folders";
import type { Locale } from "../../../../ui/text/form/locales";
import { isEastern } from "../../../../ui/chat/requests/words";
import type { Dice } from "../../../program/walk/dice";
import { seeds } from "./seeds";

export type Criterion = "type" | "year" | "month" | "topic";

export interface Said {
  text: string;
  situation: Situation;
  meaning: Partial<ChatIntent>;
  isElsewhere?: boolean; // In a folder that Quorva hasn't met.
  media?: "photo" | "video"; // Of new names.
  renames?: boolean; // Files get new names.
  by?: Criterion | undefined; // Of a sort. Without one it asks for nothing in particular.
  isForPages?: boolean; // It is about finding the folder, which the core is told.
}

const kKnownFolder = "Tax Papers";
const kStandard = ["Downloads", "Desktop", "Documents"];

// Those of the language's table that are plain words.
function wordsOf(language: Locale, parts?: string[]): string[] {
  const table: Record<string, string> = JSON.parse(readFileSync(`ui/text/wishes/${language}.json`, "utf8"));
  return (parts?.map((part) => table[part]!) ?? Object.values(table))
    .flatMap((entries) => entries.split(", "))
    .filter((entry) => /^\p{L}[\p{L} ]*[~?]?$/u.test(entry))
    .flatMap((entry) =>
      entry.endsWith("?") ? [entry.slice(0, -1), entry.slice(0, -2)] : entry.replace("~", ""),
    );
}

// Folders may be called like any word of the tables, or like a way of sorting: "Sort", "Documento", "By year".
const kOddNames = new Map<Locale, readonly string[]>();
function oddNames(language: Locale): readonly string[] {
  const known = kOddNames.get(language);
  if (known) return known;
  const { by, tell, folders } = seeds[language];
  const ways = [...Object.values(by).flat(), ...tell.map((frame) => frame.replace(/\{\}|[,，]/g, "").trim())];
  // Those that the sentences name are meant by their words.
  const said = folders
    .map(([what]) => what.split(/[^\p{L}]+/u).map(plainName))
    .flat()
    .filter(Boolean);
  const isSaid = (name: string) =>
    said.some((word) => (isEastern(name) ? word.includes(name) || name.includes(word) : word === name));
  const names = [...wordsOf(language), ...ways]
    .filter((name) => name.length > 1 && !isSaid(plainName(name)))
    .map((name) => name.charAt(0).toUpperCase() + name.slice(1));
  kOddNames.set(language, [...new Set(names)]);
  return kOddNames.get(language)!;
}
const kWishes = [
  "sort",
  "bare",
  "inside",
  "how",
  "these",
  "copies",
  "naming",
  "byNames",
  "sortAndName",
  "find",
  "undo",
  "rule",
  "stop",
  "cancel",
  "thanks",
  "questions",
  "talk",
  "moves",
  "renames",
  "titles",
] as const;
const kLater = [
  ...kWishes,
  "unknown",
  "unknown",
  "changes",
  "changes",
  "changes",
  "changes",
  "agree",
  "agree",
  "too",
  "next",
] as const;

export function* chat(dice: Dice, language: Locale): Generator<Said> {
  const named = seeds[language].folders.map(([, , hint]) => hint).filter((hint) => !/^~/.test(hint));
  const known = named.filter(
    (hint) => !kStandard.includes(hint) && (hint === kKnownFolder || dice.roll() < 0.5),
  );
  const odd = oddNames(language);
  const some = dice.pick([[], odd, Array.from({ length: 12 }, () => dice.pick(odd))]);
  const situation: Situation = { language, folderNames: [...known, ...some] };
  for (let count = dice.pick([1, 1, 2, 4]); count > 0; --count) {
    const said = sentence(dice, language, { ...situation });
    yield said;
    if (said.meaning.stop) situation.planWaits = false;
    if (said.meaning.intent === "sort") Object.assign(situation, { planWaits: true, isInFolder: true });
  }
}

// Files, or a folder, go into a folder inside the open one, which is called like a kind of files.
export function goal(dice: Dice, language: Locale): Said {
  const words = seeds[language];
  const kinds = wordsOf(language, ["documents", "pictures", "photos", "videos", "music"]);
  const word = dice.pick(kinds);
  const isFolder = dice.roll() < 0.5;
  const others = [...words.unknown, ...kinds.filter((kind) => kind !== word)];
  const kind = dice.pick(isFolder ? others : kinds);
  const name = word.charAt(0).toUpperCase() + word.slice(1);
  const text = said(dice, words, dice.pick(words.goals), { kind, name }, styleOf(dice));
  const namesInside = isFolder ? [name, kind] : [name];
  const situation = { language, isInFolder: true, namesInside, folderNames: ["Work", ...namesInside] };
  return { text, situation, meaning: { intent: "sort", folderHint: name, folderPlace: true } };
}

function sentence(dice: Dice, language: Locale, situation: Situation): Said {
  const words = seeds[language];
  let style = styleOf(dice);
  const wish = dice.pick(situation.planWaits ? kLater : kWishes);
  if (wish === "sort" || wish === "copies" || wish === "naming") {
    const odd =
      situation.folderNames!.length > 10 && dice.roll() < 0.3 ? dice.pick(oddNames(language)) : undefined;
    if (odd) {
      style = (text) => text;
      situation.folderNames = [...situation.folderNames!, odd];
    }
    const [what, where, hint] = odd
      ? ([...words.named.map((frame) => frame.replace("{odd}", odd)), odd] as [string, string, string])
      : dice.pick(words.folders);
    const criterion =
      wish === "sort" ? dice.pick(["type", "year", "month", "topic", undefined] as const) : undefined;
    const [files, media] = dice.pick(words.files);
    const isAsked = dice.roll() < 0.4;
    const wished = dice.pick(words[wish])[isAsked ? 1 : 0];
    const parts = { folder: what, in: where, by: criterion ? dice.pick(words.by[criterion]) : "", files };
    const text = said(
      dice,
      words,
      dice.pick(isAsked ? words.ask : words.tell).replace("{}", wished),
      parts,
      style,
    );
    if (wish === "naming")
      return { text, situation, media, renames: true, meaning: { intent: "rename", isPlain: true } };
    const isFixed = [...kStandard, ...situation.folderNames!].includes(hint) || hint.startsWith("~");
    const folderHint = isFixed ? hint : style(hint);
    const meaning = {
      intent: "sort",
      isPlain: true,
      folderHint,
      folderPlace: false,
      onlyCopies: wish === "copies",
    } as const;
    return { text, situation, meaning, renames: false, by: criterion };
  }
  if (wish === "bare" || wish === "inside") {
    const [outer, inner, inside] = words.inside;
    const [names, bare] = words.bare;
    const name = dice.pick(names);
    const criterion = dice.pick(["type", "year", "month"] as const);
    const parts: Record<string, string> = { name, outer, inner, by: dice.pick(words.by[criterion]) };
    const frame = dice.pick(wish === "bare" ? bare : inside);
    const text = frame.replace(/\{(\w+)\}/g, (_, part: string) => parts[part]!);
    situation.folderNames = [...situation.folderNames!, name, outer, inner];
    const folderHint = wish === "bare" ? name : `${outer}/${inner}`;
    return {
      text,
      situation,
      meaning: { intent: "sort", folderHint, folderPlace: false },
      by: criterion,
      isForPages: true,
    };
  }
  if (wish === "how" || wish === "these") {
    const kind = dice.pick(wordsOf(language, ["documents", "pictures", "photos", "videos", "music"]));
    const text = said(dice, words, dice.pick(words[wish]), { kind }, style);
    situation.isInFolder ||= wish === "these" || dice.roll() < 0.5;
    return { text, situation, meaning: { intent: "sort", folderHint: undefined } };
  }
  if (wish === "byNames" || wish === "sortAndName") {
    const text = said(dice, words, dice.pick(words[wish]), {}, style);
    situation.isInFolder = true;
    return { text, situation, renames: wish === "sortAndName", meaning: { intent: "sort" } };
  }
  if (wish === "unknown") {
    const isAsked = dice.roll() < 0.4;
    const parts = { folder: dice.pick(words.unknown), by: dice.pick(["", ...words.by.year]) };
    const sorts = words.sort.filter(([told]) => told.includes("{folder}"));
    const frame = dice.pick(isAsked ? words.ask : words.tell);
    const text = said(dice, words, frame.replace("{}", dice.pick(sorts)[isAsked ? 1 : 0]), parts, style);
    return { text, situation, meaning: { intent: "sort", isPlain: false }, isElsewhere: true };
  }
  if (wish === "find") {
    const [name, term] = dice.pick(words.names);
    const text = said(dice, words, dice.pick(words.find), { name }, style);
    return { text, situation, meaning: { intent: "find", isPlain: true, term: style(term) } };
  }
  const name = dice.pick([...words.unknown, kKnownFolder, ...kStandard]);
  const text = said(dice, words, dice.pick(words[wish]), { name }, style);
  const changesPlan = wish === "renames" && situation.planWaits;
  const meaning = changesPlan ? kMeanings.next : kMeanings[wish];
  const by = wish === "moves" ? "topic" : undefined; // Only a model knows which files are meant.
  return { text, situation, meaning, by, isElsewhere: wish === "next" };
}

const kMeanings = {
  undo: { intent: "undo", isPlain: true },
  rule: { intent: "rule" },
  stop: { stop: true, cancelPlan: false },
  cancel: { stop: true, cancelPlan: true },
  agree: { intent: "help", agrees: true },
  thanks: { intent: "help" },
  questions: { intent: "help" },
  talk: { intent: "help" },
  changes: { intent: "sort", onlyCopies: false },
  too: { intent: "sort", folderHint: "Documents" },
  next: { intent: "sort" },
  moves: { intent: "sort", folderHint: "Downloads", folderPlace: false },
  renames: { intent: "help" },
  titles: { intent: "rename", folderHint: undefined },
} as const;

const kPath = /scan\.pdf|~[^\s?!，。？]*?(?=$|[\s?!，。？]|를|에|里|裡|按|依)/;

// Some words in English, no signs, other letters: all but a path may be typed in any way.
function said(
  dice: Dice,
  words: (typeof seeds)[Locale],
  frame: string,
  parts: Record<string, string>,
  style: (text: string) => string,
): string {
  let text = frame.replace(/\{(\w+)\}/g, (_, name: string) => parts[name]!).replace(/ {2,}/g, " ");
  for (const [own, english] of Object.entries(words.english))
    if (dice.roll() < 0.1)
      text = text.replace(new RegExp(`(?<!\\p{L})${own}(?!\\p{Script=Latin})`, "u"), english);
  if (dice.roll() < 0.1) text = `${text}. ${dice.pick(words.thanks)}`;
  const path = kPath.exec(text)?.[0] ?? "";
  const hasSigns = dice.roll() < 0.7;
  const [before = "", after] = path ? text.split(path) : [text];
  const typed = [before, after].map((text = "") =>
    style(hasSigns ? text : text.replace(/[.,?!¿¡，。？！]/g, " ")),
  );
  const whole = typed.join(path).trim();
  return dice.roll() < 0.5 ? whole : whole.charAt(0).toUpperCase() + whole.slice(1);
}

function styleOf(dice: Dice): (text: string) => string {
  const plain = (text: string) => text;
  const withoutAccents = (text: string) =>
    text.replace(/[ß-ÿœ]/g, (letter) =>
      letter === "ß" ? "ss" : letter === "œ" ? "oe" : letter.normalize("NFD")[0]!,
    );
  return dice.pick([
    plain,
    plain,
    plain,
    withoutAccents,
    (text) => text.toLowerCase(),
    (text) => text.toUpperCase(),
  ]);
}
