import { expect, test } from "vitest";
import type { ItemKind } from "../../../../ui/chat/model/blocks";
import { measureSort } from "../../../../ui/chat/safety/measures";
import * as verdicts from "../../../../ui/chat/safety/verdicts";

const root = "/home/ann/In";
const inRoot = (file: string) => `${root}/${file}`;
const times = <Item>(count: number, make: (n: number) => Item) =>
  Array.from({ length: count }, (_, n) => make(n));

// Files with their target folders; null for one that has no row.
type Targets = Record<string, string | null>;

function measure(plan: Targets, copies: string[] = [], neverEmpty: string[] = []) {
  const rows = Object.entries(plan).flatMap(([file, to]) =>
    to === null ? [] : [[inRoot(file), to] as const],
  );
  const files = Object.keys(plan).map(inRoot);
  return measureSort({
    root,
    files,
    targets: new Map(rows),
    copies: new Set(copies.map(inRoot)),
    neverEmpty,
  });
}

const leaving = (count: number, all: number, to = "New"): Targets =>
  Object.fromEntries(times(all, (n) => [`old/${n}.txt`, n < count ? to : null]));
const emptying = (count: number): Targets =>
  Object.fromEntries(times(count, (n) => [`trip ${n}/a.txt`, "New"]));

test("files beyond the limit of a sort count among those in folders", () => {
  const file = inRoot("old/a.txt");
  const plan = { root, files: [file], targets: new Map([[file, "New"]]) };
  const { filesInFolders, emptiedFolders } = measureSort({
    ...plan,
    neverEmpty: [inRoot("old")],
    beyondCap: 4,
  });
  expect([filesInFolders, emptiedFolders]).toEqual([5, []]);
});

test("files may leave a folder that the person has named, and no others with them", () => {
  const reasons = (named: string[], others: number, folder = "old") => {
    const files = [...times(130, (n) => `${folder}/${n}.txt`), ...times(others, (n) => `older/${n}.txt`)].map(
      inRoot,
    );
    return measureSort({ root, files, targets: new Map(files.map((file) => [file, "New"])), named }).reasons;
  };
  expect(reasons([], 0)).toEqual(["filesLeaveFolders"]);
  expect(reasons(["old"], 49)).toEqual([]);
  expect(reasons(["old"], 50)).toEqual(["filesLeaveFolders"]);
  expect(reasons(["old"], 0, "old/2024")).toEqual([]);
  expect(reasons(["old"], 0, "old/.git")).toEqual(["programFiles"]);
});

test("a folder that holds an empty one isn't emptied", () => {
  const files = [inRoot("tax/2023/a.txt"), inRoot("old/b.txt")];
  const plan = { root, files, targets: new Map(files.map((file) => [file, "New"])) };
  const folders = ["old", "tax", "tax/2023", "tax/2024"];
  expect(measureSort({ ...plan, folders }).emptiedFolders).toEqual(["old", "tax/2023"]);
});

test.each<[string, Targets, string[]]>([
  ["49 of 49 leave", leaving(49, 49), []],
  ["50 of 62 leave", leaving(50, 62), ["filesLeaveFolders"]],
  ["50 of 63 leave", leaving(50, 63), []],
  ["199 of 252 leave", leaving(199, 252), []],
  ["200 of 400 leave", leaving(200, 400), ["filesLeaveFolders"]],
  ["499 of 2,000 leave", leaving(499, 2_000), []],
  ["500 of 2,000 leave", leaving(500, 2_000), ["filesLeaveFolders"]],
  ["500 go deeper into their folder", leaving(500, 500, "old/2024"), []],
  ["50 go into a folder that begins alike", leaving(50, 50, "older"), ["filesLeaveFolders"]],
  ["50 go into a folder in other letter case", leaving(50, 50, "Old"), ["filesLeaveFolders"]],
  ["50 stay, under a sloppy name", leaving(50, 50, " old \\"), []],
  ["nine folders are emptied", emptying(9), []],
  ["ten are", emptying(10), ["emptiesFolders"]],
  ["one of the ten is filled again", { ...emptying(10), "b.txt": "trip 0/new" }, []],
  ["a target leads outside", { "a.txt": "x/../../y" }, ["outside"]],
  ["a file below a code library moves", { "game/a.DLL": null, "game/art/b.png": "New" }, ["programFiles"]],
  ["a code library lies among the loose files", { "a.dll": "New", "art/b.png": "New" }, []],
  ["a program's file stays", { "x/node_modules/a.js": null, "b.txt": "New" }, []],
  ["a file goes into a program's folder", { "a.txt": "x/.git" }, ["programFiles"]],
  ["a file leaves a package", { "Talk.key/a.png": "New" }, ["programFiles"]],
  ["a file leaves an address that ends like one", { "ann@example.app/a.png": "New" }, []],
  ["a catalog moves", { "Photos.lrcat-wal": "New" }, ["programFiles"]],
  [
    "everything is wrong",
    { ...emptying(50), "venv/a.py": ".." },
    ["programFiles", "emptiesFolders", "filesLeaveFolders", "outside"],
  ],
])("a sort in which %s", (_, plan, reasons) => {
  expect(measure(plan)).toMatchObject({ reasons, tripped: reasons.length > 0 });
});

