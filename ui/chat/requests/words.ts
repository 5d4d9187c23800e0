// Splits what somebody says into names and known words. The words stand in ui/text/wishes, one table for each language;
// the core reads them, too. A table lists the parts of a sentence. Its entries are regular expressions with one sign
// more: "sortier~" has any ending. Accents and apostrophes may be left out.
import { slipIn } from "../../lib/slips";
import type { Locale } from "../../text/form/locales";
import type english from "../../text/wishes/en.json";
import type { NamePlace } from "./names";

export type Part = keyof typeof english;
export type Table = ReadonlyMap<Part, RegExp>;

export interface Token {
  text: string;
  at: number; // Its place in the message.
  parts: ReadonlySet<Part>; // None: no table knows it.
  sign?: boolean; // Punctuation: a clause ends here.
  name?: "path" | "file" | "quoted" | "folder";
  folder?: string | undefined; // One that exists, as it is called on the disk.
  isSure?: boolean; // It stands beside "folder".
}

const kFiles = import.meta.glob<typeof english>("../../text/wishes/*.json", { import: "default" });
const kTables = new Map<Locale, Table>();
const kSpelled = new Map<Locale, readonly string[]>(); // The longer words of each table; some go on: "dokument~".
const kFirst = new Map<Locale, readonly string[]>(); // Shorter ones, with which a wish begins: "sort", "where".

// A window reads its own language, and English.
export async function loadWords(language: Locale): Promise<void> {
  const load = async (language: Locale) => {
    const words = await kFiles[`../../text/wishes/${language}.json`]!();
    const parts = Object.entries(words) as [Part, string][];
    kTables.set(language, new Map(parts.map(([part, entries]) => [part, compile(entries)])));
    const spelled = (entries: string, words: RegExp) => (entries.match(words) ?? []).flatMap(formsOf);
    const long = parts.flatMap(([, entries]) => spelled(entries, kLongWords));
    kSpelled.set(language, [...new Set(long)]);
    kFirst.set(language, spelled(`${words.sort}, ${words.find}, ${words.lost}`, kShortWords));
  };
  await Promise.all([language, "en" as const].filter((language) => !kTables.has(language)).map(load));
}

export const knownLanguages = (): Locale[] => [...kTables.keys()];

export function wordsOf(language: Locale): Table {
  return kTables.get(language) ?? new Map();
}

