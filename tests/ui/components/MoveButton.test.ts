import { fireEvent, render, screen } from "@testing-library/svelte";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import MoveButton from "../../../ui/components/MoveButton.svelte";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const click = (detail = 1) => fireEvent.click(screen.getByRole("button"), { detail });

test.each([
  ["has appeared", {}, {}],
  ["was switched on", { disabled: true }, { disabled: false }],
  ["stands for something else", { subject: "one plan" }, { subject: "another" }],
])("a button that %s takes no press for half a second", async (_, before, after) => {
  const onclick = vi.fn();
  const { rerender } = render(MoveButton, { onclick, ...before });
  if (Object.keys(after).length) await wait(1_000);
  await rerender(after);
  await wait(499);
  await click();
  expect(onclick).not.toHaveBeenCalled();
  await wait(1);
  await click();
  expect(onclick).toHaveBeenCalledOnce();
});

test("the second click of a slow double click and a held key press nothing", async () => {
  const onclick = vi.fn();
  render(MoveButton, { onclick });
  await wait(500);
  await click(2);
  expect(onclick).not.toHaveBeenCalled();

  const passes = (key: string, repeat: boolean) =>
    fireEvent.keyDown(screen.getByRole("button"), { key, repeat });
  expect([await passes("Enter", true), await passes(" ", true)]).toEqual([false, false]);
  expect([await passes("Enter", false), await passes("Tab", true)]).toEqual([true, true]);
});
