// Tells what a typed message asks for, without any model. First its words become known parts; then all parts together
// tell the wish, and the folder that it is about. What is left over is the name of a lost file, or else the message
// isn't plain: then a model is asked, if there is one.
//
//   readWish("Where is my lease?")        { intent: "find", term: "lease", isPlain: true, … }
//   readWish("Sort my downloads by year") { intent: "sort", folderHint: "Downloads", isPlain: true, … }
import { locales, type Locale } from "../../text/form/locales";
import { locale } from "../../text/language.svelte";
import type { DateSource, SortOptions } from "../model/blocks";
import {
  isAny,
  kActions,
  kAround,
  kCriteria,
  kDates,
  kGroups,
  kKinds,
  kLooking,
  kMeant,
  kOnlyFolder,
  kPhotos,
  kVideos,
  type Parts,
} from "./parts";
import { utteranceOf, type NamedFolder, type Situation, type Utterance } from "./sentence";
import { topicOf, type Topic } from "./questions";
import { isHangul, isUnknown, knownLanguages, kStandardFolders, loadWords, type Token } from "./words";

export type Media = "photo" | "video" | "both";

export interface ChatIntent extends Partial<NamedFolder> {
  intent: "help" | "undo" | "rule" | "find" | "sort" | "rename";
  isPlain?: boolean; // Every word is accounted for.
  stop?: boolean; // A bare stop; its intent is "help".
  cancelPlan?: boolean;
  stopFirst?: boolean; // "Stop and undo it", "cancel that and sort the desktop"
  about?: Topic | undefined; // "What can you do?", "Do you upload my files?" Its intent is "help".
  isPolite?: boolean; // Nothing but a thanks or a greeting. Its intent is "help".
  agrees?: boolean; // To a card, whose button alone moves files. Its intent is "help".
  undoes?: boolean; // Its verb is "undo". "My sister put my photos back" may be no request at all.
  complaint?: boolean;
  changes?: number | undefined; // "Undo the last two sorts"
  term?: string; // The name of a lost file, empty when none is said; or of one that shall go back.
  options?: Partial<SortOptions>; // What is not mentioned is absent.
  intoFolders?: boolean; // Files shall go into folders, and not only get new names.
  onlyCopies?: boolean; // The other files shall stay as they are.
  wholeFolder?: boolean; // It is about all that lies in a folder.
  standsAlone?: boolean; // It makes sense without what was said before.
}

export function readWish(message: string, situation: Situation = {}): ChatIntent {
  const sentence = utteranceOf(message, situation);
  const wish = agreement(sentence) ?? stop(sentence) ?? refusalElsewhere(sentence) ?? wishOf(sentence);
  const first = firstWord(sentence);
  const { folderHint, folderPlace = false } = sentence.folder;
  const isOther = folderHint !== undefined && !folderPlace && !situation.isPlanned?.(folderHint);
  const stopFirst =
    (first && isAny(first, ["stop", "cancel"]) && !kNo.test(first.text)) ||
    (isOther && sentence.has("instead")); // "The documents instead"
  if (stopFirst && kMoving.includes(wish.intent)) wish.stopFirst = true;
  return wish.stop || wish.agrees || wish.intent === "find" ? wish : { ...wish, ...sentence.folder };
}

const kMoving: readonly ChatIntent["intent"][] = ["sort", "rename", "undo"];

// What a plain wish may have in it.
const kInStop: Parts = [...kAround, ...kActions, ...kKinds, "stop", "cancel", "not", "only", "undo"];
const kReturning: Parts = ["undo", "back", "before", "you", "wrong", "ask", "only"];
const kInUndo: Parts = [...kAround, ...kActions, ...kReturning, "stop", "cancel", "not"];
const kBeside: Parts = ["stop", "cancel", "not", "only", "by", "loose", "new", "aside", "find", "wrong"];
const kInSort: Parts = [...kAround, ...kMeant, ...kBeside];
const kInDates = kInSort.filter((part) => !kGroups.includes(part));

