import { render, screen } from "@testing-library/svelte";
import { expect, test } from "vitest";
import TextBlock from "../../../../ui/pages/home/cards/TextBlock.svelte";

test("an answer leads to a page of Quorva, and nowhere else", () => {
  const text =
    "[Rules](/automations) [here](/sort?auto_sort=true) [there](https://example.com) [out](//example.com)";
  render(TextBlock, { text, isNote: false });
  expect(screen.getAllByRole("link").map(({ outerHTML }) => /href="([^"]*)"/.exec(outerHTML)![1])).toEqual([
    "/automations",
  ]);
});
