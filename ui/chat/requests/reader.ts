// Tells what a typed message asks for, without any model. First its words become known parts; then all parts together
// tell the wish, and the folder that it is about. What is left over is the name of a lost file, or else the message
// isn't plain: then a model is asked, if there is one.
//
//   readWish("Where is my lease?")            { intent: "find", term: "lease", isPlain: true, … }
//   readWish("Sort my downloads by year") { intent: "sort", folderHint: "Downloads", isPlain: true, … }
import type { Locale } from "../../text/form/locales";
import { locale } from "../../text/language.svelte";
import type { DateSource, SortOptions } from "../model/blocks";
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

export type Media = "photo" | "video" | "both";

export interface ChatIntent {
  intent: "help" | "undo" | "rule" | "find" | "sort" | "rename";
  isPlain?: boolean; // Every word is accounted for.
  stop?: boolean; // A bare stop; its intent is "help".
  cancelPlan?: boolean;
  stopFirst?: boolean; // "Stop and undo it"
  agrees?: boolean; // To a card, whose button alone moves files. Its intent is "help".
  complaint?: boolean;
  term?: string; // The name of a lost file, empty when none is said.
  folderHint?: string; // A path, or a name, which need not be known.
  folderPlace?: boolean; // It is where files shall go: "move them into Documents".
  moreFolders?: boolean; // Each may have its own wish.
  options?: Partial<SortOptions>; // What is not mentioned is absent.
  intoFolders?: boolean; // Files shall go into folders, and not only get new names.
  onlyCopies?: boolean; // The other files shall stay as they are.
  wholeFolder?: boolean; // It is about all that lies in a folder.
  standsAlone?: boolean; // It makes sense without what was said before.
}

export interface Situation {
  planWaits?: boolean;
  isStopped?: boolean; // The last answer was a safety stop, or its alternatives are open.
  afterFind?: boolean; // It showed found files.
  afterUndoList?: boolean; // It showed changes that can be undone.
  afterNameQuestion?: boolean; // It asked for the name of a lost file.
  isInFolder?: boolean; // The conversation has one.
  folderName?: string | undefined; // Its name asks for nothing, even if it is called "Pictures".
  folderNames?: readonly string[];
  language?: Locale | undefined; // That of the page, when nothing is said.
}

export function readWish(message: string, situation: Situation = {}): ChatIntent {
  const sentence = sentenceOf(message, situation);
  const wish = agreement(sentence) ?? stop(sentence) ?? wishOf(sentence);
  return wish.stop || wish.agrees || wish.intent === "find" ? wish : { ...wish, ...sentence.folder };
}

const kLongestRead = 2_000; // Characters. What is asked for stands at the beginning.

// English is understood in every window, and in between. But a file may have an English name.
function sentenceOf(message: string, situation: Situation): Sentence {
  const text = message.slice(0, kLongestRead).normalize("NFC").replace(/[‘’ʼ]/g, "'").trim();
  const [own, english] = [wordsOf(situation.language ?? locale.current), wordsOf("en")];
  const readings = [[own], [english], [own, english]].map((tables) =>
    tokensOf(text, tables, situation.folderNames ?? []),
  );
  const unknownIn = (tokens: readonly Token[]) =>
    tokens.filter(isUnknown).reduce((sum, { text }) => sum + text.length, 0);
  const best = readings.reduce((best, other) => (unknownIn(other) < unknownIn(best) ? other : best));
  const says = (tokens: readonly Token[], parts: Parts) => tokens.some((token) => isAny(token, parts));
  const mine = readings[0]!;
  const isName = says(mine, kLooking) && unknownIn(mine) * 2 <= text.length && !says(best, ["copies"]);
  return new Sentence(text, withFolders(text, isName ? mine : best), situation);
}

type Parts = readonly Part[];