const kNo = /^(?:no|nope|nein|nee|nö|ne|non|아니.*|아뇨|不.*)$/i;

const kInPraise: Parts = ["agree", "polite", "files", "small"];

function agreement(sentence: Utterance): ChatIntent | undefined {
  const { planWaits, isPlanned, isStopped, afterUndoList } = sentence.situation;
  const { folderHint } = sentence.folder;
  // "No, all is fine" answers "Want something different?"
  const said = sentence.tokens.filter((token) => isAny(token, ["cancel", "stop", "agree"]));
  const isPraise = kNo.test(said[0]?.text ?? "") && !!said.at(-1)?.parts.has("agree");
  const agrees =
    (sentence.isOnly(isPraise ? [...kAround, "agree", "cancel"] : kInPraise) ||
      isApart(sentence, kInPraise, ["agree"])) &&
    sentence.has("agree") &&
    (!folderHint || isPlanned?.(folderHint));
  return agrees && (planWaits || isStopped || afterUndoList) ? { intent: "help", agrees } : undefined;
}

const kLongestStop = 120; // Characters.

// But for "no" in "no wait".
function firstWord({ tokens }: Utterance): Token | undefined {
  const said = tokens.filter((token) => token.parts.size && !isAny(token, ["polite", "agree", "only"]));
  const isNoStop = said[1] && kNo.test(said[0]!.text) && isAny(said[1], ["stop", "cancel"]);
  return isNoStop ? said[1] : said[0];
}

// "Stop, and sort …", "Don't move anything, only rename", "Cancel, sort the desktop"
function goesOn(sentence: Utterance): boolean {
  const ends: Parts = firstWord(sentence)?.parts.has("stop") ? ["and"] : ["and", "only"];
  const isElsewhere = sentence.folder.folderHint !== undefined;
  const isEnd = ({ sign, text }: Token) => sign || kNo.test(text) || /[하말]고$/.test(text);
  const next = sentence.tokens.findIndex((token) => isAny(token, ends) || (isElsewhere && isEnd(token)));
  const rest = sentence.tokens.slice(next);
  if (isElsewhere && sentence.isQuestion && !sentence.has("sort")) return true; // "Wait, the desktop?"
  return (
    next >= 0 &&
    (sentence.wants(rest, [...kActions, ...kKinds, ...kStandardFolders]) || sentence.namesIn(rest))
  );
}

// "No, the other one" asks for something.
const kOther =
  /(?<!\p{L})(?:others?|another|andere[nmrs]?|autres?|otr[oa]s?)(?!\p{L})|다른|另|[别別]的|其他/iu;

// "Forget it, that's too risky", "It looks wrong, forget it": one clause says it, and the others ask for nothing.
function isApart(sentence: Utterance, parts: Parts, said: Parts): boolean {
  const asks = [...kMeant, ...kLooking, "undo", "back", "before", "stop", "cancel", "and"] as const;
  const isSaid = (clause: readonly Token[]) =>
    clause.every((token) => token.sign || isAny(token, parts)) && clause.some((token) => isAny(token, said));
  const rest = sentence.clauses.filter((clause) => !isSaid(clause)).flat();
  const isAll = rest.length === sentence.tokens.length;
  return !sentence.isQuestion && !isAll && !sentence.wants(rest, asks) && !sentence.namesIn(rest);
}

function stop(sentence: Utterance): ChatIntent | undefined {
  const { text, situation } = sentence;
  if (kOther.test(text) || (situation.planWaits && sentence.speaksOf([...kKinds, "subfolders"])))
    return undefined;
  const first = firstWord(sentence);
  const isOneClause = isApart(sentence, kInStop, ["stop", "cancel"]);
  const isStop = sentence.tokens.some(
    (token) => isAny(token, ["stop", "cancel"]) && (token === first || isOneClause || isHangul(token.text)),
  );
  const refusesAll = sentence.refuses("sort", "put") && !sentence.has(...kMeant);
  if (goesOn(sentence)) return undefined;
  if (text.length > kLongestStop || !(isStop || refusesAll)) return undefined;
  if (!sentence.isOnly(kInStop) && (!first || kNo.test(first.text) || !isOneClause)) return undefined;
  // In French one word cancels a plan, and undoes what was done.
  if (sentence.has("undo") && !(situation.planWaits && sentence.has("cancel"))) return undefined;
  return { intent: "help", stop: true, cancelPlan: sentence.has("cancel") };
}

