import { fireEvent, render, screen } from "@testing-library/svelte";
import { beforeEach, expect, test } from "vitest";
import AiSwitcher from "../../../ui/shell/AiSwitcher.svelte";

const focused = () => document.activeElement!;
const isOpen = () => screen.queryByRole("menu") !== null;

beforeEach(() => {
  render(AiSwitcher); // Any menu would do; in this one a choice is the current one.
  screen.getByRole("button").focus();
});

test("an arrow key opens a menu at its current choice, and Escape leads back to its button", async () => {
  await fireEvent.keyDown(focused(), { key: "ArrowDown" });
  expect(focused().getAttribute("aria-checked")).toBe("true");

  await fireEvent.keyDown(focused(), { key: "Escape" });
  expect(isOpen()).toBe(false);
  expect(focused()).toBe(screen.getByRole("button"));
});

test("a press elsewhere closes it, one inside does not", async () => {
  await fireEvent.click(focused());
  await fireEvent.pointerDown(screen.getByRole("menu"));
  expect(isOpen()).toBe(true);
  await fireEvent.pointerDown(document.body);
  expect(isOpen()).toBe(false);
});
