import { fireEvent, render, screen } from "@testing-library/svelte";
import { expect, test } from "vitest";
import SpotlightPage from "../../../../ui/pages/spotlight/SpotlightPage.svelte";
import { startCore } from "../../core";

test("typing replaces the last query, also when it begins before the page hears of the focus", async () => {
  startCore();
  render(SpotlightPage);
  const field = screen.getByRole<HTMLInputElement>("combobox");
  const type = (letters: string) => {
    field.setRangeText(letters, field.selectionStart!, field.selectionEnd!, "end");
    return fireEvent.input(field);
  };
  await type("lease");
  await fireEvent.blur(window);
  await type("d");
  await fireEvent.focus(window);
  await type("eposit");
  expect(field.value).toBe("deposit");
});