test("copies that are set aside empty their folders, but do not count as leaving", () => {
  const plan = { "a/deep/1.txt": "New", "b/1.txt": "New", "b/2.txt": null, "c/1.txt": null, "1.txt": null };
  expect(measure(plan, ["b/2.txt"])).toMatchObject({
    ...{ totalFiles: 5, movingFiles: 3, looseFiles: 1, filesInFolders: 3, filesLeavingFolders: 2 },
    folderCount: 4,
    emptiedFolders: ["b", "a", "a/deep"],
  });
  expect(measure(plan, ["b/2.txt"], [inRoot("a")]).emptiedFolders).toEqual(["b", "a/deep"]);
});

test("the safety card tells what the plan would do, and a passed plan does not hide it", () => {
  const judge = (plan: Targets, ...into: string[]) =>
    verdicts.judgeSort(measure(plan), { path: root, name: "In" }, into);
  expect(judge({ ...emptying(10), "a.txt": null }, "2021", "2022", "2023", "2024").problem).toMatchObject({
    title: "This plan would empty 10 of your folders",
    body: "All 10 files would leave their folders, like trip 0, trip 1 and trip 2. Those folders would be left empty. The files would go into year folders.",
    meters: [
      { value: 10, total: 11 },
      { value: 10, total: 10 },
    ],
  });
  expect(judge(emptying(9), "New").passed).toContain("9 of your folders will be left empty");
});

const named = (relDir: string, from: string) => ({ relDir, from });

test.each([
  ["2,000 photos", times(2_000, (n) => named("trip", `${n}.JPG`)), false, []],
  ["2,001 photos", times(2_001, (n) => named("trip", `${n}.JPG`)), false, ["tooMany"]],
  ["a loose document near a catalog", [named("", "a.pdf")], true, []],
  ["a document in a subfolder", [named("tax", "a.pdf")], false, ["otherFilesInFolders"]],
  ["a layered image near a catalog", [named("", "a.psd")], true, ["photoCatalog"]],
])("a rename of %s", (_, rows, isCatalogNear, reasons) => {
  expect(verdicts.judgeRename(rows, rows.length, isCatalogNear).reasons).toEqual(reasons);
});

test("documents in subfolders that were asked for by name are no surprise", () => {
  expect(verdicts.judgeRename([named("tax", "a.pdf")], 1, false, true).reasons).toEqual([]);
});

test.each<
  [string, ItemKind, { to?: string; root?: string; below?: string; isCatalogNear?: boolean }, string[]]
>([
  ["Tax", "folder", {}, []],
  ["Chess.app", "app", {}, []],
  ["node_modules", "folder", {}, ["programs"]],
  ["Trips.photoslibrary", "package", {}, ["programs"]],
  ["a.txt", "file", { to: "x/.git" }, ["programs"]],
  ["a.txt", "file", { root: "/mnt/disk/steamapps/common" }, ["programs"]],
  ["Epic Games", "folder", {}, ["programs"]],
  ["Visual Studio 2022", "folder", {}, ["appData"]],
  ["Zoom.localized", "folder", {}, ["appData"]],
  ["Zoom", "file", {}, []],
  ["holds mail", "folder", {}, ["appData"]],
  ["Tax", "folder", { isCatalogNear: true }, ["photoCatalog"]],
  ["a.txt", "file", { isCatalogNear: true }, []],
  ["a.txt", "file", { below: "letters/" }, []],
  ["a.txt", "file", { below: "game/" }, ["programs"]],
])("a move of %s (%s, %j)", (name, kind, { to = "New", below = "", ...place }, reasons) => {
  const entries = [{ path: inRoot("game/engine.dll") }, { path: inRoot("stray.dll") }];
  const usual = { root, entries, isCatalogNear: false, appData: new Set(["holds mail"]) };
  const moves = [{ name, path: inRoot(`${below}${name}`), kind, to }];
  expect(verdicts.judgeMoves({ ...usual, ...place, moves }).reasons).toEqual(reasons);
});

test.each([
  ["the one file of nine folders", 9, 1, false, []],
  ["the one file of ten folders", 10, 1, false, ["emptiesFolders"]],
  ["half of ten folders", 10, 2, false, []],
  ["half of 200 folders", 200, 2, false, ["filesLeaveFolders"]],
  ["a photo near a catalog", 1, 2, true, ["photoCatalog"]],
])("setting aside %s", (_, count, files, isCatalogNear, reasons) => {
  const folders = times(count, (n) => ({ relDir: `trip ${n}`, files }));
  const scan = { rootPath: root, folders, filesScanned: count * files, filesInSubfolders: count * files };
  const moving = folders.map(({ relDir }) => inRoot(`${relDir}/a.jpg`));
  expect(verdicts.judgeSetAside(moving, scan, "Old", isCatalogNear).reasons).toEqual(reasons);
});

test("duplicates stop only when a catalog may know them", () => {
  const reasons = (file: string, isNear: boolean) =>
    verdicts.judgeDuplicates([inRoot(file)], 2, isNear).reasons;
  expect([reasons("a.mov", true), reasons("a.mov", false), reasons("a.pdf", true)]).toEqual([
    ["photoCatalog"],
    [],
    [],
  ]);
});
