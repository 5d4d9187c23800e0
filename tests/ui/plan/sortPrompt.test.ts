import { expect, test } from "vitest";
import { fitsRoots, readPrompt } from "../../../ui/plan/sortPrompt";
import { cases } from "../cases";

interface Reading {
  prompt: string;
  roots: string[];
  review_root: string | null;
  content_required: boolean;
}

test.each(cases<Reading>("requirements", "sort_requirements"))("reads $prompt", (row) => {
  expect(readPrompt(row.prompt)).toEqual({
    roots: row.roots,
    reviewFolder: row.review_root ?? undefined,
    contentRequired: row.content_required,
  });
});

test("a list of more than twenty folders is none", () => {
  const list = (count: number) => Array.from({ length: count }, (_, n) => `- F${n}`).join("\n");
  expect(readPrompt(`Top-level folders:\n${list(20)}`).roots).toHaveLength(20);
  expect(readPrompt(`Top-level folders:\n${list(21)}`).roots).toEqual([]);
});

test.each(cases<{ roots: string[]; folder: string; is: boolean }>("requirements", "meets_required_roots"))(
  "$folder within $roots: $is",
  (row) => expect(fitsRoots(row, row.folder)).toBe(row.is),
);
