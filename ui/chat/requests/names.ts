// Which words of a sentence are names of folders that exist. It is asked once, before any word decides anything: a folder
// may be called "Sort", "By year" or "Please". Such a name counts only where a folder can stand in the sentence.
import { plainName } from "../model/folders";
import { isAny, kActions, kCriteria, kNouns, type Parts } from "./parts";
import { isEastern, isHangul, isEnding, isUnknown, kStandardFolders, type Table, type Token } from "./words";

export interface NamePlace {
  at: number;
  end: number;
  name: string; // As it is called on the disk.
  isNoun?: boolean; // "Invoices": the word may also mean the files.
}

const kWishes: Parts = [...kActions, "undo", "back", "stop", "cancel", "find", "lost", "rule"];
const kWays: Parts = ["by", ...kCriteria];
export const kEach = /(?<!\p{L})(?:each|every|jede|cada|chaque)|每|마다/iu;
const kLinks: Parts = ["in", "from", "into"];
const kAround: Parts = ["polite", "agree", "files", "small", "and", "in", "from", "too", "only", "sort"];

// Every place where one of the names is written, whatever its letter case, accents and blanks. The longest comes first,
// and of equal ones that which is written so on the disk.
function placesOf(names: readonly string[], text: string): NamePlace[] {
  const letters = Array.from({ length: text.length }, (_, at) =>
    Array.from(plainName(text[at]!), () => at),
  ).flat();
  const typed = plainName(text);
  const places = names.flatMap((name) => {
    const plain = plainName(name);
    const found: NamePlace[] = [];
    for (let from = typed.indexOf(plain); plain && from >= 0; from = typed.indexOf(plain, from + 1)) {
      const [at, end] = [letters[from]!, letters[from + plain.length - 1]! + 1];
      if (isWhole(text, at, end, name)) found.push({ at, end, name });
    }
    return found;
  });
  const isWritten = ({ at, end, name }: NamePlace) => Number(text.slice(at, end) === name);
  return places.sort((a, b) => b.end - b.at - (a.end - a.at) || isWritten(b) - isWritten(a));
}

function isWhole(text: string, at: number, end: number, name: string): boolean {
  const isCut = [at, end].some((place) => /[\p{Script=Latin}\d]{2}/u.test(text.slice(place - 1, place + 1)));
  const blanks = (text: string) => text.split(/\s+/).length;
  return (
    !isCut &&
    !(isHangul(text[at]) && isHangul(text[at - 1])) &&
    (isEastern(name) || blanks(text.slice(at, end)) <= blanks(name))
  );
}

// `words`: the sentence as if none of them were a folder.
export function foldersIn(
  text: string,
  names: readonly string[],
  words: readonly Token[],
  tables: readonly Table[],
): NamePlace[] {
  const folders: NamePlace[] = [];
  for (const place of placesOf(names, text)) {
    const { at, end } = place;
    const ending = isHangul(text[end - 1]) ? /^\p{Script=Hangul}*/u.exec(text.slice(end))![0] : ""; // "프로젝트를"
    const isFree = folders.every((other) => other.end <= at || end <= other.at);
    const kind = isFree && isEnding(ending, tables) && kindOf(text, place, words);
    if (kind) folders.push({ ...place, isNoun: kind === "noun" });
  }
  return folders.sort((a, b) => a.at - b.at);
}

