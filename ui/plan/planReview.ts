// What becomes of the core's plan before the person sees it. What was placed by name alone is marked.
import type {
  FileContentSignal,
  FileMetadata,
  FileStamp,
  SaidPhrase,
  SentSortingPlan,
  SortingResult,
} from "../generated/commands";
import { folderOf, joinPath, nameOf } from "../lib/paths";
import { kStays, rowKey, type PlanRow } from "./planTree";
import { saysNothing, saysWhatIsRecorded } from "./recordedNames";
import { sentences, t } from "../text/language.svelte";
import { readPrompt } from "./sortPrompt";

// What a scan of the folder tells, and later the index.
export type ScannedFile = Pick<FileMetadata, "path" | "name"> &
  Partial<FileMetadata & FileContentSignal> & { copyOf?: string }; // The file of which it is an exact copy.

export interface ReviewRow extends PlanRow {
  fileStamp?: FileStamp | null;
}

export interface Wish {
  folder: string;
  prompt: string;
  contentRequired: boolean; // What is in the files decides.
  allowFilenameOnly: boolean; // But the person said that names will do.
  renameFiles: boolean;
}

export interface LeftFile {
  file: string;
  reason?: string | null;
  reasonPhrase?: SaidPhrase | null | undefined;
  sourcePath?: string | null | undefined;
  targetFolder?: string | undefined; // Where the planner had it.
  rename?: string | null; // It stays only because this name is a guess.
}

interface Plan {
  rows: ReviewRow[];
  leftInPlace: LeftFile[];
}

export interface ReviewedPlan {
  rows: ReviewRow[];
  leftOut: Set<string>; // Keys of the rows that stay unless the person takes them in.
  photosKept: number; // That nobody can read, and that go by what else is known of them.
}

// `areSignalsKnown`: whether the index could tell what has been read.
export function reviewPlan(
  answer: Pick<SortingResult, "sortingPlan" | "leftInPlace">,
  files: readonly ScannedFile[],
  wish: Wish,
  areSignalsKnown = true,
): ReviewedPlan {
  const plan = dropNewNames(answer, files, wish, areSignalsKnown);
  const { rows, leftOut } = offerLeftInPlace(plan, files, wish);
  const isByContents = wish.contentRequired && areSignalsKnown;
  const marked = isByContents ? markNameOnly(rows, unreadDocuments(files)) : rows;
  const photosKept = isByContents ? files.filter(isPlainPicture).length : 0;
  return { rows: stampRows(marked, files), leftOut, photosKept };
}

// What the core is told when a plan is applied, whoever shows it.
export function rowToSend(row: ReviewRow, targetFolder = row.targetFolder): SentSortingPlan {
  const { file, rename = null, reason = null, sourcePath = null, fileStamp = null } = row;
  return { file, targetFolder, rename, reason, sourcePath, fileStamp };
}

// So that no other file is taken for the one that was planned. The core has stamped its own rows, perhaps days ago.
function stampRows(rows: ReviewRow[], files: readonly ScannedFile[]): ReviewRow[] {
  const find = fileFinder(files);
  return rows.map((row) => {
    const { size, modifiedAt } = (!row.fileStamp && find(row)) || {};
    return size === undefined || !modifiedAt ? row : { ...row, fileStamp: { size, modifiedAt } };
  });
}

// Files by their path; rows without one are known by their name.
export class FileSet {
  readonly #paths: Set<string>;
  readonly #names: Set<string>;

  constructor(files: readonly ScannedFile[]) {
    this.#paths = new Set(files.map(({ path }) => path));
    this.#names = new Set(files.map(({ name }) => name));
  }

  has({ sourcePath, file }: PlanRow): boolean {
    return sourcePath ? this.#paths.has(sourcePath) : this.#names.has(nameOf(file));
  }
}

// They may hold words, and nobody has looked yet.
export function notLookedInto(files: readonly ScannedFile[]): FileSet {
  return new FileSet(
    files.filter(({ hasContent, readinessReason }) => !hasContent && kNotLookedAt.includes(readinessReason)),
  );
}