// "Non merci", typed below an English page: a plan that is refused doesn't wait on.
function refusalElsewhere({ text, tokens, situation }: Utterance): ChatIntent | undefined {
  if (!situation.planWaits || !tokens.every((token) => token.sign || isUnknown(token))) return undefined;
  const readings = knownLanguages().map((language) => stop(utteranceOf(text, { ...situation, language })));
  return readings.find((wish) => wish);
}

function wishOf(sentence: Utterance): ChatIntent {
  const isAboutApp =
    sentence.has("own") &&
    !sentence.has(...kLooking, "files", "folder", ...kKinds) &&
    !sentence.folder.folderHint;
  if (sentence.asks() || isAboutApp) return { intent: "help", about: topicOf(sentence) };
  const wishes = [rule, undo, find, change, fileName];
  for (const read of wishes) {
    const wish = read(sentence);
    if (wish) return wish;
  }
  const isName = (token: Token) => token === sentence.tokens.at(-1) && /^\p{L}+$/u.test(token.text); // "Thanks Berta"
  const isPolite = sentence.has("polite", "agree") && sentence.isOnly(["polite", "agree", "small"], isName);
  const asks = sentence.isQuestion || sentence.text.length <= kLongestName; // "is this free"
  return { intent: "help", ...(isPolite ? { isPolite } : asks && { about: topicOf(sentence) }) };
}

function rule(sentence: Utterance): ChatIntent | undefined {
  if (sentence.has(...kLooking)) return undefined;
  const isNew =
    sentence.situation.afterFind ||
    sentence.folder.folderPlace ||
    (sentence.has("new") && (sentence.has("sort", "put") || sentence.folder.folderHint));
  return sentence.has("rule") || (sentence.has("always") && isNew) ? { intent: "rule" } : undefined;
}

// "Restore a bit of order on my desktop" asks for a sort. But "undo this order" doesn't, nor "restore the old order".
const kOnlyUndoes =
  /^(?:un-?do|revert|roll|reverse|rückgängig|widerruf|annul|défai|des?h[ae]|revier|撤|取消)|취소/iu;

const wantsOrder = (sentence: Utterance) =>
  sentence.has("order") &&
  !sentence.has("before") &&
  !sentence.tokens.some((token) => token.parts.has("undo") && kOnlyUndoes.test(token.text));

// From two on.
const kNumbers = [
  /(?<!\p{L})(?:two|both|zwei|beiden?|dos|amb[oa]s|deux)(?!\p{L})|[两兩二]|(?<!\p{L})두(?= ?[번개건])/iu,
  /(?<!\p{L})(?:three|drei|tres|trois)(?!\p{L})|三|(?<!\p{L})세(?= ?[번개건])/iu,
  /(?<!\p{L})(?:four|vier|cuatro|quatre)(?!\p{L})|四|(?<!\p{L})네(?= ?[번개건])/iu,
  /(?<!\p{L})(?:five|fünf|cinco|cinq)(?!\p{L})|五|다섯/iu,
];

// "Put the two files back" counts no changes.
const kFileWord = /(?<!\p{L})files?(?!\p{L})|datei|archivo|fichero|fichier|파일|文件|檔案/iu;

function changesIn(text: string): number | undefined {
  if (kFileWord.test(text)) return undefined;
  const word = kNumbers.findIndex((number) => number.test(text));
  return word < 0 ? Number(/[1-9]\d?/.exec(text)?.[0]) || undefined : word + 2;
}

