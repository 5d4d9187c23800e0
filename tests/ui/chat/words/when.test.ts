import { render } from "@testing-library/svelte";
import { tick } from "svelte";
import { afterEach, expect, test, vi } from "vitest";
import { moment } from "../../../../ui/chat/words/when";
import TextBlock from "../../../../ui/pages/home/cards/TextBlock.svelte";

afterEach(() => vi.useRealTimers());

const at = (day: number, hour = 12) => new Date(2026, 2, day, hour, 5).getTime(); // The 4th is a Wednesday.

test("a text that was written long ago tells its moments as they are today", async () => {
  vi.useFakeTimers({ now: at(4, 23) });
  const forms = ["time", "when", "whenLower", "day", "moment"] as const;
  const text = [...forms.map((form) => moment(form, at(4))), "⟪constructor 1⟫"].join("|");
  const { container } = render(TextBlock, { text, isNote: false });
  const told = () => container.textContent.trim().split("|");
  const isToday = "12:05 PM|Today at 12:05 PM|today at 12:05 PM|today|at 12:05 PM";
  expect(told()).toEqual([...isToday.split("|"), "⟪constructor 1⟫"]);

  vi.advanceTimersByTime(3_600_000); // The window stays open past midnight.
  await tick();
  expect(told().slice(0, 4)).toEqual([
    "Yesterday at 12:05 PM",
    "Yesterday at 12:05 PM",
    "yesterday at 12:05 PM",
    "yesterday",
  ]);
  vi.advanceTimersByTime(3 * 86_400_000);
  await tick();
  expect(told()[4]).toBe("on Wednesday at 12:05 PM");
});