// "documents?" may lack its last letter; "duplicat(?:e|es)" goes on.
const formsOf = (word: string) =>
  word.endsWith("?") ? [word.slice(0, -1), word.slice(0, -2)] : [word.replace(/[([]$/, "~")];

const kLongestMended = 300; // Characters. Each word takes milliseconds, and a pasted page must not freeze the window.

const kLongWords = /(?<![\\\p{L}])(?:\p{L}{6,}|\p{Script=Hangul}{3,})[~?([]?/gu;
const kShortWords = /(?<![\\\p{L}])\p{Script=Latin}{4,5}(?!\p{L})[~?([]?/gu;

// "Put my downlods in seperate folders"
export function withoutSlips(text: string, language: Locale): string {
  if (text.length > kLongestMended) return text;
  const languages = [language, "en"] as const;
  const tables = languages.map(wordsOf);
  const isKnown = (word: string) => knownAt(word, 0, tables).length === word.length;
  const mended = (word: string, at: number) => {
    const isLong = word.length > 5 || isHangul(word);
    if (!isLong && /\p{L}/u.test(text.slice(0, at))) return word;
    const typed = withoutAccents(word.toLowerCase());
    const spelled = languages.flatMap((language) => (isLong ? kSpelled : kFirst).get(language) ?? []);
    // Some are known only in a phrase.
    if (
      isKnown(typed.normalize()) ||
      spelled.some((entry) => withoutAccents(entry.replace("~", "")) === typed)
    )
      return word;
    const meant = spelled.flatMap((entry) => {
      const stem = entry.replace("~", "");
      const plain = withoutAccents(stem);
      const ends = stem === entry ? [typed.length] : [0, -1, 1].map((more) => plain.length + more);
      return ends.flatMap((end) => {
        const slip = slipIn(typed.slice(0, end), plain, isLong ? undefined : 4);
        const word = (stem + typed.slice(end)).normalize();
        const doubts = [!isKnown(word), slip === "wrong", stem !== entry];
        const isMeant = slip && (isLong || slip === "missing" || slip === "swapped");
        return isMeant ? [{ word, doubt: Number(doubts.map(Number).join("")) }] : [];
      });
    });
    return meant.sort((a, b) => a.doubt - b.doubt)[0]?.word ?? word;
  };
  return text.replace(/(?<![^\s(¿¡])(?:\p{L}{4,20}|\p{Script=Hangul}{3})(?![^\s.,;:!?)])/gu, mended);
}

// Korean letters stand apart.
const withoutAccents = (text: string) => text.normalize("NFD").replace(/\p{M}/gu, "");

const kOptional = /\(\?<?[=!][^()]*\)|\(\?:[^()]*\)\?|[^)]\?(?!:)/gu;

// The entry that matches more at least is tried first. One that ends in a Latin letter or a digit is a whole word.
function compile(entries: string): RegExp {
  const least = (entry: string) => entry.replace(kOptional, "").length;
  const words = entries.split(", ").sort((a, b) => least(b) - least(a) || b.length - a.length);
  const any = words
    .join("|")
    .replaceAll("~", String.raw`\p{L}*`)
    .replaceAll("'", "'?")
    .replace(/[ß-ÿœ]/g, withoutAccent);
  return new RegExp(String.raw`(?:${any})(?:(?<![\p{Script=Latin}\d])|(?![\p{Script=Latin}\d]))`, "iuy");
}

function withoutAccent(letter: string): string {
  const typed = { ß: "ss", œ: "oe", ä: "ae?", ö: "oe?", ü: "ue?" }[letter] ?? letter.normalize("NFD")[0];
  return `(?:${letter}|${typed})`;
}

const kSign = /(?<!(?:^|\s)(?:dra?|st|nr|mrs?|prof|sra?)(?=\. ))[\n.,;:!?()¿¡。，、；：！？…–—]/iy; // But not in "Dr. Miller"
const kQuoted =
  /"([^"]{1,160})"|“([^”]{1,160})”|„([^“”]{1,160})[“”]|«([^»]{1,160})»|「([^」]{1,160})」|『([^』]{1,160})』|《([^》]{1,160})》|'([^']{2,160})'(?![\p{L}\d])/uy;
const kPath =
  /(?<![\p{Script=Latin}\d])(?:(?<!\p{L})~(?=$|[\s?!,;:.)，。])|~(?=\/)|\/(?=[^\s/"'?!,;()]))[^\s"'?!,;()，。；！？、”“„»「」]*/uy;
const kInside = /\/(?=[\p{L}\d])[^\s/"'?!,;()，。；！？、”“„»「」]+/uy; // "Pictures/Rome"
const kFileName = /[\p{L}\d_-]+\.(?=\w*[a-z])\w{2,5}(?![\p{Script=Latin}\d])/iuy;
const kLatin = /(?:[^\P{L}\p{Script=Hangul}\p{Script=Han}]|[\p{M}\p{N}_])+(?:['&+_][\p{Script=Latin}\d]+)*/uy;
const kHangul = /\p{Script=Hangul}+/uy;
const kLetter = /\p{L}/uy;
const kLongestEnding = 40; // Characters. What is longer is no ending, and not worth the search.
const kAfterPath: readonly Part[] = [
  "in",
  "from",
  "into",
  "folder",
  "by",
  "sort",
  "put",
  "rename",
  "small",
  "polite",
];

export const kStandardFolders = ["desktop", "downloads", "documents", "pictures", "videos", "music"] as const;

export const isHangul = (text = "") => /\p{Script=Hangul}/u.test(text);
export const isEastern = (text = "") => /[\p{Script=Hangul}\p{Script=Han}]/u.test(text);
export const isUnknown = ({ parts, sign, name }: Token) => !parts.size && !sign && !name;

// Names come first, whole: no word in them decides anything. Unknown words that follow each other are one token.
export function tokensOf(
  text: string,
  tables: readonly Table[],
  folders: readonly NamePlace[] = [],
): Token[] {
  const tokens: Token[] = [];
  const add = (at: number, end: number, more: Partial<Token> = {}) => {
    const last = tokens.at(-1);
    const token = { parts: new Set<Part>(), ...more, at, text: text.slice(at, end) };
    if (last && isUnknown(last) && isUnknown(token)) last.text = text.slice(last.at, end);
    else tokens.push(token);
    return end;
  };
  const chinese = chineseWords(text);
  for (let at = 0; at < text.length;) {
    const lengthOf = (pattern: RegExp) => match(pattern, text, at)?.[0].length ?? 0;
    const quoted = match(kQuoted, text, at);
    const next = folders.find((place) => place.at > at)?.at ?? text.length;
    const whole = knownAt(text, at, tables);
    const found = at + whole.length > next ? knownAt(text.slice(0, next), at, tables) : whole;
    const known = isParticleFirst(found, at) ? kNothing : found;
    const word = chinese.get(at);
    const folder = folders.find((place) => place.at === at);
    const isFolder = folder || kStandardFolders.some((part) => known.parts.has(part));
    const inside = isFolder && match(kInside, text, folder?.end ?? at + known.length);
    if (quoted) {
      tokens.push(
        nameIn(
          quoted.slice(1).find((inner) => inner !== undefined)!,
          at,
        ),
      );
      at += quoted[0].length;
    } else if (lengthOf(kPath)) at = add(at, endOfPath(at + lengthOf(kPath)), { name: "path" });
    else if (inside) at = add(at, endOfPath(kInside.lastIndex), { name: "path" });
    else if (lengthOf(kFileName) && !isVerbBefore(known, at))
      at = add(at, at + lengthOf(kFileName), { name: "file" });
    else if (folder) {
      // "Invoices" may also mean the files.
      const parts = folder.isNoun && known.length === folder.end - at ? known.parts : new Set<Part>();
      at = add(at, folder.end, { parts, name: "folder", folder: folder.name });
    }
    // "成绩" doesn't begin with 成.
    else if (isChinese(word) && word.length > known.length && !isKnown(word, tables) && !isCut(at, word))
      at = add(at, at + word.length);
    else if (known.length) at = add(at, at + known.length, { parts: known.parts });
    else if (lengthOf(kSign)) at = add(at, at + 1, { sign: true });
    else if (lengthOf(kHangul)) at = addHangul(at);
    else if (lengthOf(kLatin) || lengthOf(kLetter))
      at = add(at, at + (lengthOf(kLatin) || lengthOf(kLetter)));
    else ++at;
  }
  return tokens;

  // 照在 isn't one word in 证件照在哪儿.
  function isCut(at: number, word: string): boolean {
    const places = Array.from(word, (_, place) => place).slice(1);
    return places.some((place) => knownAt(text, at + place, tables).length > word.length - place);
  }

  // 로마 doesn't begin with 로.
  function isParticleFirst({ length }: Known, at: number): boolean {
    return (
      length === 1 &&
      /[과와은는을를에로]/.test(text[at]!) &&
      !isHangul(text[at - 1]) &&
      isHangul(text[at + 1])
    );
  }

  // 找budget.xlsx
  function isVerbBefore({ length, parts }: Known, at: number): boolean {
    return (
      chinese.has(at) &&
      chinese.has(at + length) &&
      ([...kAfterPath, "find", "lost", "ask"] as const).some((part) => parts.has(part))
    );
  }

  function nameIn(quoted: string, at: number): Token {
    const text = quoted.trim();
    const known = knownAt(text, 0, tables);
    const standard = kStandardFolders.filter((part) => known.length === text.length && known.parts.has(part));
    const folder = folders.find((place) => at < place.at && place.at <= at + 2)?.name;
    const name = folder || standard.length > 0 ? "folder" : /^[~/]/.test(text) ? "path" : "quoted";
    return { text, at, parts: new Set(standard), name, folder };
  }

  // What only begins like a known word is none. Behind a name stand known ones: 계약서를
  function addHangul(at: number): number {
    let start = at;
    while (start > 0 && isHangul(text[start - 1])) --start;
    while (tokens.length && tokens.at(-1)!.at >= start) tokens.pop();
    const end = start + match(kHangul, text, start)![0].length;
    if (/^[이가나로] ?폴더/.test(text.slice(end - 1))) return add(start, end); // No particle of this kind stands there.
    let known = Math.min(start + 2, end);
    while (known < end && !isEnding(text.slice(known, end), tables)) ++known;
    return add(start, known);
  }

  // "~/项目里" and "~/프로젝트를" end in words that say where.
  function endOfPath(end: number): number {
    while (/[.:]/.test(text[end - 1]!)) --end;
    if (!isEastern(text[end - 1])) return end;
    for (let known = text.lastIndexOf("/", end - 1) + 3; known < end; ++known) {
      const { parts } = knownAt(text, known, tables);
      if (kAfterPath.some((part) => parts.has(part)) && isKnown(text.slice(known, end), tables)) return known;
    }
    return end;
  }
}

// Whether it may stand behind a name, without a blank: 를, 어딨어. But 로두 is none: no verb has one syllable.
export function isEnding(text: string, tables: readonly Table[]): boolean {
  return isKnown(text, tables, ({ length, parts }) => length > 1 || !parts.has("put"));
}

// Whether it is nothing but known words.
function isKnown(text: string, tables: readonly Table[], isMeant = (_: Known) => true): boolean {
  if (text.length > kLongestEnding) return false;
  for (let at = 0; at < text.length;) {
    const known = knownAt(text, at, tables);
    const { length } = known;
    if (!length || !isMeant(known)) return false;
    at += length;
  }
  return true;
}

const isChinese = (word = ""): word is string => /^\p{Script=Han}+$/u.test(word);

// By a dictionary, with their places.
function chineseWords(text: string): ReadonlyMap<number, string> {
  if (!/\p{Script=Han}/u.test(text)) return new Map();
  const words = [...new Intl.Segmenter("zh", { granularity: "word" }).segment(text)];
  return new Map(words.map(({ index, segment }) => [index, segment]));
}

function match(pattern: RegExp, text: string, at: number): RegExpExecArray | null {
  pattern.lastIndex = at;
  return pattern.exec(text);
}

interface Known {
  length: number;
  parts: ReadonlySet<Part>;
}

const kNothing: Known = { length: 0, parts: new Set() };

// Of all that begins here the longest counts, with every part that lists it.
function knownAt(text: string, at: number, tables: readonly Table[]): Known {
  let longest = kNothing;
  for (const table of tables) {
    const found = [...table].map(
      ([part, pattern]) => [part, match(pattern, text, at)?.[0].length ?? 0] as const,
    );
    const length = Math.max(...found.map(([, length]) => length));
    const parts = found.filter(([, other]) => other === length).map(([part]) => part);
    if (length > longest.length) longest = { length, parts: new Set(parts) };
  }
  return longest;
}