function undo(sentence: Utterance): ChatIntent | undefined {
  const { situation } = sentence;
  if (wantsOrder(sentence)) return undefined;
  // "Undo what you did to the photos" is about some files only.
  const isSome = sentence.tokens.some((token) => isAny(token, kKinds)) && !sentence.namesFolder;
  const isPlain = sentence.isOnly(kInUndo) && !isSome;
  const returns =
    sentence.has("back", "before") &&
    (sentence.has("put") ||
      (!sentence.has("sort", "names") && (isPlain || (sentence.has("before") && !situation.planWaits))));
  const blames = sentence.has("you") && sentence.has("wrong") && !situation.planWaits;
  if (!sentence.has("undo") && !returns && !blames) return undefined;
  // "Where are my files? Undo that", but not "Restore my letter, I can't find it"
  if (!isPlain && sentence.has(...kLooking) && sentence.lostNames().length > 0) return undefined;
  // "Put the shopping list back", but not "That was a bad idea, put it back"
  const said = sentence.clauses.filter((clause) => sentence.wants(clause, ["undo", "back", "before", "put"]));
  const [term] = sentence.isOnly([...kInUndo, ...kKinds]) ? [] : sentence.lostNames(said.flat());
  const complaint = sentence.has("wrong");
  const changes = isPlain ? changesIn(sentence.text) : undefined;
  return { intent: "undo", isPlain, complaint, changes, ...(term && { term, undoes: sentence.has("undo") }) };
}

function find(sentence: Utterance): ChatIntent | undefined {
  const isLost =
    (sentence.has("lost") && !(sentence.has("sort") && sentence.folder.folderHint)) ||
    (sentence.has("find") && !sentence.has("sort", "rename", "folders") && !groups(sentence));
  if (!isLost || sentence.has("copies")) return undefined;
  const [term = "", ...others] = sentence.lostNames();
  if (!term && sentence.has("own", "rule")) return { intent: "help" };
  return { intent: "find", term, isPlain: others.length === 0 };
}

const kLongestName = 60; // Characters.

// The answer to "What is it called?"
function fileName(sentence: Utterance): ChatIntent | undefined {
  const { text, situation } = sentence;
  if (!situation.afterNameQuestion || sentence.isQuestion || text.length > kLongestName) return undefined;
  return { intent: "find", term: sentence.lostNames()[0] ?? text.replace(/[.!]+$/, "") };
}

// What changes a plan has one of these in it: "I'll be back in five minutes" doesn't.
const kOfFiles: Parts = [
  ...kMeant.filter((part) => part !== "put"),
  ...(["folder", "loose", "by", "desktop", "downloads"] as const),
];

const kInDatedNames: Parts = [...kAround, ...kKinds, ...kDates, "rename", "names", "put", "by"];

// "There are too many folders in Documents, merge them" is about those that are there.
const kTheirFolders =
  /^(?:(?:too many|zu viele|viele|trop de) )?(?:folders|ordner|carpetas|dossiers)$|太多|너무 많/iu;

const groups = (sentence: Utterance) => sentence.has("by", "into") && sentence.has(...kCriteria);