const kLooking: Parts = ["find", "lost"];
const kPhotos: Parts = ["photos", "pictures"];
const kVideos: Parts = ["clips", "videos"];
const kNaming: Parts = [...kPhotos, ...kVideos, "music", "kinds"]; // Part of a lost file's name: "photo of the beach".
const kKinds: Parts = [...kNaming, "documents"];
const kNouns: Parts = [...kKinds, "topic", "when", "desktop", "downloads"];
const kDates: Parts = ["date", "taken", "created"];
const kGroups: Parts = ["type", "year", "month", "topic"];
const kCriteria: Parts = [...kGroups, ...kDates];
const kActions: Parts = ["sort", "put", "rename", "names", "copies", "subfolders", "folders"];
const kMeant: Parts = [...kActions, ...kKinds, ...kCriteria];

// What a plain wish may have in it.
const kAround: Parts = ["polite", "agree", "files", "small", "and", "in", "from", "into", "folder"];
const kInStop: Parts = [...kAround, ...kActions, ...kKinds, "stop", "cancel", "not", "only", "undo"];
const kReturning: Parts = ["undo", "back", "before", "you", "wrong"];
const kInUndo: Parts = [...kAround, ...kActions, ...kReturning, "stop", "cancel", "not"];
const kBeside: Parts = ["stop", "not", "only", "by", "loose", "new", "aside", "find", "wrong"];
const kInSort: Parts = [...kAround, ...kMeant, ...kBeside];
const kInDates = kInSort.filter((part) => !kGroups.includes(part));

const isAny = ({ parts }: Token, wanted: Parts) => wanted.some((part) => parts.has(part));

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
    const isWhole = token === last && (token.name !== undefined || isAny(token, kStandardFolders));
    const joined = { text: text.slice(token.at, last.at + last.text.length), parts: new Set<Part>() };
    return [{ ...token, ...(isWhole ? {} : joined), name: token.name ?? "folder", isSure: true }];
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
  let end = begin;
  while (isNoun(tokens[end])) ++end;
  return [begin, end === begin && isName(tokens[end]) ? end + 1 : end];
}

interface Mention {
  hint: string;
  isSure: boolean; // Else it may be a kind of files: "pictures".
  isPlace: boolean; // Files shall go there.
  isKnown: boolean; // The person has a folder of that name, besides those of the desktop.
}

// A message in its parts. Some name a folder, and some are refused: "rename" in "Sort, but don't rename".
class Sentence {
  readonly #names = new Set<Token>();
  readonly #refused = new Set<Token>();
  readonly #mentions: readonly Mention[];

