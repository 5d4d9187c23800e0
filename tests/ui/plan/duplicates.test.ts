import { expect, test } from "vitest";
import { Failure } from "../../../ui/bridge/failure";
import { phrases, type PhraseCode, type SaidPhrase } from "../../../ui/generated/commands";
import {
  copiesIn,
  duplicatesError,
  duplicatesPercent,
  middleEllipsis,
  selectCopies,
  withoutCopies,
} from "../../../ui/plan/duplicates";
import { englishTexts } from "../../../ui/text/tables";

const english = englishTexts();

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

const reason = (code: PhraseCode) => ({ reason: { code, facts: {} } });
test.each<[SaidPhrase | undefined, string]>([
  [{ code: "duplicates.scan_expired", facts: {} }, english["core.duplicates.scan_expired"]!],
  [
    { code: "duplicates.protected", facts: reason("protected.home") },
    english["duplicates.error.protectedHome"]!,
  ],
  [
    { code: "duplicates.protected", facts: reason("protected.in_package") },
    `Quorva does not look for duplicates here: this is ${phrases["protected.in_package"]}.`,
  ],
  [{ code: "system.disk_full", facts: {} }, "Set aside duplicates ran into a problem: The disk is full"],
  [undefined, "Set aside duplicates ran into a problem: Disk on fire"],
])("%o", (phrase, text) => {
  const failure = new Failure({ error: "Disk on fire", ...phrase });
  expect(duplicatesError(failure)).toBe(text);
});

test("long names keep both ends", () => {
  const name = `${"🐢".repeat(30)}${"x".repeat(30)}`;
  expect(middleEllipsis(name)).toBe(`${"🐢".repeat(23)}…${"x".repeat(24)}`);
  expect(middleEllipsis(name, 4)).toBe(name);
  expect(middleEllipsis("short.txt")).toBe("short.txt");
});
