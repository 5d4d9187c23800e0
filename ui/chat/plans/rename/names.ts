// The new names of a rename: a date in front, or those that the agent proposes.
import type { FileMetadata } from "../../../generated/commands";
import { nameOf } from "../../../lib/paths";
import type { DateFormat, DateSource, GivenName } from "../../model/blocks";
import { byName, relativeFolder } from "../../model/folders";
import type { Media } from "../../requests/reader";
import { extensionOf, isPhoto, isVideo, programFileTest } from "../../safety/fileKinds";
import { locale } from "../../../text/language.svelte";
import { nameOrder } from "../../../text/nameOrder";
import { numbered, safeFileName, safeName } from "../live/safeName";

export const kDateFormats: DateFormat[] = ["YYYY-MM-DD", "DD-MM-YYYY", "MMMM D, YYYY"];

export type Day = readonly [year: number, month: number, day: number];
type File = Pick<
  FileMetadata,
  "path" | "name" | "createdAt" | "modifiedAt" | "exifDatetimeOriginal" | "belongsTo"
>;
type Named = Pick<File, "path" | "name" | "belongsTo"> & { isFolder?: boolean };

export interface RenameRow {
  sourcePath: string;
  relDir: string;
  from: string;
  to: string;
  date?: Day;
  fileDate?: boolean; // The file's own date stood in for the date taken.
  isFolder?: boolean | undefined;
  goesWith?: string; // The file to which it belongs.
}

export interface RenameBuild {
  rows: RenameRow[];
  candidates: readonly Named[];
  alreadyDated: number;
  noDate: number;
  numbered: number;
}

export interface Dating {
  source: DateSource;
  format: DateFormat;
  media?: Media | undefined;
}

export function buildDateNames(
  root: string,
  files: readonly File[],
  { source, format, media }: Dating,
): RenameBuild {
  const isProgramFile = programFileTest(
    root,
    files.map(({ path }) => path),
  );
  const compare = nameOrder();
  const candidates = files
    .filter(
      ({ name, path, belongsTo }) =>
        !belongsTo && !name.startsWith(".") && !isProgramFile(path) && isWanted(name, media),
    )
    .map((file) => ({ ...file, relDir: relativeFolder(file.path, root) }))
    .sort((a, b) => compare(a.relDir, b.relDir) || compare(a.name, b.name));
  const taken = new Set(files.map(({ path, name }) => `${relativeFolder(path, root)}/${name}`));
  const build: RenameBuild = { rows: [], candidates, alreadyDated: 0, noDate: 0, numbered: 0 };

  for (const file of candidates) {
    const { name: from, relDir } = file;
    const shot = source === "taken" ? dateTaken(file) : undefined;
    const date = shot ?? fileDate(file);
    if (!date || beginsWith(from, date)) {
      ++build[date ? "alreadyDated" : "noDate"];
      continue;
    }
    const wanted = safeFileName(`${writeDate(date, format)} ${from}`, from);
    let to = wanted;
    for (let number = 2; taken.has(`${relDir}/${to}`) && number < 1_000; ++number)
      to = numbered(wanted, number);
    if (!to || taken.has(`${relDir}/${to}`)) continue;
    taken.add(`${relDir}/${to}`);
    if (to !== wanted) ++build.numbered;
    build.rows.push({ sourcePath: file.path, relDir, from, to, date, fileDate: source === "taken" && !shot });
  }
  build.rows.push(...editsOf(build.rows, files));
  return build;
}

// Edits of photos and the like, which go along.
function editsOf(rows: readonly RenameRow[], files: readonly Named[]): RenameRow[] {
  const renamed = new Map(rows.map((row) => [row.sourcePath, row]));
  return files.flatMap(({ path: sourcePath, name: from, belongsTo }) => {
    const owner = renamed.has(sourcePath) ? undefined : renamed.get(belongsTo ?? "");
    return owner
      ? { sourcePath, relDir: owner.relDir, from, to: nameBeside(from, owner), goesWith: owner.sourcePath }
      : [];
  });
}

// "a.jpg.xmp" and "a.xmp" go by the name of "a.jpg".
function nameBeside(name: string, { from, to }: RenameRow): string {
  const stem = (file: string) => (name.startsWith(from) ? file : file.replace(/\.[^.]*$/, ""));
  return stem(to) + name.slice(stem(from).length);
}

export type Unusable =
  "notFound" | "duplicate" | "protected" | "invalid" | "unchanged" | "extension" | "taken";

