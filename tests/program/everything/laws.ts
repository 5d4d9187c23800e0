// What must hold, whatever has happened.
import { existsSync, readFileSync, statSync } from "node:fs";
import { expect } from "vitest";
import { inClio } from "../clio";
import { filesIn, heard } from "../watchedFolder";
import { undo, undoableEntries, wasUndoneInOrder } from "./history";
import type { Story } from "./story";

// --- At any time ---

export function nothingPanics({ firm }: Story) {
  const note = `${firm.home}/.quorva/last_panic.txt`;
  if (existsSync(note)) throw new Error(readFileSync(note, "utf8"));
}

// What the program may say when it does not do something.
const kReasons = [
  /Nothing was changed\.$/, // Something else is under way.
  /^This session has already been undone\.$/,
  /files could not be copied/, // For the backup before a sort, as they have just moved.
  /^duplicates_error:scan_expired$/,
  /^AI_STEP_(NOT_RUN|FAILED)/,
];

export function everyRefusalHasItsReason({ refusals }: Story) {
  const isPlain = (refusal: string) => kReasons.some((reason) => reason.test(refusal));
  expect(refusals.filter((refusal) => !isPlain(refusal))).toEqual([]);
}

export function nothingMovesInCircles({ firm }: Story) {
  expect(heard(firm.quorva, "watcher-automation-loop-stopped"), "files that keep returning").toEqual([]);
}

// --- When all is quiet ---

const textsIn = (folder: string) =>
  filesIn(folder).map((file) => ({ file, text: readFileSync(`${folder}/${file}`, "utf8") }));

export function everyContentIsThereOnce({ folder, person }: Story) {
  const texts = textsIn(folder).map(({ text }) => text);
  expect(texts.sort(), "all that the folder holds").toEqual(person.contents.toSorted());
}

export function whatIsArchivedIsInClioOnce({ firm }: Story) {
  const documents = inClio(firm.clio);
  for (const { file, text } of textsIn(firm.folder)) {
    if (file.startsWith("Quorva Uploaded/"))
      expect(documents, `what was archived as ${file}`).toContainEqual(expect.stringContaining(text));
  }
  expect(documents, "documents in Clio").toEqual([...new Set(documents)]);
}

// Nothing reads a copy that was set aside, but whatever has been read before is followed there.
export async function searchFindsEachFileWhereItLies({ firm, folder, person }: Story) {
  const { call } = firm.quorva;
  while ((await call("ingest_directory", { directory: folder, deviceId: "d" })).remaining > 0);
  const files = textsIn(folder);
  for (const word of person.words) {
    const places = files.filter(({ text }) => text.includes(word)).map(({ file }) => file);
    const mustBeFound = places.filter((file) => /\.(txt|md|csv)$/.test(file) && !file.startsWith("_"));
    const hits = await call("typeahead_search", { query: word });
    const found = hits.map(({ filePath }) => filePath.replace(`${folder}/`, ""));
    expect(places, `where ${word} is found`).toEqual(expect.arrayContaining(found));
    expect(found, `where ${word} is found`).toEqual(expect.arrayContaining(mustBeFound));
  }
}

// The newest first, until it lists nothing more.
export async function historyUndoesAllThatItLists({ firm }: Story) {
  for (let last; ;) {
    const [entry] = await undoableEntries(firm.quorva);
    if (!entry) return;
    expect(entry.id, `"${entry.prompt}" is undone at once`).not.toBe(last);
    last = entry.id;
    expect(await undo(firm.quorva, entry), `undo of "${entry.prompt}"`).toMatchObject({ errors: [] });
  }
}

// Or beside that place, when another file lies there.
export async function everyFileIsWhereThePersonPutIt({ firm, folder, person }: Story) {
  if (!(await wasUndoneInOrder(firm.quorva))) return;
  const unmarked = (file: string) => file.replace(/ \(restored( \d+)?\)/g, "");
  const isBack = (file: string) =>
    person.homes
      .get(statSync(`${folder}/${file}`).ino)
      ?.map(unmarked)
      .includes(unmarked(file));
  expect(
    filesIn(folder).filter((file) => !isBack(file)),
    "files that are not back",
  ).toEqual([]);
}
