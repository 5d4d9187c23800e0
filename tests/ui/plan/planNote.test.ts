import { expect, test } from "vitest";
import { planNote } from "../../../ui/plan/planNote";
import { setLocale } from "../../../ui/text/language.svelte";
import { startCore } from "../core";

test("what the core says about a plan is read in the person's language", async () => {
  startCore({ save_setting: () => null });
  const message = "The language model stopped responding. The remaining files are grouped by type and date.";
  expect(planNote(message)).toBe(message);
  await setLocale("de");
  expect(planNote(message)).toMatch(/^Das Sprachmodell antwortet nicht mehr/);
  expect(planNote("Something new.")).toBe("Something new.");
  expect([planNote(null), planNote(undefined)]).toEqual(["", ""]);
});
