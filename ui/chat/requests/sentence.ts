// What somebody says, in its parts: which of them are wanted and which refused, and the folders that it names.
import type { Locale } from "../../text/form/locales";
import { locale } from "../../text/language.svelte";
import {
  isEastern,
  isHangul,
  isUnknown,
  kStandardFolders,
  tokensOf,
  wordsOf,
  type Part,
  type Token,
} from "./words";
import { foldersIn, kEach } from "./names";
import {
  isAny,
  kActions,
  kAround,
  kCriteria,
  kKinds,
  kLooking,
  kMeant,
  kNaming,
  kNouns,
  kOnlyFolder,
  type Parts,
} from "./parts";

export interface NamedFolder {
  folderHint: string; // A path, or a name, which need not be known.
  folderSaid?: string | undefined; // Where the disk has it a little otherwise: "tax papers".
  folderPlace: boolean; // It is where files shall go: "move them into Documents".
  moreFolders?: string[]; // The others that it is about. Each may have its own wish.
}

export interface Situation {
  planWaits?: boolean;
  isPlanned?: (folderHint: string) => boolean; // Whether that plan is for this folder.
  isStopped?: boolean; // The last answer was a safety stop, or its alternatives are open.
  afterFind?: boolean; // It showed found files.
  afterUndoList?: boolean; // It showed changes that can be undone.
  afterNameQuestion?: boolean; // It asked for the name of a lost file.
  isInFolder?: boolean; // The conversation has one.
  folderName?: string | undefined; // Its name asks for nothing, even if it is called "Pictures".
  folderNames?: readonly string[];
  namesInside?: readonly string[]; // Those of them that lie in the conversation's folder.
  language?: Locale | undefined; // That of the page, when nothing is said.
}

const kInstead: Parts = ["stop", "cancel", "not", "sort", "only"];
const kBesideName: Parts = ["sort", "and", "polite", "my", "agree", "only"];

// One name, in several words.
function joined(text: string, first: Token, last: Token): Token {
  const said = text.slice(first.at, last.at + last.text.length);
  return { ...first, text: said, parts: new Set(), name: first.name ?? "folder", folder: undefined };
}

// What stands beside "folder" is one's name, whole: "the Bills folder", "the folder called Bills", 账单文件夹
function withFolders(text: string, tokens: readonly Token[]): Token[] {
  const names = tokens.flatMap(({ parts }, place) =>
    parts.has("folder") ? [nameBeside(tokens, place)] : [],
  );
  return tokens.flatMap((token, place) => {
    const [begin = 0, end = 0] = names.find(([begin, end]) => begin <= place && place < end) ?? [];
    if (end === 0) return [token];
    if (place > begin) return [];
    const last = tokens[end - 1]!;
    return [{ ...(token === last ? token : joined(text, token, last)), name: "folder", isSure: true }];
  });
}

function nameBeside(tokens: readonly Token[], folder: number): [begin: number, end: number] {
  const isNoun = (token?: Token) => token && (isUnknown(token) || token.name || isAny(token, kNouns));
  // "the folder Undo"
  const isName = (token?: Token) =>
    isNoun(token) ||
    (token && /^\p{Lu}\p{Ll}/u.test(token.text) && !isAny(token, [...kAround, "by", "not", "only"]));
  let begin = folder;
  const isWhole = (token?: Token) => token !== undefined && (token.name || isAny(token, kStandardFolders));
  while (isNoun(tokens[begin - 1]) && !isWhole(tokens[begin])) --begin;
  if (begin === folder && folder > 1 && isName(tokens[folder - 1])) --begin;
  if (begin < folder || isEastern(tokens[folder]!.text)) return [begin, folder];
  do ++begin;
  while (tokens[begin]?.parts.has("small"));
  let end = isName(tokens[begin]) ? begin + 1 : begin;
  // "La carpeta Trabajo de Juan", but not "la carpeta Trabajo de Documentos"
  const isOwner = (token?: Token) => token && isUnknown(token) && /^\p{Lu}/u.test(token.text);
  while (!isQuoted(tokens[end - 1]))
    if (isNoun(tokens[end])) ++end;
    else if (kOf.test(tokens[end]?.text ?? "") && isOwner(tokens[end + 1])) end += 2;
    else break;
  return [begin, end];
}

