import { expect, test, vi } from "vitest";
import { planNote } from "../../../ui/plan/planNote";
import { setLocale } from "../../../ui/text/language.svelte";
import { startCore } from "../core";

vi.mock("../../../ui/text/languages/fr.json", () => ({
  default: { "sort.held.otherCustomer": "Pas pour {customer}." },
}));

test("what the core says about a plan is read in the person's language", async () => {
  startCore({ save_setting: () => null });
  const message = "The language model stopped responding. The remaining files are grouped by type and date.";
  expect(planNote(message)).toBe(message);
  await setLocale("de");
  expect(planNote(message)).toMatch(/^Das Sprachmodell antwortet nicht mehr/);
  expect(planNote("Something new.")).toBe("Something new.");
  expect([planNote(null), planNote(undefined)]).toEqual(["", ""]);
});

test("why a file stays is read in the person's language, too", async () => {
  await setLocale("fr");
  const reason = (customer: string) =>
    `The file does not establish ${customer} as its customer or partner. Left unchanged for review.`;
  expect(planNote(reason("Müller & $&"))).toBe("Pas pour Müller & $&.");
});