// Models give new names also when nobody wants them, and make them up for pictures that nobody can read. A file that
// was only to get such a name stays, unless the person takes it. What belongs to a file is called as that one is.
function dropNewNames(
  answer: Pick<SortingResult, "sortingPlan" | "leftInPlace">,
  files: readonly ScannedFile[],
  { folder, prompt, renameFiles }: Wish,
  areSignalsKnown: boolean,
): Plan {
  const find = fileFinder(files);
  const isGuess = (row: SentSortingPlan) => {
    const file = renameFiles && areSignalsKnown && row.rename ? find(row) : undefined;
    return (
      file && isTextless(file) && saysNothing(file.name) && !saysWhatIsRecorded(row.rename!, file, prompt)
    );
  };
  const guessed = new Set(answer.sortingPlan.filter(isGuess).map(rowKey));
  const plan: Plan = { rows: [], leftInPlace: [...(answer.leftInPlace ?? [])] };
  for (const row of answer.sortingPlan) {
    if (!row.rename || (renameFiles && !guessed.has(ownerKey(row)))) {
      plan.rows.push(row);
      continue;
    }
    const { sourcePath, targetFolder, reason } = row;
    const stays = sourcePath && folderOf(sourcePath) === joinPath(folder, targetFolder).replace(/\/$/, "");
    const why = guessed.has(rowKey(row)) && {
      reason: sentences([t("sort.preview.guessedName"), !stays && reason]),
      reasonPhrase: null,
    };
    if (stays) plan.leftInPlace.push({ ...row, ...why });
    else plan.rows.push({ ...row, ...why, rename: null });
  }
  return plan;
}

function markNameOnly(rows: ReviewRow[], unread: readonly ScannedFile[]): ReviewRow[] {
  const files = new FileSet(unread.filter((file) => !hasPhotoFacts(file)));
  return rows.map((row) => (!row.leftInPlace && files.has(row) ? { ...row, nameOnly: true } : row));
}

// Warns when at least half of the files were never read. `isContentOff`: contents decide, but may not be read.
export function unreadWarning(rows: readonly ReviewRow[], isContentOff: boolean, unread = new FileSet([])) {
  const notRead = rows.filter((row) => unread.has(row) || (isContentOff && row.nameOnly === true)).length;
  return { notRead, total: rows.length, warn: rows.length > 0 && notRead / rows.length >= 0.5 };
}

const isDocument = (file: ScannedFile) => isReadable(file) && !isPlainPicture(file);

export function unreadDocuments(files: readonly ScannedFile[]): ScannedFile[] {
  return files.filter((file) => !file.hasContent && isDocument(file));
}

// Photos of the beach, songs, videos: whoever asks for their contents asks in vain.
export function hasNoText(files: readonly ScannedFile[]): boolean {
  return !files.some(isDocument);
}

// What stays in place becomes a row again, left out, so that the person can still take it in.
function offerLeftInPlace(
  { rows, leftInPlace }: Plan,
  files: readonly ScannedFile[],
  { folder, prompt }: Wish,
): { rows: ReviewRow[]; leftOut: Set<string> } {
  const { reviewFolder } = readPrompt(prompt);
  const find = fileFinder(files);
  const keys = new Set(rows.map(rowKey));
  const leftOut = new Set<string>();
  const offered: ReviewRow[] = [];
  for (const { file, reason, reasonPhrase, sourcePath: told, targetFolder, rename } of leftInPlace) {
    const sourcePath = told ?? (find({ file, sourcePath: joinPath(folder, file) }) ?? find({ file }))?.path;
    const key = sourcePath ?? file;
    if (!file || keys.has(key)) continue;
    keys.add(key);
    leftOut.add(key);
    const meantFolder = targetFolder ?? reviewFolder;
    offered.push({
      file,
      targetFolder: kStays,
      leftInPlace: true,
      ...(meantFolder || rename ? { meantFolder } : {}),
      ...(rename ? { rename } : {}),
      ...(reason ? { reason } : {}),
      ...(reasonPhrase ? { reasonPhrase } : {}),
      ...(sourcePath ? { sourcePath } : {}),
    });
  }
  return { rows: [...rows, ...offered], leftOut };
}

