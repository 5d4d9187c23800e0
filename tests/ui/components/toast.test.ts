import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { render, screen } from "@testing-library/svelte";
import { toast } from "../../../ui/components/toast.svelte";
import Toasts from "../../../ui/components/Toasts.svelte";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  toast.clear();
  vi.useRealTimers();
});

const messages = () => toast.list.map(({ message }) => message);
const undo = { label: "Undo", run: () => {} };

test("notices go when their time is over, and stay when they have none", () => {
  toast.info("four seconds");
  toast.error("one second", 1_000);
  toast.withAction("ten seconds", undo);
  toast.warning("for good", 0);

  vi.advanceTimersByTime(1_000);
  expect(messages()).toEqual(["four seconds", "ten seconds", "for good"]);
  vi.advanceTimersByTime(3_000);
  expect(messages()).toEqual(["ten seconds", "for good"]);
  vi.advanceTimersByTime(60_000);
  expect(messages()).toEqual(["for good"]);
});

test("a notice takes the place of the one with its key, and its time starts again", () => {
  const id = toast.withAction("1 file moved", undo, "info", 10_000, "moved");
  toast.info("another", 0);
  vi.advanceTimersByTime(9_000);

  expect(toast.withAction("2 files moved", undo, "warning", 10_000, "moved")).toBe(id);
  expect(toast.list[0]).toMatchObject({ id, seq: 1, message: "2 files moved", variant: "warning" });
  vi.advanceTimersByTime(9_000);
  expect(messages()).toEqual(["2 files moved", "another"]);
  vi.advanceTimersByTime(1_000);
  expect(messages()).toEqual(["another"]);
  expect(toast.hasKey("moved")).toBe(false);
});

test("an id is never used again", () => {
  const first = toast.info("a");
  toast.remove(first);
  expect(toast.info("b")).toBeGreaterThan(first);
});

test("three notices can be dismissed at once, two cannot", async () => {
  render(Toasts);
  toast.info("a", 0);
  toast.info("b", 0);
  await vi.advanceTimersByTimeAsync(0);
  expect(screen.queryByText(/Dismiss all/)).toBeNull();

  toast.info("c", 0);
  await vi.advanceTimersByTimeAsync(0);
  screen.getByText("Dismiss all (3)").click();
  expect(messages()).toEqual([]);
});

test("an action ends its own notice, not the one that came in its place", async () => {
  let finish = () => {};
  const run = () => new Promise<void>((resolve) => (finish = resolve));
  render(Toasts);
  toast.withAction("old", { label: "Undo", run }, "info", 0, "moved");
  await vi.advanceTimersByTimeAsync(0);

  screen.getByText("Undo").click();
  toast.withAction("new", { label: "Undo", run }, "info", 0, "moved");
  finish();
  await vi.advanceTimersByTimeAsync(0);
  expect(messages()).toEqual(["new"]);

  screen.getByText("Undo").click();
  expect(messages()).toEqual(["new"]);
  finish();
  await vi.advanceTimersByTimeAsync(0);
  expect(messages()).toEqual([]);
});

test("a notice takes no press in its first half second, nor when another takes its place", async () => {
  const { container } = render(Toasts);
  const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms);
  const isSettling = () => container.querySelector(".isSettling") !== null;
  for (const message of ["1 file moved", "2 files moved"]) {
    toast.withAction(message, undo, "info", 10_000, "moved");
    await wait(499);
    expect([message, isSettling()]).toEqual([message, true]);
    await wait(1);
    expect([message, isSettling()]).toEqual([message, false]);
  }
});
