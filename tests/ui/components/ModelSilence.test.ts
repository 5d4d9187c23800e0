import { render, screen } from "@testing-library/svelte";
import { afterEach, expect, test, vi } from "vitest";
import { dialogs } from "../../../ui/bridge/dialogs.svelte";
import ModelSilence from "../../../ui/components/ModelSilence.svelte";

afterEach(() => void vi.useRealTimers());

test("after ten seconds without a word it tells which model hasn't answered", async () => {
  vi.useFakeTimers();
  const { rerender } = render(ModelSilence, { heard: 1 });
  const wait = (seconds: number) => vi.advanceTimersByTimeAsync(1_000 * seconds);
  const told = () => screen.getByRole("status", { hidden: true }).textContent;

  await wait(9);
  await rerender({ heard: 2 });
  await wait(9);
  expect(told()).toBe("");
  await wait(1);
  expect(told()).toContain("Quorva Cloud");
  await rerender({ heard: 3 });
  expect(told()).toBe("");

  dialogs.open = 1;
  await wait(60);
  expect(told()).toBe(""); // It is the person who hasn't answered.
  dialogs.open = 0;
  await wait(10);
  expect(told()).toContain("Quorva Cloud");
});
