import { expect, test } from "vitest";
import {
  FileSet,
  notLookedInto,
  reviewPlan,
  rowToSend,
  unreadWarning,
  type LeftFile,
  type ReviewRow,
  type ScannedFile,
  type Wish,
} from "../../../ui/plan/planReview";

const kFolder = "/home/t/in";

const file = (name: string, more: Partial<ScannedFile> = {}): ScannedFile => ({
  name: name.split("/").at(-1)!,
  path: `${kFolder}/${name}`,
  ...more,
});

const row = (name: string, targetFolder: string, more: Partial<ReviewRow> = {}) => ({
  file: name.split("/").at(-1)!,
  targetFolder,
  sourcePath: `${kFolder}/${name}`,
  rename: null,
  reason: null,
  ...more,
});

const byNames: Wish = {
  folder: kFolder,
  prompt: "",
  contentRequired: false,
  allowFilenameOnly: true,
  renameFiles: false,
};

const review = (rows: object[], files: ScannedFile[], wish = byNames, leftInPlace: LeftFile[] = []) =>
  reviewPlan({ newFolders: [], sortingPlan: rows, leftInPlace } as never, files, wish);

test("each row tells which file was planned, also one that is taken in or was planned before", () => {
  const seen = { size: 5, modifiedAt: "1709251200" };
  const earlier = { size: 3, modifiedAt: "1700000000" };
  const rows = [row("new.txt", "A"), row("planned.txt", "A", { fileStamp: earlier }), row("gone.txt", "A")];
  const files = ["new.txt", "planned.txt", "left.txt"].map((name) => file(name, seen));
  const { rows: reviewed } = review(rows, files, byNames, [{ file: "left.txt" }]);
  const sent = reviewed.map((row) => rowToSend(row, "Edited"));
  expect(sent.map(({ file, fileStamp }) => [file, fileStamp])).toEqual([
    ["new.txt", seen],
    ["planned.txt", earlier],
    ["gone.txt", null],
    ["left.txt", seen],
  ]);
});

test("what stays in place can still be taken in, and goes where the plan had it", () => {
  const rows = [row("1.txt", "A"), row("2.txt", "B"), row("3.txt", "B"), row("x/same.txt", "B")];
  const files = ["4.txt", "2023/5.txt", "x/same.txt", "y/same.txt"].map((name) => file(name));
  const leftInPlace = [
    { file: "4.txt", targetFolder: "B" },
    { file: "2023/5.txt", reason: "Already there" },
    { file: "same.txt" }, // Which one?
    { file: "gone.txt", reasonPhrase: { code: "sort.no_answer" as const, facts: {} } },
    { file: "1.txt", sourcePath: `${kFolder}/1.txt` }, // It moves after all.
  ];
  const { rows: reviewed, leftOut } = review(rows, files, byNames, leftInPlace);
  expect(reviewed.slice(4).map((left) => [left.file, left.meantFolder, left.sourcePath])).toEqual([
    ["4.txt", "B", `${kFolder}/4.txt`],
    ["2023/5.txt", undefined, `${kFolder}/2023/5.txt`],
    ["same.txt", undefined, undefined],
    ["gone.txt", undefined, undefined],
  ]);
  expect(leftOut.size).toBe(4);
});

test.each([
  [true, [undefined, "new 2.png", "new 3.txt"]],
  [false, [undefined, undefined, undefined]],
])("new names are wanted: %s; a picture that nobody can read keeps its own", (renameFiles, names) => {
  const files = [file("1.png"), file("2.png", { hasContent: true }), file("3.txt")];
  const rows = files.map(({ name }) => row(name, "A", { rename: `new ${name}` }));
  const { rows: reviewed } = review(rows, files, { ...byNames, renameFiles });
  expect(reviewed.map(({ rename }) => rename)).toEqual(names);
});

