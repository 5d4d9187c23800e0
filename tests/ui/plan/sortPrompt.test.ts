import { expect, test } from "vitest";
import { customerOfFolder, isNamedIn, unsupportedCustomer } from "../../../ui/plan/customers";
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

test.each(cases<{ name: string; text: string; is: boolean }>("requirements", "name_in_text"))(
  "$name in $text: $is",
  ({ name, text, is }) => expect(isNamedIn(name, text)).toBe(is),
);

type Customer = { folder: string; look_for_region: boolean; is: string | null };
test.each(cases<Customer>("requirements", "customer_folder_of_destination"))("$folder is for $is", (row) =>
  expect(customerOfFolder(row.folder, row.look_for_region) ?? null).toBe(row.is),
);

type Unsupported = { folder: string; evidence: string; prompt: string; is: string | null };
test.each([
  ...cases<Unsupported>("requirements", "unsupported_customer_folder"),
  // Here the core sees another party.
  { folder: "Clients/Kestrel", evidence: "Quote for a new pit. Kestrel", prompt: "", is: null },
])("$evidence in $folder", (row) => {
  expect(unsupportedCustomer(row.folder, row.evidence, row.prompt) ?? null).toBe(row.is);
});