  constructor(
    readonly text: string,
    readonly tokens: readonly Token[],
    readonly situation: Situation,
  ) {
    let clause: Token[] = [];
    for (const token of tokens) {
      clause.push(token);
      // In Korean a verb is refused behind it.
      if (token.sign || token.parts.has("and") || (token.parts.has("not") && isHangul(token.text))) {
        this.#refuse(clause);
        clause = [];
      }
    }
    this.#refuse(clause);
    this.#mentions = tokens.flatMap((token, place) =>
      this.#refused.has(token) ? [] : this.#mentionAt(place),
    );
  }

  // Whether somebody wants one of these.
  has(...parts: Parts): boolean {
    return this.tokens.some(
      (token) => isAny(token, parts) && !this.#refused.has(token) && !this.#names.has(token),
    );
  }

  refuses(...parts: Parts): boolean {
    return this.tokens.some((token) => isAny(token, parts) && this.#refused.has(token));
  }

  // Whether nothing else stands in it, but for the names of folders.
  isOnly(parts: Parts): boolean {
    const isTopic = (token: Token, place: number) =>
      parts.includes("topic") && isUnknown(token) && this.#isCriterion(place);
    return this.tokens.every(
      (token, place) => token.sign || this.#names.has(token) || isAny(token, parts) || isTopic(token, place),
    );
  }

  // The last word on it: `false` when it is refused.
  says(part: Part): boolean | undefined {
    const token = this.tokens.findLast((token) => token.parts.has(part) && !this.#names.has(token));
    return token && !this.#refused.has(token);
  }

  // "How do I …", at the beginning of a sentence. In Chinese and Korean it may stand anywhere.
  asks(): boolean {
    return this.tokens.some((token, place) => {
      if (!token.parts.has("ask") || (token.parts.has("aside") && this.has(...kActions))) return false;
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

  get isQuestion(): boolean {
    return /[?？]$/.test(this.text) && !this.has("polite");
  }

  // What no part explains, with the small words in it: "photo of the beach". What stands behind "where is" comes first.
  lostNames(): string[] {
    const pieces: Token[][] = [[]];
    const behind: Token[][] = [];
    for (const [place, token] of this.tokens.entries()) {
      const isWhere =
        this.#names.has(token) && (this.#isBehind(place, "in") || this.#isBehind(place, "from"));
      const isLooking = isAny(token, kLooking);
      if (token.sign || isWhere || isLooking || token.parts.has("polite")) pieces.push([]);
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

  // The one that it is about comes before one where files shall go.
  get folder(): Pick<ChatIntent, "folderHint" | "folderPlace" | "moreFolders"> {
    const { planWaits, isInFolder } = this.situation;
    const sure = this.#mentions.filter(({ isSure }) => isSure);
    const sources = sure.filter(({ isPlace }) => !isPlace);
    const named = this.#mentions.filter(({ isSure, isPlace, isKnown }) =>
      isSure ? !isPlace : !sure.length || isKnown,
    );
    const hints = new Set(named.map(({ hint }) => hint));
    const isThing = planWaits || hints.size > 1 || (isInFolder && !this.has("sort"));
    const found = sources[0] ?? sure[0] ?? (isThing ? undefined : this.#mentions[0]);
    if (!found) return {};
    return {
      folderHint: found.hint,
      folderPlace: found.isPlace,
      ...(hints.size > 1 && { moreFolders: true }),
    };
  }

  #refuse(clause: readonly Token[]) {
    const no = clause.findIndex(({ parts }) => parts.has("not"));
    if (no < 0) return;
    const after = clause.slice(no + 1);
    const end = after.findIndex(({ parts }) => parts.has("only"));
    // "I can't find it", "Keep it tidy from now on"
    const isKept = (token: Token) => isAny(token, [...kLooking, "rule", "always"]);
    const refused = after.slice(0, end < 0 ? undefined : end).filter((token) => !isKept(token));
    // "Benenne nichts um"
    const isBefore = !refused.some((token) => isAny(token, kMeant));
    const last = isBefore && clause.slice(0, no).findLast((token) => isAny(token, kActions));
    for (const token of last ? [last] : refused) this.#refused.add(token);
  }

  #mentionAt(place: number): Mention[] {
    const token = this.tokens[place]!;
    const { name, text } = token;
    const standard = kStandardFolders.find((part) => token.parts.has(part));
    const isThing = isAny(token, kKinds);
    if (!standard && name !== "path" && name !== "folder") return [];
    // A folder may be called "und". And "by project" doesn't mean the one that is called "Project".
    const isWord = token.parts.size > 0 && !isAny(token, kNouns);
    const isCriterion = isAny(token, ["topic"]) && this.#isCriterion(place);
    if (!token.isSure && (isWord || isCriterion)) return [];

    const { planWaits, isInFolder, folderName, folderNames } = this.situation;
    const moves = this.has("put") && !this.has("sort");
    const isInto = this.#isBehind(place, "into");
    const isIn = this.#isBehind(place, "in");
    const isOwn = name === "folder" && text.toLowerCase() === folderName?.toLowerCase();
    const isOther = isThing || (name === "folder" && !token.isSure && moves && isInFolder);
    const isSure = token.isSure || isOwn || isInto || isIn || this.#isBehind(place, "from") || !isOther;
    if (isSure) this.#names.add(token);
    // "Rename the folder Bills to Invoices": it is the plan's.
    if (planWaits && token.isSure && !isIn && !isInto && this.has("rename")) return [];
    const known = folderNames?.find((name) => name.toLowerCase() === text.toLowerCase());
    const hint = known ?? (standard ? kStandard[standard] : text.replace(/(?<=.)\/+$/, ""));
    const isPlace = isInto || (isIn && moves && !this.has("into", "folders"));
    return [{ hint, isSure, isPlace, isKnown: known !== undefined && !standard }];
  }

  // "in my pictures", 图片里, 사진에서
  #isBehind(place: number, part: "in" | "from" | "into"): boolean {
    const next = this.tokens[place + 1];
    const after = next?.parts.has("folder") ? this.tokens[place + 2] : next;
    const before = this.#before(place);
    if (before?.parts.has(part) && !isHangul(before.text)) return true;
    return (
      (after?.parts.has(part) && (part === "into" ? isHangul(after.text) : isEastern(after.text))) ?? false
    );
  }

  // "by supplier", 고객별로
  #isCriterion(place: number): boolean {
    return (
      [this.#before(place), this.tokens[place + 1]].some((token) => token?.parts.has("by")) &&
      !this.has("put")
    );
  }

  #before(place: number): Token | undefined {
    return this.tokens.slice(0, place).findLast((token) => token.sign || !isAny(token, ["small"]));
  }
}

const kStandard = {
  ...{ desktop: "Desktop", downloads: "Downloads", documents: "Documents" },
  ...{ pictures: "Pictures", videos: "Videos", music: "Music" },
} as const;

function agreement(sentence: Sentence): ChatIntent | undefined {
  const { planWaits, isStopped, afterUndoList } = sentence.situation;
  const agrees =
    sentence.isOnly(["agree", "polite", "files", "small"]) &&
    sentence.has("agree") &&
    !sentence.folder.folderHint;
  return agrees && (planWaits || isStopped || afterUndoList) ? { intent: "help", agrees } : undefined;
}

const kLongestStop = 120; // Characters.

function stop(sentence: Sentence): ChatIntent | undefined {
  const { text, situation } = sentence;
  const first = sentence.tokens.find((token) => token.parts.size && !isAny(token, ["polite", "agree"]));
  const isStop = sentence.tokens.some(
    (token) => isAny(token, ["stop", "cancel"]) && (token === first || isHangul(token.text)),
  );
  const isChange = situation.planWaits && sentence.refuses(...kKinds); // "Don't move the PDFs"
  const refusesAll = sentence.refuses("sort", "put") && !sentence.has(...kMeant) && !isChange;
  // "Stop, and sort …", "Don't move anything, only rename"
  const ends: Parts = first?.parts.has("stop") ? ["and"] : ["and", "only"];
  const next = sentence.tokens.findIndex((token) => isAny(token, ends));
  if (next >= 0 && sentence.tokens.slice(next).some((token) => isAny(token, kActions))) return undefined;
  if (text.length > kLongestStop || !(isStop || refusesAll) || !sentence.isOnly(kInStop)) return undefined;
  // In French one word cancels a plan, and undoes what was done.
  if (sentence.has("undo") && !(situation.planWaits && sentence.has("cancel"))) return undefined;
  return { intent: "help", stop: true, cancelPlan: sentence.has("cancel") };
}

function wishOf(sentence: Sentence): ChatIntent {
  const isAboutApp =
    sentence.has("own") &&
    !sentence.has(...kLooking, "files", "folder", ...kKinds) &&
    !sentence.folder.folderHint;
  if (sentence.asks() || isAboutApp) return { intent: "help" };
  const wishes = [rule, undo, find, change, fileName];
  for (const read of wishes) {
    const wish = read(sentence);
    if (wish) return wish;
  }
  return { intent: "help" };
}

function rule(sentence: Sentence): ChatIntent | undefined {
  const isRule = sentence.has("rule") && !sentence.has(...kLooking);
  const isNew =
    sentence.situation.afterFind ||
    (sentence.has("new") && (sentence.has("sort", "put") || sentence.folder.folderHint));
  return isRule || (sentence.has("always") && isNew) ? { intent: "rule" } : undefined;
}

function undo(sentence: Sentence): ChatIntent | undefined {
  const { situation, tokens } = sentence;
  const isPlain = sentence.isOnly(kInUndo);
  const returns =
    sentence.has("back", "before") && (sentence.has("put") || (isPlain && !sentence.has("sort")));
  const blames = sentence.has("you") && sentence.has("wrong") && !situation.planWaits;
  if (!sentence.has("undo") && !returns && !blames) return undefined;
  if (!isPlain && sentence.has(...kLooking)) return undefined;
  const stopFirst = tokens[0]!.parts.has("stop");
  return { intent: "undo", isPlain, complaint: sentence.has("wrong"), ...(stopFirst && { stopFirst }) };
}

function find(sentence: Sentence): ChatIntent | undefined {
  const isLost =
    (sentence.has("lost") && !(sentence.has("sort") && sentence.folder.folderHint)) ||
    (sentence.has("find") && !sentence.has("sort", "rename", "folders"));
  if (!isLost || sentence.has("copies")) return undefined;
  const [term = "", ...others] = sentence.lostNames();
  if (!term && sentence.has("own", "rule")) return { intent: "help" };
  return { intent: "find", term, isPlain: others.length === 0 };
}

const kLongestName = 60; // Characters.

// The answer to "What is it called?"
function fileName(sentence: Sentence): ChatIntent | undefined {
  const { text, situation } = sentence;
  if (!situation.afterNameQuestion || sentence.isQuestion || text.length > kLongestName) return undefined;
  return { intent: "find", term: sentence.lostNames()[0] ?? text.replace(/[.!]+$/, "") };
}

function change(sentence: Sentence): ChatIntent | undefined {
  const { planWaits, isStopped } = sentence.situation;
  const options = optionsOf(sentence);
  const isNaming = options.rename === true && !sentence.has("rename"); // "Put the date into the names"
  const groups = sentence.has("by", "into") && sentence.has(...kCriteria) && !options.rename;
  const sorts = sentence.has("sort") && !(isNaming && sentence.has("wrong")); // "The names are a mess"
  const moves = sorts || sentence.has("folders") || (sentence.has("put") && !isNaming) || groups;
  const isAboutPlansFolder =
    planWaits && options.rename && sentence.has("folder") && !sentence.folder.folderHint;
  if (isAboutPlansFolder) return { intent: "sort", options: {}, isPlain: false };
  const isWish = moves || options.rename === true || options.duplicates === true;
  const isOnlyFolder =
    sentence.folder.folderHint !== undefined && sentence.isOnly(kAround) && !sentence.isQuestion;
  const isAboutPlan = (planWaits || isStopped) && !sentence.isQuestion && !sentence.isOnly(kAround);
  if (!isWish && !isOnlyFolder && !isAboutPlan) return undefined;

  const onlyCopies =
    options.duplicates === true && !moves && !options.rename && !(planWaits && sentence.has("only"));
  return {
    intent: options.rename && !moves && !options.duplicates ? "rename" : "sort",
    isPlain: isWish && sentence.isOnly(kInSort) && !sentence.folder.moreFolders,
    options,
    intoFolders: moves || options.duplicates === true,
    onlyCopies,
    wholeFolder: !sentence.has("put") && !sentence.tokens.some(({ name }) => name === "file"),
    standsAlone: sentence.has("sort") && !sentence.has("only"),
  };
}

// What is not mentioned stays absent, so that a refinement keeps the earlier choice.
function optionsOf(sentence: Sentence): Partial<SortOptions> {
  const said = {
    rename: sentence.says("rename") ?? sentence.says("names"),
    duplicates: sentence.says("copies"),
    subfolders: sentence.says("loose") ? false : sentence.says("subfolders"),
  };
  return Object.fromEntries(Object.entries(said).filter(([, on]) => on !== undefined));
}

// What a wish says about new names for the files of a folder.
export function readNaming(wish: string, folderName?: string, language?: Locale) {
  const folderNames = folderName ? [folderName] : [];
  const sentence = sentenceOf(wish, { language, folderName, folderNames, isInFolder: true });
  const [photos, videos] = [sentence.has(...kPhotos), sentence.has(...kVideos)];
  const media: Media | undefined =
    photos && videos ? "both" : photos ? "photo" : videos ? "video" : undefined;
  const dateSource: DateSource | undefined = sentence.has("taken")
    ? "taken"
    : sentence.has("created")
      ? "created"
      : undefined;
  return {
    ...optionsOf(sentence),
    media,
    dateSource,
    onlyDates: sentence.has(...kDates) && sentence.isOnly(kInDates),
  };
}
