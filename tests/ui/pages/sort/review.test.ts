import { expect, test } from "vitest";
import type { PhraseCode } from "../../../../ui/generated/commands";
import { Review } from "../../../../ui/pages/sort/state/review.svelte";

test("all that was left out can be taken in again, but for what never moves", () => {
  const rowOf = (file: string, code?: PhraseCode) => ({
    file,
    targetFolder: "Work",
    ...(code ? { leftInPlace: true, reasonPhrase: { code, facts: {} } } : {}),
  });
  const rows = [
    rowOf("a.txt"),
    rowOf("b.txt", "sort.no_answer"),
    rowOf("caf\uFFFD.txt", "sort.name_is_no_text"),
  ];
  const review = new Review();
  const leftOut = new Set(["b.txt", "caf\uFFFD.txt"]);
  review.open({ ...review.plan, folder: "/home/ann/In", rows, leftOut });
  review.restoreAll();
  expect(review.chosenRows.map(({ file }) => file)).toEqual(["a.txt", "b.txt"]);
  expect(review.counts).toMatchObject({ all: 3, movable: 2, selected: 2, leftInPlace: 1 });
});