function change(sentence: Utterance): ChatIntent | undefined {
  const { planWaits, isStopped } = sentence.situation;
  const options = optionsOf(sentence);
  // "Put the date into the names", "rename them, put the date first"
  const isNaming = options.rename === true && (!sentence.has("rename") || sentence.isOnly(kInDatedNames));
  const sorts =
    sentence.has("sort") &&
    !(options.duplicates && sentence.sortsCopies) &&
    !(isNaming && sentence.has("wrong")); // "The names are a mess"
  const speaksOfFiles =
    sentence.speaksOf(kOfFiles) || (sentence.has("put") && sentence.has("into")) || sentence.refuses("put");
  const puts =
    ((sentence.has("put") && !sentence.onlySetsAside) || sentence.folder.folderPlace) &&
    !isNaming &&
    (speaksOfFiles || sentence.isOnly(kInSort));
  const moves =
    sorts ||
    (sentence.has("folders") && !sentence.onlySetsAside) ||
    puts ||
    (groups(sentence) && !options.rename);
  if (sentence.renamesFolder) return { intent: planWaits ? "sort" : "help", options: {}, isPlain: false };
  const isWish = moves || options.rename === true || options.duplicates === true;
  // "And the documents?", "My downloads are out of control"
  const isAboutFolder =
    (sentence.namesFolder ||
      (sentence.folder.folderHint !== undefined && sentence.isOnly([...kOnlyFolder, ...kCriteria]))) &&
    (planWaits || sentence.has("and") || !sentence.isQuestion);
  const isAsked = sentence.isQuestion && !sentence.has("polite"); // But "Could you leave the PDFs there?"
  const isAboutPlan = (planWaits || isStopped) && !isAsked && speaksOfFiles && !sentence.isOnly(kAround);
  if (!isWish && !isAboutFolder && !isAboutPlan) return undefined;

  const isAboutFolders =
    !planWaits &&
    sentence.tokens.some((token) => token.parts.has("folders") && kTheirFolders.test(token.text));
  const onlyCopies =
    options.duplicates === true && !moves && !options.rename && !(planWaits && sentence.has("only"));
  return {
    intent: options.rename && !moves && !options.duplicates ? "rename" : "sort",
    isPlain:
      (isWish || isAboutFolder) &&
      !isAboutFolders &&
      sentence.isOnly(wantsOrder(sentence) ? [...kInSort, "undo", "back"] : kInSort),
    options,
    intoFolders: moves || options.duplicates === true,
    onlyCopies,
    wholeFolder:
      !sentence.has("put") &&
      !sentence.tokens.some(({ name }) => name === "file") &&
      (sentence.has("sort") || !sentence.folder.folderPlace),
    standsAlone: sentence.has("sort") && !sentence.has("only"),
  };
}

// What is not mentioned stays absent, so that a refinement keeps the earlier choice.
function optionsOf(sentence: Utterance): Partial<SortOptions> {
  const said = {
    rename: sentence.says("rename") ?? sentence.says("names") ?? (sentence.addsDate() || undefined),
    duplicates: sentence.says("copies"),
    subfolders: sentence.says("loose") ? false : sentence.says("subfolders"),
  };
  return Object.fromEntries(Object.entries(said).filter(([, on]) => on !== undefined));
}

// What a wish says about new names for the files of a folder.
export function readNaming(wish: string, folderName?: string, language?: Locale) {
  const folderNames = folderName ? [folderName] : [];
  const sentence = utteranceOf(wish, { language, folderName, folderNames, isInFolder: true });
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

// Whether a wish asks for new names, of some files at least, where no model has said.
export async function wantsNewNames(wish: string, folderName: string): Promise<boolean> {
  const sentence = await inItsLanguage(wish, { folderName, folderNames: [folderName], isInFolder: true });
  return sentence.has("rename", "names") || sentence.addsDate();
}

// The folders that a wish names, by paths or names. A word that only means some files is none: "new photos".
export async function foldersNamedIn(wish: string, folderNames: readonly string[]): Promise<string[]> {
  const sentence = await inItsLanguage(wish, { folderNames });
  const { folderHint, folderPlace, moreFolders = [] } = sentence.folder;
  return folderHint && (folderPlace || sentence.namesFolder) ? [folderHint, ...moreFolders] : [];
}

// It may be in another language than the window.
async function inItsLanguage(wish: string, situation: Situation): Promise<Utterance> {
  const languages = [locale.current, ...locales.map(({ code }) => code)];
  await Promise.all(languages.map(loadWords));
  const readings = languages.map((language) => {
    const sentence = utteranceOf(wish, { ...situation, language });
    return { sentence, unknown: sentence.tokens.filter(isUnknown).flatMap(({ text }) => [...text]).length };
  });
  return readings.reduce((best, other) => (other.unknown < best.unknown ? other : best)).sentence;
}
