import { expect, test } from "vitest";
import { nameOf } from "../../../../../ui/lib/paths";
import { checkMoves, foldersAsked, type Entry } from "../../../../../ui/chat/plans/moves/checkMoves";

const home = "/home/ann";
const folder = { path: `${home}/Downloads`, name: "Downloads" };
const entry = (way: string, kind: Entry["kind"] = "file"): Entry => ({
  name: nameOf(way),
  way,
  path: `${folder.path}/${way}`,
  kind,
});
const entries = [
  entry("Bills", "folder"),
  entry("Old", "folder"),
  entry("may.pdf"),
  entry("Bills/may.pdf"),
  entry("Bills/2025", "folder"),
  entry("Bills/Café.txt"),
  entry("Bills/June.txt"),
  entry("Bills/june.jpg"),
  entry("Old ", "folder"),
  entry("may.pdf "),
];
const place = { folder, entries, home };

test.each([
  ["may.pdf", "Car", "may.pdf"],
  ["Bills/may.pdf", "Car", "Bills/may.pdf"],
  ["~/Downloads/Bills/may.pdf", "~/Downloads/Car", "Bills/may.pdf"],
  ["Downloads/bills/MAY.pdf", "Downloads/Car", "Bills/may.pdf"],
  ["Bills/2025/", "Old", "Bills/2025"],
  ["Bills/cafe\u0301", "Car", "Bills/Café.txt"],
  ["may.pdf ", "Car", "may.pdf "],
  [" ~/Downloads/Old ", "Car", "Old "],
  ["may.pdf  ", "Car", "missing"], // It may be either.
  ["Bills/june", "Car", "missing"], // Two are called so.
  ["Bills/june.pdf", "Car", "missing"],
  ["~/Documents/may.pdf", "Car", "missing"],
  ["../may.pdf", "Car", "missing"],
  ["_duplicates/may.pdf", "Car", "setAside"],
  ["may.pdf", "Quorva Uploaded/2027-01-01", "reservedFolder"],
  ["may.pdf", "~/Documents", "outside"],
  ["may.pdf", "~/Downloads", "noTarget"],
  ["Bills/2025", "Bills/2025/Old", "intoItself"],
])("%s into %s: %s", (item, to, result) => {
  const { moves, refused } = checkMoves([{ item, to }], place);
  expect([...moves.map(({ way }) => way), ...refused.map(({ problem }) => problem)]).toEqual([result]);
});

test.each([
  ["Old ", "Old "], // A folder that is there keeps its name, whatever that is like.
  ["Old /New ", "Old /New"],
  ["Old", "Old"],
  ["bills", "Bills"],
  ["BILLS/2025/New", "Bills/2025/New"],
  ["~/Downloads/bills/2025", "Bills/2025"],
  ["films", "films"],
  ["FILMS", "FILMS"], // It may be either.
  ["Bills/may.pdf", "Bills"],
  ["Car/May.PDF", "Car"],
  ["v1.2", "v1.2"],
  ["Letters/May.pdf/May.pdf", "Letters/May.pdf"],
])("the target %j is %j", (to, folder) => {
  const there = ["Films", "films", "Letters", "Letters/May.pdf"].map((way) => entry(way, "folder"));
  const { moves } = checkMoves([{ item: "may.pdf", to }], { ...place, entries: [...entries, ...there] });
  expect(moves.map(({ to }) => to)).toEqual([folder]);
});

test("a target that is called like one of its items is a folder if others go there, too", () => {
  const asked = ["Old", "may.pdf"].map((item) => ({ item, to: "Trips/Old" }));
  expect(checkMoves(asked, place).moves.map(({ to }) => to)).toEqual(["Trips/Old", "Trips/Old"]);
  expect(checkMoves(asked.slice(0, 1), place).moves.map(({ to }) => to)).toEqual(["Trips"]);
});

test("moves that get into each other's way are refused", () => {
  const wishes = [
    ["may.pdf", "Car"],
    ["Bills/may.pdf", "Car"], // Another file of that name goes there, too.
    ["Bills/2025", "Old"],
    ["Old", "Bills/2025/Older"],
  ];
  const asked = wishes.map(([item, to]) => ({ item: item!, to: to! }));
  expect(checkMoves(asked, place).refused.map(({ item, problem }) => [item, problem])).toEqual([
    ["Bills/2025", "intoMoving"],
    ["Old", "intoMoving"],
  ]);
  expect(foldersAsked(asked, place)).toEqual(["Bills", "Old", "Bills/2025"]);
});
