import { expect, test } from "vitest";
import {
  FileSet,
  notLookedInto,
  reviewPlan,
  rowToSend,
  takenIn,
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
  [true, [null, "new 2.png", "new 3.txt"]],
  [false, [null, null, null]],
])("new names are wanted: %s; a picture that nobody can read keeps its own", (renameFiles, names) => {
  const files = [file("1.png"), file("2.png", { hasContent: true }), file("3.txt")];
  const rows = files.map(({ name }) => row(name, "A", { rename: `new ${name}` }));
  const { rows: reviewed } = review(rows, files, { ...byNames, renameFiles });
  expect(reviewed.map(({ rename }) => rename)).toEqual(names);
});

test("a file whose new name was a guess keeps its own, says so, and can take the new one", () => {
  const files = [
    file("IMG_1.jpg"),
    file("IMG_1.xmp"),
    file("x/b.png"),
    file("x/scan 7.pdf"),
    file("IMG_2.jpg"),
  ];
  const reasonPhrase = { code: "sort.belongs_to", facts: { file: "IMG_1.jpg" } } as const;
  const rows = [
    row("IMG_1.jpg", "", { rename: "Anna.jpg" }),
    row("IMG_1.xmp", "", { rename: "Anna.xmp", reasonPhrase }),
    row("x/b.png", "x", { rename: "Sunrise.png" }),
    row("x/scan 7.pdf", "Bills", { rename: "Water bill.pdf", reason: "A bill" }),
    row("IMG_2.jpg", "", { rename: "2024-05-12 3pm.jpg" }),
  ];
  const { rows: reviewed, leftOut } = review(rows, files, { ...byNames, renameFiles: true });
  const guess = "The new name was a guess: Quorva hasn't seen what is in this file.";
  expect(
    reviewed.map(({ file, targetFolder, rename, reason }) => [file, targetFolder, rename, reason]),
  ).toEqual([
    ["scan 7.pdf", "Bills", null, `${guess} A bill`],
    ["IMG_2.jpg", "", "2024-05-12 3pm.jpg", null],
    ["IMG_1.jpg", "(stays)", "Anna.jpg", guess],
    ["IMG_1.xmp", "(stays)", "Anna.xmp", undefined],
    ["b.png", "(stays)", "Sunrise.png", guess],
  ]);
  expect(leftOut).toEqual(new Set(reviewed.slice(2).map(({ sourcePath }) => sourcePath)));
  expect(reviewed.slice(2).map((left) => rowToSend(takenIn(left)))).toMatchObject([
    { targetFolder: "", rename: "Anna.jpg" },
    { targetFolder: "", rename: "Anna.xmp" },
    { targetFolder: "x", rename: "Sunrise.png" },
  ]);
});

test.each([
  ["Chrismas windw 2025.jpg", "Christmas window 2025.jpg", true],
  ["beach sunset.jpg", "coucher de soleil.jpg", true],
  ["garantee fridge.pdf", "guarantee fridge.pdf", true],
  ["Tax 2023.pdf", "Steuer 2023.pdf", true],
  ["DSC_0101.JPG", "2012-04-08 10h05.JPG", true],
  ["DSC_0101.JPG", "8. April 2012, 14.05 Uhr.JPG", true],
  ["DSC_0101.JPG", "2012년 4월 8일 오후 2시 5분.JPG", true],
  ["DSC_0101.JPG", "Easter eggs.JPG", false],
  ["scan0007.pdf", "Invoice Weber.pdf", false],
  ["20240512_101500.jpg", "Anna.jpg", false],
  ["IMG-20240512-WA0003.jpg", "Anna.jpg", false],
  ["3f2504e0-4f89-11d3-9a0c-0305e82c3301.jpg", "Anna.jpg", false],
])("nobody has seen %s; it can be called %s: %s", (name, rename, isKept) => {
  const { rows } = review([row(name, "A", { rename })], [file(name)], { ...byNames, renameFiles: true });
  expect(rows[0]!.rename).toBe(isKept ? rename : null);
});

test.each<[string, string, Partial<ScannedFile>, boolean]>([
  ["day, place and camera", "2024-05-12 Lisbon, Portugal (Canon EOS R5).jpg", {}, true],
  ["the day in words", "Sonntag, 12. Mai 2024.jpg", {}, true],
  ["the place in another language", "12 mai 2024 à Lisbonne.jpg", {}, true],
  ["the place in other letters", "2024年5月12日 里斯本.jpg", {}, true],
  ["words of the wish", "Holiday 001.jpg", {}, true],
  ["what nobody has seen", "Happy dog on the beach, Lisbon.jpg", {}, false],
  ["a place that isn't recorded", "2024 Paris.jpg", { exifLocationCity: "", exifLocationCountry: "" }, false],
])("a picture without words gets a new name from %s: %s", (_, rename, more, isKept) => {
  const place = { exifLocationCity: "Lisbon", exifLocationCountry: "Portugal" };
  const camera = { cameraMake: "Canon", cameraModel: "Canon EOS R5" };
  const photo = file("IMG_7.jpg", { hasContent: false, ...place, ...camera, ...more });
  const wish = { ...byNames, renameFiles: true, prompt: "Name my holiday photos by date and place" };
  const { rows } = review([row("IMG_7.jpg", "A", { rename })], [photo], wish);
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