test("a picture that was only to get a new name stays when nobody can read it", () => {
  const files = [file("a.png"), file("x/b.png"), file("x/c.png", { hasContent: true })];
  const rows = [
    row("a.png", "", { rename: "Sunset.png" }),
    row("x/b.png", "x", { rename: "Sunrise.png" }),
    row("x/c.png", "x", { rename: "Letter.png" }),
  ];
  const { rows: reviewed, leftOut } = review(rows, files, { ...byNames, renameFiles: true });
  expect(reviewed.map(({ file, reasonPhrase }) => [file, reasonPhrase?.code])).toEqual([
    ["c.png", undefined],
    ["a.png", "sort.unseen"],
    ["b.png", "sort.unseen"],
  ]);
  expect(leftOut.size).toBe(2);
});

test.each<[string, string, Partial<ScannedFile>, boolean]>([
  ["day, place and camera", "2024-05-12 Lisbon, Portugal (Canon EOS R5).jpg", {}, true],
  ["the day in words", "Sonntag, 12. Mai 2024.jpg", {}, true],
  ["the place in another language", "12 mai 2024 à Lisbonne.jpg", {}, true],
  ["the place in other letters", "2024年5月12日 里斯本.jpg", {}, true],
  ["what it was called", "Sea 2024-05-12.jpg", {}, true],
  ["words of the wish", "Holiday 001.jpg", {}, true],
  ["what nobody has seen", "Happy dog on the beach, Lisbon.jpg", {}, false],
  ["a place that isn't recorded", "2024 Paris.jpg", { exifLocationCity: "", exifLocationCountry: "" }, false],
])("a picture without words gets a new name from %s: %s", (_, rename, more, isKept) => {
  const place = { exifLocationCity: "Lisbon", exifLocationCountry: "Portugal" };
  const camera = { cameraMake: "Canon", cameraModel: "Canon EOS R5" };
  const photo = file("sea.jpg", { hasContent: false, ...place, ...camera, ...more });
  const wish = { ...byNames, renameFiles: true, prompt: "Name my holiday photos by date and place" };
  const { rows } = review([row("sea.jpg", "", { rename })], [photo], wish);
  expect(rows[0]!.rename ?? "").toBe(isKept ? rename : "");
});

test("what may still be read is told from what never can be", () => {
  const files = [
    file("unread.pdf", { readinessReason: "not_read" }),
    file("online.pdf", { readinessReason: "cloud_only" }),
    file("read.pdf", { hasContent: true, readinessReason: "extracted_content" }),
    file("locked.pdf", { readinessReason: "read_failed" }),
    file("empty.txt", { readinessReason: "empty_or_too_large" }),
    file("song.mp3", { readinessReason: "unsupported_type" }),
  ];
  const unread = notLookedInto(files);
  expect(files.map(({ name }) => row(name, "")).filter((row) => unread.has(row))).toMatchObject([
    { file: "unread.pdf" },
    { file: "online.pdf" },
  ]);
  const locked = row("locked.pdf", "Locked files");
  expect(
    review([locked], files, { ...byNames, contentRequired: true, allowFilenameOnly: false }).rows,
  ).toMatchObject([{ targetFolder: "Locked files" }]);
});

test("only what nobody has looked into is placed by its name: no picture in which there are no words", () => {
  const unread = { hasContent: false, readiness: "pending", readinessReason: "not_read" } as const;
  const wordless = { hasContent: false, readiness: "unreadable", readinessReason: "read_failed" } as const;
  const files = [file("a.pdf", unread), file("beach.jpg", wordless)];
  const rows = [row("a.pdf", "Work"), row("beach.jpg", "Photos")];
  const { rows: reviewed } = review(rows, files, { ...byNames, contentRequired: true });
  expect(reviewed.map(({ nameOnly }) => nameOnly === true)).toEqual([true, false]);
});

test("a plan of which half was never read is worth a warning", () => {
  const guessed = row("a", "A");
  const unread = new FileSet([file("a")]);
  const byName = row("b", "A", { nameOnly: true });
  const known = row("c", "A");
  expect(unreadWarning([guessed, known], false, unread)).toEqual({ notRead: 1, total: 2, warn: true });
  expect(unreadWarning([guessed, byName, known, known], false, unread).warn).toBe(false);
  expect(unreadWarning([guessed, byName, known, known], true, unread).warn).toBe(true);
  expect(unreadWarning([], true).warn).toBe(false);
});
