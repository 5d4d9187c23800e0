import { expect, test } from "vitest";
import { Customers, customerOfFolder, isNamedIn } from "../../../ui/plan/customers";
import { cases } from "../cases";

test.each(cases<{ name: string; text: string; is: boolean }>("customers", "name_in_text"))(
  "$name in $text: $is",
  ({ name, text, is }) => expect(isNamedIn(name, text)).toBe(is),
);

type Customer = { folder: string; look_for_region: boolean; is: string | null };
test.each(cases<Customer>("customers", "customer_folder_of_destination"))("$folder is for $is", (row) =>
  expect(customerOfFolder(row.folder, row.look_for_region) ?? null).toBe(row.is),
);

type Mistaken = { folder: string; evidence: string; prompt?: string; known?: string[]; is: string | null };
test.each(cases<Mistaken>("customers", "mistaken_customer"))(
  "$evidence in $folder: $is",
  ({ folder, evidence, prompt = "", known = [], is }) =>
    expect(new Customers(prompt, [folder, ...known]).mistaken(folder, evidence) ?? null).toBe(is),
);