// "The folder Bills that is inside Work", 工作里的账单文件夹: that one, and no other of its name.
function withOuter(text: string, tokens: readonly Token[], namesInside?: readonly string[]): Token[] {
  const says = (part: Part) => tokens.some((token) => token.parts.has(part));
  const whole = [...tokens];
  if (says("put") && !says("sort")) return whole; // "Put the folder Bills in Documents"
  const isLink = (token: Token) => token.text === "," || isAny(token, ["small", "folder", "in", "from"]);
  const isBare = tokens.every((token) => token.sign || token.name || isAny(token, kAround));
  for (let place = whole.length - 1; place > 0; --place) {
    const begin = whole.slice(0, place).findLastIndex((token) => !isLink(token));
    const [first, last] = [whole[begin], whole[place]!];
    const between = whole.slice(begin + 1, place);
    const isIn = between.some((token) => isAny(token, ["in", "from"]) || kOf.test(token.text));
    if (!first || !isIn) continue;
    const [inner, outer] = isEastern(between.map(({ text }) => text).join(""))
      ? [last, first]
      : [first, last];
    const standard = kStandardFolders.find((part) => outer.parts.has(part));
    const isFolder = standard ?? outer.name ?? (isUnknown(outer) && /^\p{Lu}/u.test(outer.text));
    if (!inner.isSure || inner.name === "path" || !isFolder) continue;
    // "Den Ordner Anna in Kinder": it goes there, if both lie in the open one.
    const isOwned = between.some((token) => token.parts.has("from") || kOf.test(token.text));
    if (isBare && !isOwned && [inner, outer].every((token) => isAmong(token, namesInside))) continue;
    const path = `${outer.folder ?? (standard ? asNamed(standard) : outer.text)}/${inner.folder ?? inner.text}`;
    const name = { ...joined(text, first, last), name: "folder", folder: path, isSure: true } as const;
    whole.splice(begin, place - begin + 1, name);
    place = begin + 1;
  }
  return whole;
}

function upTo(tokens: readonly Token[], isEnd: (token: Token, place: number) => boolean): readonly Token[] {
  const end = tokens.findIndex(isEnd);
  return end < 0 ? tokens : tokens.slice(0, end);
}

const isAmong = ({ folder }: Token, names: readonly string[] = []) =>
  folder !== undefined && names.includes(folder);

const kOf = /^(?:of|del?|du|des)$/i;
const isQuoted = (token?: Token) => token?.name === "quoted" || token?.name === "path";

const kArrow = /[-=]>|[→⇒➔➜➡⟶]/;

// "Bilder Urlaub", "Documents old", "~/Pictures/Holiday Rome": a name goes on over blanks. Behind "my" only a capital
// letter tells that it does: "sort my pictures thoroughly".
function withLongNames(text: string, tokens: readonly Token[]): Token[] {
  const isFolder = (token: Token) =>
    isAny(token, kStandardFolders) || (token.name === "folder" && !token.parts.size);
  const whole: Token[] = [];
  for (const [place, token] of tokens.entries()) {
    const last = whole.at(-1);
    const isBeside =
      last && text.slice(last.at + last.text.length, token.at) === " " && !isEastern(last.text);
    const isSmall = /^\p{Ll}/u.test(last?.text ?? "") || token.parts.has("when");
    const isNamed = /^[\p{Lu}\d]/u.test(token.text) || (isSmall && !tokens[place - 2]?.parts.has("small"));
    const isLonger =
      isBeside &&
      !kArrow.test(token.text) && // "In ~/Work Bert -> Nora"
      (isUnknown(token) || token.parts.has("when")) &&
      (last.name === "path" || (isFolder(last) && isNamed));
    if (isLonger) whole[whole.length - 1] = joined(text, last, token);
    else whole.push(token);
  }
  return whole;
}

// "Rename scan.pdf to Taxes": that is its new name, and no word in it decides anything. In Korean it stands before "to".
function withNewName(tokens: readonly Token[]): readonly Token[] {
  const isFile = ({ name }: Token, place: number) =>
    name === "file" || (name === "quoted" && tokens[place - 1]?.parts.has("files"));
  const file = tokens.findIndex(isFile);
  const to = tokens.findIndex(({ parts }, place) => place > file && parts.has("as"));
  const isNaming = tokens.some((token) => isAny(token, ["rename", "names"]));
  if (file < 0 || to < 0 || !isNaming || tokens.slice(0, to).some(({ parts }) => parts.has("put")))
    return tokens;
  const isVerb = (token: Token) => isAny(token, kActions);
  const said = isHangul(tokens[to]!.text)
    ? tokens.slice(file + 1, to).filter((token) => !isVerb(token))
    : upTo(tokens.slice(to + 1), (token) => token.sign === true || isVerb(token));
  return tokens.map((token) => (said.includes(token) ? { ...token, parts: new Set(), name: "file" } : token));
}

// "Bills -> Notes" says what goes where. No word in such names decides anything, as none does in "Bert -> Nora". But
// "Downloads -> by year" names only one.
function withArrows(text: string, tokens: readonly Token[]): Token[] {
  const whole: Token[] = [];
  for (const token of tokens) {
    const last = whole.at(-1);
    const isBehindArrow = last && kArrow.test(text.slice(last.at + last.text.length, token.at));
    if (isBehindArrow && !last.sign && !token.sign && !token.parts.has("by"))
      whole[whole.length - 1] = {
        at: last.at,
        text: text.slice(last.at, token.at + token.text.length),
        parts: new Set(),
      };
    else whole.push(token);
  }
  return whole;
}