const kUnread: readonly unknown[] = ["sort.no_content", "sort.cloud_only", "sort.analysis_off"];

// The key of the file to which it belongs, or else its own.
function ownerKey(row: ReviewRow): string {
  const { code, facts } = row.reasonPhrase ?? {};
  const isCompanion = code === "sort.belongs_to" && row.sourcePath;
  return isCompanion ? joinPath(folderOf(row.sourcePath!), String(facts?.["file"])) : rowKey(row);
}

// The keys of the rows that go and stay with each of these: a photo and its edits, a film and its subtitles.
export function withCompanions(rows: readonly ReviewRow[], keys: Iterable<string>): Set<string> {
  const files = new Map(rows.map((row) => [rowKey(row), ownerKey(row)]));
  const chosen = new Set([...keys].map((key) => files.get(key) ?? key));
  return new Set(rows.map(rowKey).filter((key) => chosen.has(files.get(key)!)));
}

// What is left out after a person has changed some ticks.
export function skippedTogether(
  rows: readonly ReviewRow[],
  before: ReadonlySet<string>,
  after: ReadonlySet<string>,
): Set<string> {
  const left = withCompanions(
    rows,
    [...after].filter((key) => !before.has(key)),
  );
  const taken = withCompanions(
    rows,
    [...before].filter((key) => !after.has(key)),
  );
  return new Set([...after, ...left].filter((key) => !taken.has(key)));
}

// Whether it stays only because nobody has read it, though its name told the planner a folder.
export const isPlacedUnread = ({ leftInPlace, meantFolder, reasonPhrase }: ReviewRow) =>
  Boolean(leftInPlace && meantFolder && kUnread.includes(reasonPhrase?.code));

// A file that was to stay, once the person wants it to move.
export function takenIn({ leftInPlace: _, reason: __, reasonPhrase: ___, ...row }: ReviewRow): ReviewRow {
  return { ...row, targetFolder: row.meantFolder ?? row.targetFolder };
}

// The file that a row means: the one at its path, or the only one of its name.
function fileFinder(files: readonly ScannedFile[]) {
  const byPath = new Map(files.map((file) => [file.path, file]));
  const byName = new Map<string, ScannedFile | undefined>();
  for (const file of files) byName.set(file.name, byName.has(file.name) ? undefined : file);
  return ({ sourcePath, file }: Pick<PlanRow, "sourcePath" | "file">): ScannedFile | undefined =>
    sourcePath ? byPath.get(sourcePath) : byName.get(file);
}

const kScans = new Set("pdf png jpg jpeg jpe jfif tiff tif heic heif webp gif bmp".split(" "));

// The core knows which kinds of files it can read.
const isReadable = ({ readinessReason }: ScannedFile) => readinessReason !== "unsupported_type";

// Of a kind that may hold a picture of a text.
export function isScan(name: string): boolean {
  return kScans.has(extensionOf(name));
}

const kNotLookedAt: readonly unknown[] = ["not_read", "cloud_only", "analysis_disabled", undefined];

// Somebody has looked for words in it and found none, or nobody can: it is no document.
function isPlainPicture({ name, hasContent, readinessReason }: ScannedFile): boolean {
  return !hasContent && isPicture(name) && !kNotLookedAt.includes(readinessReason);
}

const isPicture = (name: string) => isScan(name) && extensionOf(name) !== "pdf";

// Only an image of something, as far as is known.
export function isTextless({ name, hasContent, contentPreview = "" }: ScannedFile): boolean {
  return isScan(name) && !hasContent && contentPreview.trim().length <= 20;
}

function hasPhotoFacts({ exifDatetimeOriginal, cameraMake, cameraModel }: ScannedFile): boolean {
  return Boolean(exifDatetimeOriginal || cameraMake || cameraModel);
}

function extensionOf(name: string): string {
  return name.slice(name.lastIndexOf(".") + 1).toLowerCase();
}
