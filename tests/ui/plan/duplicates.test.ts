import { expect, test } from "vitest";
import {
  copiesIn,
  duplicatesError,
  duplicatesPercent,
  middleEllipsis,
  selectCopies,
  withoutCopies,
} from "../../../ui/plan/duplicates";

const file = (relPath: string) => ({
  path: `/in/${relPath}`,
  relPath,
  name: relPath,
  modifiedMs: null,
  createdMs: null,
});

const groups = [
  { id: 1, size: 10, keeperIndex: 1, files: ["a", "b", "c"].map(file) },
  { id: 2, size: 5, keeperIndex: 7, files: ["d", "e"].map(file) }, // So the first one is kept.
];

test("of each group one file stays in the sort", () => {
  expect(copiesIn(groups).map(({ key, relPath, keptRelPath }) => [key, relPath, keptRelPath])).toEqual([
    ["1:0", "a", "b"],
    ["1:2", "c", "b"],
    ["2:1", "e", "d"],
  ]);
  const files = ["/in/a", "/in//b", "/in/c/", "/in/d", "/in/e", "/in/f"].map((path) => ({ path }));
  expect(withoutCopies(files, groups).map(({ path }) => path)).toEqual(["/in//b", "/in/d", "/in/f"]);
});

test("copies that were left out stay where they are", () => {
  const unticked = new Set(["1:0", "2:1"]);
  expect(selectCopies(groups, unticked)).toEqual([{ groupId: 1, keeperIndex: 1, skipIndexes: [0] }]);
});

test.each([
  [{ phase: "walking", processed: 5, total: 10, bytesProcessed: 0, bytesTotal: 0 }, undefined],
  [{ phase: "comparing", processed: 5, total: 10, bytesProcessed: 1, bytesTotal: 3 }, 33],
  [{ phase: "comparing", processed: 5, total: 10, bytesProcessed: 0, bytesTotal: 0 }, 50],
  [{ phase: "moving", processed: 12, total: 10, bytesProcessed: 0, bytesTotal: 9 }, 100],
  [{ phase: "moving", processed: 0, total: 0, bytesProcessed: 0, bytesTotal: 0 }, undefined],
] as const)("%o is shown as %s percent", (progress, percent) => {
  expect(duplicatesPercent(progress)).toBe(percent);
});

test.each([
  ["duplicates_error:protected", "duplicates.error.protected"],
  ["Oops: duplicates_error:protected:Your home folder", "duplicates.error.protectedHome"],
  ["duplicates_error:protected:a system folder on a mounted volume", "duplicates.error.protectedSystem"],
  ["duplicates_error:protected:a shrine", "duplicates.error.protectedReason", { reason: "a shrine" }],
  [{ message: "duplicates_error: scan_expired " }, "duplicates.error.scanExpired"],
  ["duplicates_error:new", "duplicates.error.generic", { error: "duplicates_error:new" }],
  ["Disk on fire", "duplicates.error.generic", { error: "Disk on fire" }],
])("%s", (failure, key, parameters?) => {
  expect(duplicatesError(failure)).toEqual(parameters ? [key, parameters] : [key]);
});

test("long names keep both ends", () => {
  const name = `${"🐢".repeat(30)}${"x".repeat(30)}`;
  expect(middleEllipsis(name)).toBe(`${"🐢".repeat(23)}…${"x".repeat(24)}`);
  expect(middleEllipsis(name, 4)).toBe(name);
  expect(middleEllipsis("short.txt")).toBe("short.txt");
});