const kWhose = /^(?:of|de[lrs]?|du|d'|ihre[rs]|seine[rs]|의|的)$/i;
const kHaving = /^(?:with|ha(?:ve|s|ving)|contain(?:s|ing)?|mit|con|tengan?|tienen?|avec|qui)(?!\p{L})/iu;

// "By the first letter of their names", "one folder per name": such names tell where files go, and nobody wants others.
function withNamesToSortBy(tokens: readonly Token[]): readonly Token[] {
  const isToSortBy = (place: number) =>
    isBehindBy(tokens, place) || isBeforeBy(tokens, place) || tellsFiles(tokens, place);
  return tokens.map((token, place) =>
    token.parts.has("names") && isToSortBy(place) ? { ...token, parts: new Set(["topic"]) } : token,
  );
}

const isThing = (token: Token) => isUnknown(token) || isAny(token, [...kNouns, ...kCriteria, "files"]);

// But not "by year with clearer names", nor "give each file a name".
function isBehindBy(tokens: readonly Token[], place: number): boolean {
  const isBy = (token: Token, at: number) =>
    token.parts.has("by") && !(kEach.test(token.text) && tokens[at + 1]?.parts.has("files"));
  const by = tokens.slice(0, place).findLastIndex(isBy);
  const between = tokens.slice(by + 1, place);
  if (by < 0 || isHangul(tokens[by]!.text) || between.some((token) => isAny(token, kActions))) return false;
  if (between.at(-1)?.parts.has("and")) return true; // "By type, year and name"
  const thing = between.findIndex(isThing);
  const next = thing < 0 ? undefined : between.slice(thing).find((token) => !isThing(token));
  return !next || kWhose.test(next.text) || isAny(next, ["in", "from"]);
}

// 이름의 첫 글자별로, but not 이름을 날짜별로
function isBeforeBy(tokens: readonly Token[], place: number): boolean {
  const next = tokens.slice(place + 1).find((token) => !isThing(token) && !kWhose.test(token.text));
  return next !== undefined && next.parts.has("by") && isHangul(next.text);
}

// "Everything with Rome in its name", but not "with the date in the names"
function tellsFiles(tokens: readonly Token[], place: number): boolean {
  const inside = tokens.slice(0, place).findLastIndex(({ parts }) => !parts.has("small"));
  const having = tokens.slice(0, inside + 1).findLastIndex(({ text }) => kHaving.test(text));
  const isWish = (token: Token) => token.sign || isAny(token, [...kActions, "and", "date"]);
  return having >= 0 && tokens[inside]!.parts.has("in") && !tokens.slice(having, inside).some(isWish);
}

interface Mention {
  hint: string;
  said: string | undefined;
  isSure: boolean; // Else it may be a kind of files: "pictures".
  isPlace: boolean; // Files shall go there.
  isBare: boolean; // Nothing but files and that place is named.
  isKnown: boolean; // The person has a folder of that name, besides those of the desktop.
}

function clausesOf(tokens: readonly Token[]): Token[][] {
  const clauses: Token[][] = [[]];
  for (const token of tokens) {
    clauses.at(-1)!.push(token);
    // In Korean a verb is refused behind it, and ends what is said.
    const isEnd =
      isHangul(token.text) &&
      ((token.parts.has("not") && token.text !== "안") ||
        /.[줘요]$/.test(token.text) ||
        (isAny(token, kActions) && /고$/.test(token.text)));
    if (token.sign || token.parts.has("and") || isEnd) clauses.push([]);
  }
  return clauses;
}

// A message in its parts. Some name a folder, and some are refused: "rename" in "Sort, but don't rename".
export class Utterance {
  readonly #names = new Set<Token>();
  readonly #refused = new Set<Token>();
  readonly #hasBareGoal: boolean;
  readonly #mentions: readonly Mention[];
  readonly clauses: readonly (readonly Token[])[];

  constructor(
    readonly text: string,
    readonly tokens: readonly Token[],
    readonly situation: Situation,
  ) {
    this.clauses = clausesOf(tokens);
    for (const clause of this.clauses) this.#refuse(clause);
    this.#hasBareGoal = tokens.some((_, place) => this.#isBareGoal(place));
    this.#mentions = tokens.flatMap((token, place) =>
      this.#refused.has(token) ? [] : this.#mentionAt(place),
    );
  }

  // Whether somebody wants one of these.
  has(...parts: Parts): boolean {
    return this.wants(this.tokens, parts);
  }

  wants(tokens: readonly Token[], parts: Parts): boolean {
    return tokens.some(
      (token) => isAny(token, parts) && !this.#refused.has(token) && !this.#names.has(token),
    );
  }

  namesIn(tokens: readonly Token[]): boolean {
    return tokens.some((token) => this.#names.has(token));
  }

  refuses(...parts: Parts): boolean {
    return this.tokens.some((token) => isAny(token, parts) && this.#refused.has(token));
  }

  // Whether one of these stands in it, wanted or not, or a name.
  speaksOf(parts: Parts): boolean {
    return this.tokens.some(
      (token) => isAny(token, parts) || (token.name !== undefined && !token.parts.size && token.text !== "~"),
    );
  }

  // Whether nothing else stands in it, but for the names of folders.
  isOnly(parts: Parts, isOther?: (token: Token) => boolean): boolean {
    const isTopic = (token: Token, place: number) =>
      parts.includes("topic") && isUnknown(token) && this.#isCriterion(place);
    return this.tokens.every(
      (token, place) =>
        token.sign ||
        this.#names.has(token) ||
        isAny(token, parts) ||
        isTopic(token, place) ||
        isOther?.(token),
    );
  }

  // The last word on it: `false` when it is refused.
  says(part: Part): boolean | undefined {
    const token = this.tokens.findLast((token) => token.parts.has(part) && !this.#names.has(token));
    return token && !this.#refused.has(token);
  }

  // "Clean up the duplicates in Downloads", but not "Tidy Downloads without duplicates"
  get sortsCopies(): boolean {
    const placesOf = (part: Part) =>
      this.tokens.flatMap((token, place) => (this.wants([token], [part]) ? place : []));
    const isBeside = (place: number) =>
      isAny(this.tokens[place]!, ["small", "files", "in", "from", "folder", ...kKinds]) ||
      this.#isSource(place);
    const areTogether = (some: number, others: number) =>
      this.tokens
        .slice(Math.min(some, others) + 1, Math.max(some, others))
        .every((_, place) => isBeside(Math.min(some, others) + 1 + place));
    const copies = placesOf("copies");
    return placesOf("sort").every((sort) => copies.some((copy) => areTogether(sort, copy)));
  }

  // "Put the duplicates to one side" moves nothing into a folder.
  get onlySetsAside(): boolean {
    return (
      this.says("copies") === true &&
      this.tokens.every((token) => !isAny(token, ["put", "folders"]) || token.parts.has("aside"))
    );
  }

  // "How do I …", at the beginning of a sentence. In Chinese and Korean it may stand anywhere.
  asks(): boolean {
    return this.tokens.some((token, place) => {
      // "Are there any duplicates?", "Is my passport somewhere?", "Can I have it the way it was?"
      const isWish =
        (isAny(token, ["aside", "polite"]) && this.has(...kActions, ...kLooking)) ||
        (token.parts.has("small") && this.has("lost")) ||
        this.has("before") ||
        (this.has("copies") && this.namesFolder); // "What is twice in Documents?"
      if (!token.parts.has("ask") || isWish) return false;
      const before = this.tokens.slice(0, place);
      if (isEastern(token.text))
        return !before
          .slice(0, before.findLastIndex(({ sign }) => sign) + 1)
          .some((token) => isAny(token, kActions));
      const word = before.findLast(
        (token) => !isAny(token, ["polite", "agree", "and"]) && !/[,(¿¡]/.test(token.text),
      );
      return !word || word.sign === true;
    });
  }

  // "Put the date on my photos", but not "Sort them by the date"
  addsDate(): boolean {
    const isThing = (token: Token, place: number) => {
      const before = this.#before(place);
      return token.parts.has("date") && (isHangul(before?.text) || !before?.parts.has("by"));
    };
    return this.has("put") && this.tokens.some(isThing) && !this.has("sort", "folders", "from");
  }

  get isQuestion(): boolean {
    return /[?？吗嗎]$/.test(this.text);
  }

  // What no part explains, with the small words in it: "photo of the beach". What stands behind "where is" comes first.
  lostNames(said: readonly Token[] = this.tokens): string[] {
    const pieces: Token[][] = [[]];
    const behind: Token[][] = [];
    for (const [place, token] of this.tokens.entries()) {
      const isWhere = this.#names.has(token) && this.#isSource(place);
      const isLooking = isAny(token, kLooking);
      if (token.sign || isWhere || isLooking || token.parts.has("polite") || !said.includes(token))
        pieces.push([]);
      else pieces.at(-1)!.push(token);
      if (isLooking && !isHangul(token.text)) behind.push(pieces.at(-1)!);
    }
    const isName = (token: Token) => isUnknown(token) || token.name !== undefined || isAny(token, kNaming);
    return [...new Set([...behind, ...pieces.toReversed()])].flatMap((piece) => {
      const quoted = piece.find(({ name }) => name === "quoted");
      const first = piece.find((token) => isName(token) || token.parts.has("when"));
      const last = piece.findLast(isName);
      return last ? (quoted?.text ?? this.text.slice(first!.at, last.at + last.text.length)) : [];
    });
  }

  // "Rename the folder Bills to Invoices", but not "Rename the files in the folder Bills"
  get renamesFolder(): boolean {
    return this.tokens.some((token, place) => {
      const isBeside = (token: Token) => token.sign || !isAny(token, ["small", "folder", "into"]);
      const [before, after] = [this.tokens.slice(0, place), this.tokens.slice(place + 1)];
      const verb = isEastern(token.text) ? after.find(isBeside) : before.findLast(isBeside);
      const isFolder = token.isSure || token.parts.has("folder");
      return isFolder && verb && isAny(verb, ["rename", "names"]) && !/파일|文件名|檔名/.test(verb.text);
    });
  }

  get namesFolder(): boolean {
    return this.#mentions.some(({ isSure, isPlace }) => isSure && !isPlace);
  }

  // The one that it is about comes before one where files shall go. A name that isn't known is never the open folder.
  get folder(): Partial<NamedFolder> {
    if (this.renamesFolder) return {};
    const { planWaits, isInFolder } = this.situation;
    const sure = this.#mentions.filter(({ isSure }) => isSure);
    const sources = sure.filter(({ isPlace }) => !isPlace);
    // "Sort Work by type and Letters by year"
    const named = this.#mentions.filter(({ isSure, isPlace, isKnown }) =>
      isSure ? !isPlace : !sure.length || (isKnown && !this.has("put")),
    );
    const hints = new Set(named.map(({ hint }) => hint));
    // "The documents instead", "not the desktop, the documents", "no, the documents", but not "no, only the documents"
    const isOther =
      this.has("instead") ||
      this.refuses("desktop", "downloads") ||
      (this.has("stop", "cancel") && !this.#isOnlySome);
    // Behind a plan, "the documents by year" are some of its files.
    const isBehindPlan: Parts = this.has("now") ? ["now", "sort"] : []; // "Now sort music"
    const beside: Parts = isOther ? kInstead : planWaits ? isBehindPlan : ["by", ...kCriteria];
    const isNext =
      !(planWaits && this.isQuestion) &&
      (isOther || (!this.#refused.size && !this.#isOnlySome)) &&
      this.isOnly([...kOnlyFolder, ...beside]);
    const isThing =
      (isInFolder && (this.#meansThese || (!isNext && !this.has("sort")))) || (planWaits && !isNext);
    const guess = isThing ? undefined : this.#mentions[0];
    const isGuessed = !sure.length && (planWaits || isInFolder || !guess);
    const unknown = isGuessed ? this.#unknownFolder() : undefined;
    if (unknown) return { folderHint: unknown, folderPlace: false };
    const found = sources[0] ?? sure[0] ?? guess;
    if (!found) return {};
    return {
      folderHint: found.hint,
      ...(found.said && { folderSaid: found.said }),
      folderPlace: found.isPlace && (found.isBare || !this.isOnly(kOnlyFolder)), // But 문서 폴더로
      ...(hints.size > 1 && { moreFolders: [...hints].filter((hint) => hint !== found.hint) }),
    };
  }

  // "Sort these songs", "tidy these up, photos first": they lie in the open folder, if there is one.
  get #meansThese(): boolean {
    const said = this.clauses.filter((clause) => this.wants(clause, ["these"])).flat();
    return this.wants(said, ["sort", ...kKinds]);
  }

  // "Sort Wedding Stuff", "find copies in Wedding Stuff"
  #unknownFolder(): string | undefined {
    const sorted = this.clauses.map((clause) => this.#unknownIn(clause)).find((name) => name);
    if (sorted || !this.has("sort", "copies", "rename")) return sorted;
    const isIn = (place: number): boolean =>
      this.#isBehind(place, "in") || (this.tokens[place - 1]?.parts.has("when") === true && isIn(place - 1));
    // "The scans in Receipts", but not "the date in the receipts"
    const isKind = (token: Token, place: number) =>
      token.parts.has("kinds") &&
      this.#isSource(place) &&
      (isEastern(token.text) || !this.tokens[place - 1]!.parts.has("small"));
    return this.tokens.find((token, place) => (isUnknown(token) ? isIn(place) : isKind(token, place)))?.text;
  }

  #unknownIn(clause: readonly Token[]): string | undefined {
    // "Separate work and private" names what is in it.
    const isSort = (token: Token) =>
      token.parts.has("sort") && !token.parts.has("put") && !this.#refused.has(token);
    // "Now Scans 2019, please"
    const isBare =
      this.situation.planWaits &&
      this.has(...kKinds) &&
      this.isOnly([...kBesideName, ...kKinds, "when"], isUnknown) &&
      !this.isQuestion;
    if ((!isBare && !clause.some(isSort)) || this.#meansThese) return undefined;
    const isEnd = (token: Token, place: number) =>
      // But for "à" in "aide-moi à trier"
      isAny(token, ["into", "from", "in", "not"]) && !clause[place + 1]?.parts.has("sort");
    const isBeside = (token: Token) =>
      isAny(token, [...kBesideName, "by", ...kCriteria]) ||
      this.#isCriterion(this.tokens.indexOf(token)) ||
      (token.parts.has("small") && isEastern(token.text)); // No article.
    const said = upTo(clause, isEnd).filter((token) => !token.sign && !isBeside(token));
    const nouns = said.filter((token) => isUnknown(token) || isAny(token, [...kKinds, "when", "files"]));
    const [first, second] = said;
    const isOld =
      [first, second].every((token) => token && isAny(token, [...kKinds, "when"]) !== isUnknown(token)) &&
      isAny(first!, kKinds) !== isAny(second!, kKinds);
    // While a plan waits, "the Rome ones" are some of its files, but "Rome" and "old bills" are none.
    const isName = this.situation.planWaits ? first && isUnknown(first) : said.some(isUnknown);
    if (!isName && !isOld) return undefined;
    const last = nouns.at(-1)!;
    return this.text.slice(nouns[0]!.at, last.at + last.text.length);
  }

  #refuse(clause: readonly Token[]) {
    const no = clause.findIndex(({ parts }) => parts.has("not"));
    // "I can't find my way in Downloads"
    if (no < 0 || clause.some(({ parts }) => parts.has("lost"))) return;
    const isExcept = clause[no]!.parts.has("only");
    const after = clause.slice(no + 1).filter(({ sign }) => !sign);
    // "Not the desktop the documents", without a comma
    const isFolder = (token?: Token) => token !== undefined && isAny(token, kStandardFolders);
    const isNext = (place: number) =>
      isFolder(after[place]) &&
      isFolder(after.slice(0, place).findLast((token) => !isAny(token, ["small", "files", "polite"])));
    // But "leave the pictures, too" refuses them as well.
    const isTurn = (token: Token) =>
      isExcept ? isAny(token, ["in", "from"]) : token.parts.has("only") && !token.parts.has("too");
    const isEnd = (token: Token, place: number) => isTurn(token) || isNext(place);
    // "I can't find it", "Keep it tidy from now on"
    const isKept = (token: Token) => isAny(token, [...kLooking, "rule", "always"]);
    // "Not" may stand behind all that it refuses, in Korean always: "el escritorio no, los documentos".
    const around = after.length ? upTo(after, isEnd) : clause.slice(0, no);
    const refused = around.filter((token) => !isKept(token));
    // "Benenne nichts um"
    const isBefore = !isExcept && !after.some((token) => isAny(token, kMeant));
    const last = isBefore && clause.slice(0, no).findLast((token) => isAny(token, kActions));
    // "Don't touch the folder Taxes", but not "In Taxes, rename nothing"
    const isThing = (token: Token) => token.name === "folder" && !this.#isSource(this.tokens.indexOf(token));
    // "Den Ordner Steuer nicht anfassen"
    const isVerbLast = after.length === 1 && after[0]!.parts.has("put");
    const isAnyLast = isVerbLast || (after.length === 1 && isUnknown(after[0]!));
    const isRefusedBefore = (token: Token) => isThing(token) || (isAnyLast && isAny(token, kKinds));
    const things = (last ? refused : isAnyLast ? clause : []).filter(isRefusedBefore);
    for (const token of [...(last ? [last] : refused), ...things]) this.#refused.add(token);
    if (isAny(clause[no]!, ["put", "sort"])) this.#refused.add(clause[no]!); // 놔두고, 정리하지마
  }

  #mentionAt(place: number): Mention[] {
    const token = this.tokens[place]!;
    const { text } = token;
    const name = this.#isQuotedFolder(place) ? "folder" : token.name;
    const standard =
      kStandardFolders.find((part) => token.parts.has(part)) ??
      (!name && token.parts.has("photos") && "pictures");
    const isThing = isAny(token, kKinds);
    if (!standard && name !== "path" && name !== "folder") return [];
    // "Thanks ~" is friendly, and "sort ~" is about the home folder.
    if (text === "~" && !isAny(this.tokens[place - 1] ?? token, [...kActions, "in", "from"])) return [];
    const isBare = this.#isBareGoal(place);
    // "Anna in Kids" isn't about the folder Anna, which goes there.
    if (this.#hasBareGoal && !isBare && !this.#isSource(place)) {
      if (name === "folder") this.#names.add(token);
      return [];
    }
    // "By song" and "by project" say how, also where a folder is called so.
    if (!token.isSure && !isBare && isAny(token, kNouns) && this.#isCriterion(place)) return [];

    const { isInFolder, folderName } = this.situation;
    const moves = this.has("put") && !this.onlySetsAside && !this.has("sort") && !this.addsDate();
    // "A mis documentos les falta orden", "add the date to my photos"
    const isDative =
      this.addsDate() ||
      (!isBare && !this.has("put") && /^(?:al?|à|aux?)$/i.test(this.#before(place)?.text ?? ""));
    const isInto = !isDative && this.#isBehind(place, "into");
    const isIn = this.#isBehind(place, "in");
    const isOwn = name === "folder" && token.folder === folderName;
    const isOther = isThing || (name === "folder" && !standard && !token.isSure && moves && isInFolder);
    // "The files of Documents"
    const isOf = kOf.test(this.tokens[place - 1]?.text ?? "") && /^\p{Lu}/u.test(text);
    const isNamed = token.isSure || isOf || isOwn || isInto || this.#isSource(place) || !isOther;
    if (isNamed) this.#names.add(token);
    const isSure = isNamed || (!moves && (this.#isOwnOrNext(place) || this.#isListed(place)));
    const hint = token.folder ?? (standard ? asNamed(standard) : asOnDisk(text));
    // "song.mp3 in Music", while a plan waits
    const isOfFile =
      this.situation.planWaits === true && this.tokens.slice(0, place).some(({ name }) => name === "file");
    const isGoal = isOfFile || (moves && !this.has("into", "folders") && this.#isGoal(place));
    const isPlace = isInto || isBare || (isIn && isGoal);
    const said = token.folder && token.folder !== text ? text : undefined;
    // "The photos in Work" aren't about the folder "Photos", too.
    const isKnown = token.folder !== undefined && !standard && !(isThing && said);
    return [{ hint, said, isSure, isPlace, isBare, isKnown }];
  }

  // 'Clean up "Holiday Rome"', but not 'Put them into "Rome"', nor 'Sort the files that say "Rome"'.
  #isQuotedFolder(place: number): boolean {
    const before = this.#before(place);
    const sorts = this.has("sort") && !this.has("put", "names", "rename", "folders", "rule", "find");
    const isSaid = before !== undefined && isUnknown(before);
    // 'The names of the files of "Taxes"'
    const isOwner =
      before?.parts.has("files") && this.tokens[place - 1]?.parts.has("small") && this.has("rename", "names");
    return (
      this.tokens[place]!.name === "quoted" &&
      !this.#isCriterion(place) &&
      (this.#isSource(place) || isOwner || (sorts && !isSaid && !this.#isBehind(place, "into")))
    );
  }

  get #isOnlySome(): boolean {
    return this.tokens.some(({ parts }) => parts.has("only") && !parts.has("too"));
  }

  // "My documents", "the documents too": the folder, and no kind of files in another one.
  #isOwnOrNext(place: number): boolean {
    const { planWaits, isInFolder } = this.situation;
    const isNext = this.has("too") && !this.has("folders") && (planWaits || isInFolder);
    const isOwn = this.tokens[place - 1]?.parts.has("my") === true && !this.#liesElsewhere(place);
    return !this.#isOnlySome && (isOwn || isNext === true);
  }

  // "My photos and videos in Downloads", 下载里我的照片
  #liesElsewhere(place: number): boolean {
    const isBeside = (token: Token) => isAny(token, ["small", "and", "in", "from", "folder", ...kKinds]);
    const others = isEastern(this.tokens[place]!.text)
      ? this.tokens.slice(0, place).toReversed()
      : this.tokens.slice(place + 1);
    const next = others.find((token) => this.#holdsFiles(token) || !isBeside(token));
    return next !== undefined && this.#holdsFiles(next);
  }

  // "The files in Downloads", "las fotos de la carpeta Descargas"
  #holdsFiles(token: Token): boolean {
    const place = this.tokens.indexOf(token);
    const before = this.tokens.slice(0, place).findLastIndex((token) => !isAny(token, ["small", "folder"]));
    return (
      (token.name === "folder" || isAny(token, kStandardFolders)) &&
      (this.#isSource(place) || this.tokens.slice(before + 1, place).some(({ text }) => kOf.test(text)))
    );
  }

  // "Sort the documents and the desktop", "Downloads by type and Documents by year"
  #isListed(place: number): boolean {
    // "The photos and videos in Downloads" are files.
    const isInOne = this.tokens.some((token) => this.#holdsFiles(token));
    const isFolder = (token?: Token) =>
      token !== undefined &&
      (token.name === "folder" || isAny(token, ["desktop", "downloads"])) &&
      (!isInOne || this.#holdsFiles(token));
    const words = this.tokens.filter(
      (token, other) =>
        other === place || token.name || !isAny(token, ["small", "files", "by", ...kCriteria]),
    );
    const at = words.indexOf(this.tokens[place]!);
    return [-1, 1].some((step) => words[at + step]?.parts.has("and") && isFolder(words[at + 2 * step]));
  }

  #isSource(place: number): boolean {
    return this.#isBehind(place, "in") || this.#isBehind(place, "from");
  }

  // "in my pictures", 图片里, 사진에서
  #isBehind(place: number, part: "in" | "from" | "into"): boolean {
    const next = this.tokens[place + 1];
    if (part === "in" && next?.parts.has("and") && this.#meansThese) return false; // "Esto en fotos y cartas"
    const after = next?.parts.has("folder") ? this.tokens[place + 2] : next;
    const before = this.#before(place);
    if (before?.parts.has(part) && !/^[\p{Script=Hangul}里裡内內中上下]/u.test(before.text)) return true;
    if (part === "into" && before?.parts.has("put") && /[到进進]$/.test(before.text)) return true; // 挪到
    return (
      (after?.parts.has(part) && (part === "into" ? isHangul(after.text) : isEastern(after.text))) ?? false
    );
  }

  // "Put them in Bills", but not "Whatever is in Bills, put it aside"
  #isGoal(place: number): boolean {
    const isPut = (token: Token) => token.parts.has("put");
    const next = this.tokens.slice(place).find((token) => token.sign || isPut(token));
    const isBehind = next !== undefined && isPut(next) && !/\p{Script=Han}/u.test(next.text);
    return isBehind || this.tokens.slice(0, place).some(isPut);
  }

  // "Film to Films", "Musik nach Musik", "Anna to Kids", where there is such a folder. But "Bilder nach Jahr", and "the
  // photos in Work" only where that lies inside the open one.
  #isBareGoal(place: number): boolean {
    const { isInFolder = false, namesInside } = this.situation;
    const goal = this.tokens[place]!;
    const isInside = (token: Token) => isAmong(token, namesInside);
    const isThing = (token: Token) => token.name === "file" || isAny(token, kKinds) || isInside(token);
    const isBehindA = this.tokens[place - 1]?.text.toLowerCase() === "a"; // "Fotos a Imágenes", in any window.
    return (
      isInFolder &&
      goal.folder !== undefined &&
      (this.#isBehind(place, "into") || ((isBehindA || this.#isBehind(place, "in")) && isInside(goal))) &&
      this.tokens.slice(0, place).some(isThing) &&
      this.tokens.every(
        (token) => token === goal || token.sign || isThing(token) || isAny(token, [...kAround, "by"]),
      )
    );
  }

  // "by supplier", 고객별로, but not "sort every photo", nor "verschiebe sie nach Rom"
  #isCriterion(place: number): boolean {
    const [verb, before] = [this.tokens[place - 2], this.#before(place)];
    const after = this.tokens[place + 1];
    const isBy = before?.parts.has("by") || (after?.parts.has("by") && isHangul(after.text));
    const isThing = kEach.test(before?.text ?? "") && verb?.parts.has("sort");
    return isBy === true && !isThing && !(this.has("put") && this.#isBehind(place, "into"));
  }

  #before(place: number): Token | undefined {
    const isLink = (token: Token) => token.sign || isAny(token, ["in", "from", "into", "by"]);
    const isBeside = (token: Token) => isLink(token) || !isAny(token, ["small", "folder"]);
    return this.tokens.slice(0, place).findLast(isBeside);
  }
}

// "Pictures" for pictures, and for "~/pictures/" ~/Pictures
const asNamed = (part: string) => part.charAt(0).toUpperCase() + part.slice(1);

function asOnDisk(path: string): string {
  const isStandard = (name: string) => kStandardFolders.some((part) => part === name.toLowerCase());
  const standard = (name: string) => (isStandard(name) ? asNamed(name.toLowerCase()) : name);
  return path.replace(/(?<=.)\/+$/, "").replace(/(?<=^~\/)[^/]+/, standard);
}

const kLongestRead = 2_000; // Characters. What is asked for stands at the beginning.

// English is understood in every window, and in between. But a file may have an English name.
export function utteranceOf(message: string, situation: Situation): Utterance {
  const text = message.slice(0, kLongestRead).normalize("NFC").replace(/[‘’ʼ]/g, "'").trim();
  const [own, english] = [wordsOf(situation.language ?? locale.current), wordsOf("en")];
  const tables = [[own], [english], [own, english]];
  const readings = tables.map((tables) => tokensOf(text, tables));
  const unknownIn = (tokens: readonly Token[]) =>
    tokens.filter(isUnknown).reduce((sum, { text }) => sum + text.length, 0);
  const best = readings.reduce((best, other) => (unknownIn(other) < unknownIn(best) ? other : best));
  const says = (tokens: readonly Token[], parts: Parts) => tokens.some((token) => isAny(token, parts));
  const mine = readings[0]!;
  const isName = says(mine, kLooking) && unknownIn(mine) * 2 <= text.length && !says(best, ["copies"]);
  const words = isName ? mine : best;
  const folders = foldersIn(text, situation.folderNames ?? [], words, tables[readings.indexOf(words)]!);
  const tokens = folders.length > 0 ? tokensOf(text, tables[readings.indexOf(words)]!, folders) : words;
  const named = withFolders(text, withLongNames(text, withNewName(withArrows(text, tokens))));
  return new Utterance(text, withNamesToSortBy(withOuter(text, named, situation.namesInside)), situation);
}