export function buildGivenNames(root: string, files: readonly Named[], names: readonly GivenName[]) {
  const isProgramFile = programFileTest(
    root,
    files.map(({ path }) => path),
  );
  const below = ({ path, name }: Named) => plainPath(`${relativeFolder(path, root)}/${name}`);
  const find = byName(
    files.filter(({ name }) => !name.startsWith(".")),
    below,
  );
  const places = new Set(files.map(below));
  const promised = new Set<string>();
  const candidates = new Set<Named>();
  const rows: RenameRow[] = [];

  function take({ from, to: wanted }: GivenName): Unusable | undefined {
    const file = find(plainPath(from));
    if (!file) return "notFound";
    if (candidates.has(file)) return "duplicate";
    if (isProgramFile(file.path)) return "protected";
    candidates.add(file);
    // Models also list the names that they leave, and type both alike, if not as they are.
    if ([file.name, nameOf(plainPath(from))].includes(wanted)) return "unchanged";
    const to = file.isFolder ? safeName(wanted) : safeFileName(wanted, file.name);
    if (!to || /[/\\]/.test(wanted)) return "invalid";
    if (to === file.name) return "unchanged";
    if (!file.isFolder && extensionOf(to) !== extensionOf(file.name)) return "extension";
    const place = below({ ...file, name: to });
    if (promised.has(place)) return "taken";
    promised.add(place);
    const { path: sourcePath, name, isFolder } = file;
    rows.push({ sourcePath, relDir: relativeFolder(sourcePath, root), from: name, to, isFolder });
    return undefined;
  }

  const refused = names.flatMap((name) => {
    const why = take(name);
    return why ? [{ ...name, why }] : [];
  });
  // A name is free once the file that has it gets another one: two can swap theirs.
  const placeOf = ({ sourcePath: path }: RenameRow, name: string) => below({ path, name });
  function blocked(): RenameRow | undefined {
    const leaving = new Set(rows.map((row) => placeOf(row, row.from)));
    return rows.find((row) => {
      const place = placeOf(row, row.to);
      return places.has(place) && !leaving.has(place);
    });
  }
  for (let row = blocked(); row; row = blocked()) {
    rows.splice(rows.indexOf(row), 1);
    refused.push({ from: row.from, to: row.to, why: "taken" });
  }
  rows.push(...editsOf(rows, files));
  return { rows, candidates: [...candidates], alreadyDated: 0, noDate: 0, numbered: 0, refused };
}

export function plainPath(path: string): string {
  return path
    .split("/")
    .filter((name) => name !== "" && name !== ".")
    .join("/");
}

export function writeDate(date: Day, format: DateFormat): string {
  const [year, month, day] = date;
  if (format === "MMMM D, YYYY") {
    const inWords = new Intl.DateTimeFormat(locale.current, { dateStyle: "long" });
    return inWords.format(new Date(year, month - 1, day));
  }
  return (format === "YYYY-MM-DD" ? digitsOf(date) : digitsOf(date).reverse()).join("-");
}

// Cameras, phones and messengers write the day into the name, and some of them into nothing else:
// "IMG-20250303-WA0001.jpg".
export function dateTaken({ name, exifDatetimeOriginal = "" }: Partial<File> & Named): Day | undefined {
  const recorded = /^\s*(\d{4})[:\-./](\d{1,2})[:\-./](\d{1,2})/.exec(exifDatetimeOriginal);
  const inName = isWanted(name, "both")
    ? /(?<!\d)(\d{4})([-_.]?)(\d\d)\2(\d\d)(?=\D|\d{6}\D)/.exec(name)
    : null;
  return dayOf(recorded?.slice(1)) ?? dayOf(inName?.toSpliced(2, 1).slice(1));
}

function dayOf(digits: string[] = []): Day | undefined {
  const [year = 0, month = 0, day = 0] = digits.map(Number);
  const isDate = year >= 1900 && year <= 2100 && month >= 1 && month <= 12 && day >= 1 && day <= 31;
  return isDate ? [year, month, day] : undefined;
}

// The core sends seconds as texts, "0" for unknown. A copy counts as created when it was copied, but keeps the time of
// its last change.
function fileDate({ createdAt, modifiedAt }: File): Day | undefined {
  const times = [createdAt, modifiedAt].map(Number).filter((time) => time > 0);
  if (times.length === 0) return undefined;
  const date = new Date(Math.min(...times) * 1_000);
  return [date.getFullYear(), date.getMonth() + 1, date.getDate()];
}

function digitsOf(date: Day): string[] {
  return date.map((part) => String(part).padStart(2, "0"));
}

function beginsWith(name: string, date: Day): boolean {
  const written = kDateFormats.map((format) => writeDate(date, format).toLowerCase());
  const joined = ["", "_", "."].map((joint) => digitsOf(date).join(joint));
  return [...written, ...joined].some((text) => name.toLowerCase().startsWith(text));
}

function isWanted(name: string, media: Media | undefined): boolean {
  return !media || (media !== "video" && isPhoto(name)) || (media !== "photo" && isVideo(name));
}
