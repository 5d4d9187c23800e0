import { fireEvent, render, screen } from "@testing-library/svelte";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import StopButton from "../../../ui/components/StopButton.svelte";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const byKey = 0;

test.each([
  ["a slow double click on what stood there before", { after: 350, clicks: 1, stops: 0 }],
  ["a quick one", { after: 1_000, clicks: 2, stops: 0 }],
  ["a press that was meant for it", { after: 500, clicks: 1, stops: 1 }],
  ["a key, at once", { after: 0, clicks: byKey, stops: 1 }],
])("%s", async (_, { after, clicks, stops }) => {
  const onclick = vi.fn();
  render(StopButton, { isStopping: false, onclick });
  vi.advanceTimersByTime(after);
  await fireEvent.click(screen.getByRole("button"), { detail: clicks });
  expect(onclick).toHaveBeenCalledTimes(stops);
});
