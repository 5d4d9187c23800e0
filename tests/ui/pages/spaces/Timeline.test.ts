import { render } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";
import type { HistoryStep } from "../../../../ui/generated/commands";
import Timeline from "../../../../ui/pages/spaces/contents/Timeline.svelte";

const step = (prompt: string, sessionType: string) =>
  ({
    sessionId: "7",
    sourcePath: "/home/ann/Downloads/a.txt",
    targetPath: "/home/ann/Downloads/Texts/a.txt",
    createdAt: "2026-05-01T10:00:00Z",
    session: { folderPath: "/home/ann/Downloads", prompt, createdAt: "", sessionType },
  }) as HistoryStep;

test("a run is called by its wish, and an undo by what it undid", () => {
  const history = [
    step("", "sort"),
    step("by type", "sort"),
    step("Undo of session 0a1b2c3d-0000-4000-8000-000000000000", "undo"),
  ];
  const { container } = render(Timeline, { history, path: "/home/ann/Downloads/a.txt", onrevert: vi.fn() });
  const names = [...container.querySelectorAll("li b")].map((name) => name.textContent!.trim());
  expect(names).toEqual(["Current location", "Undid sort of Downloads", 'Sort "by type"', "Manual sort"]);
});

test("a file goes back by itself, unless it has only ever moved with its folder", () => {
  const buttons = (...history: HistoryStep[]) => {
    const { container } = render(Timeline, { history, path: "/home/ann/Texts/a.txt", onrevert: vi.fn() });
    return container.querySelectorAll("button").length;
  };
  const withFolder = { ...step("", "sort"), folderSourcePath: "/home/ann/Downloads" };
  expect(buttons(withFolder)).toBe(0);
  expect(buttons(step("", "sort"), withFolder)).toBe(3);
});