function kindOf(
  text: string,
  { at, end, name }: NamePlace,
  words: readonly Token[],
): "name" | "noun" | undefined {
  const inside = words.filter((word) => word.at < end && at < word.at + word.text.length);
  const [first] = inside;
  if (!first || first.name)
    return first?.name === "quoted" && plainName(first.text) === plainName(name) ? "name" : undefined;
  const isCut = (word: Token) =>
    !isUnknown(word) && (word.at < at || word.at + word.text.trimEnd().length > end);
  const isWritten = text.slice(at, end) === name && /^\p{Lu}/u.test(name);
  const isTitle = isWritten && name.includes(" "); // "Pon orden en Nueva carpeta"
  if (inside.some(isCut)) {
    // "정리폴더 정리해줘", "copies in the Old folder", "en la carpeta Común"
    const isJoined =
      /^(?:폴더|文件夹|資料夾)/.test(text.slice(end)) ||
      (isWritten && (/^ folder\b/.test(text.slice(end)) || /(?:carpeta|dossier) $/i.test(text.slice(0, at))));
    const isBeside = isAny(first, kStandardFolders) && !isEastern(name); // "My download folder", but not 사진들
    return isJoined || isTitle || isBeside ? "name" : undefined;
  }
  if (inside.length === 1 && isAny(first, kNouns) && !isAny(first, kActions)) return "noun";

  const others = words.filter((word) => !inside.includes(word));
  const before = others.findLast((word) => word.at < at && !isAny(word, ["small", "files"]));
  const after = others.find((word) => word.at > at);
  const isThing = others.findLast((word) => word.at < at)?.parts.has("these") && !after?.parts.has("folder");
  if (isThing) return undefined; // "Sort these covers"
  const says = (parts: Parts) => inside.some((word) => isAny(word, parts));
  const isProper = isWritten && before !== undefined && !before.sign;
  const isLong = inside.length > 1;
  // "Next New folder by type": the rest makes sense without it, and is about all that lies in one.
  const isSorting = others.some((word) => isAny(word, ["sort", "copies"]));
  const around: Parts = [...kAround, ...kWays, ...(isSorting ? (["put"] as const) : [])];
  const isRestPlain = others.every((word) => word.sign || isAny(word, around));
  const isBehindVerb = before !== undefined && isAny(before, ["sort", "folder", ...kLinks]);
  if (inside.some(isUnknown)) {
    const isBeside =
      isBehindVerb || (isRestPlain && isLong) || !before || before.sign || isAny(before, ["and"]);
    return isBeside || isProper || isEastern(text) || (after && isAny(after, ["sort", "by", "folder"]))
      ? "name"
      : undefined;
  }
  // "Sort the Sort folder": what its words mean must still be said elsewhere.
  const isSaid = [kWishes, kWays].every((kind) => !says(kind) || others.some((word) => isAny(word, kind)));
  if (after?.parts.has("folder")) {
    // "Sort the by year folder", but not 연도별 폴더로, "into folders by year"
    const behind = others.find((word) => word.at > after.at);
    const isWay =
      says(kWays) &&
      isSorting &&
      (!behind || !isAny(behind, ["into", "put"]) || others.some((word) => isAny(word, ["copies"])));
    if (isSaid || isWay)
      return isProper || isEastern(text) || says([...kWishes, ...kWays]) ? "name" : undefined;
  }
  const isIn = isProper && isAny(before!, ["folder", ...kLinks]) && !isAny(before!, ["by"]); // "Alles nach Typ"
  if (says([...kWays, "polite", "agree"])) return isIn ? "name" : undefined;
  // Many are called "New folder". But "into a new folder" makes one, and "new folder for each year" some.
  const isSorted = (isEastern(text) && after?.parts.has("sort")) || before?.parts.has("sort");
  if (says(["folder", "folders"]))
    return (isProper && isTitle) || isSorted || (isRestPlain && !kEach.test(text)) ? "name" : undefined;
  if (before?.parts.has("folder"))
    return isProper || (isSaid && (isLong || says(kWishes))) ? "name" : undefined;
  // "Tidy up My Scans", but not "sort my documents", nor "sort all files"
  const isOther =
    inside.every((word) => isAny(word, ["files", "small"])) || (says(["my"]) && says(kStandardFolders));
  return (isBehindVerb || (isRestPlain && isSaid)) && (isProper || (isLong && !isOther)) ? "name" : undefined;
}
