import { render, screen } from "@testing-library/svelte";
import { expect, test } from "vitest";
import TextBlock from "../../../../ui/pages/home/cards/TextBlock.svelte";

test("an answer leads to a page of Quorva, and nowhere else", () => {
  const text =
    "[Rules](/automations), [a sort](/sort?auto_sort=true), [backups](/nowhere), [Bills](/home/My bills), [out](//example.com), [reading](/settings#general), b[1](2).txt";
  const { container } = render(TextBlock, { text, isNote: false });
  expect(container.textContent.trim()).toBe("Rules, a sort, backups, Bills, out, reading, b[1](2).txt");
  expect(screen.getAllByRole("link").map(({ outerHTML }) => /href="([^"]*)"/.exec(outerHTML)![1])).toEqual([
    "/automations",
    "/settings#general",
  ]);
});
