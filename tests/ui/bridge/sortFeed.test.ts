import { expect, test } from "vitest";
import { listen } from "../../../ui/bridge/bridge";
import type { SortProgress } from "../../../ui/generated/commands";
import { startCore } from "../core";

const rows = (files: string) => [...files].map((file) => ({ file, target: "Letters" }));
const planned = (feed: string, more: Partial<SortProgress> = {}) => ({
  filesProcessed: 0,
  totalFiles: 9,
  status: "batched",
  taskId: "one",
  feed: rows(feed),
  ...more,
});

test("a page reads the whole plan, however its rows arrive", async () => {
  const core = startCore();
  const shown: (string | undefined)[] = [];
  await listen("sort-progress", ({ payload }) => {
    expect(payload).not.toHaveProperty("feedAt");
    shown.push(payload.feed?.map(({ file }) => file).join(""));
  });

  core.send("sort-progress", planned("abc"));
  core.send("sort-progress", planned("de", { feedAt: 3, feedCut: 0 }));
  core.send("sort-progress", planned("xy", { taskId: "two" }));
  core.send("sort-progress", planned("C", { feedAt: 2, feedCut: 3 }));
  core.send("sort-progress", planned("z", { taskId: "two", feedAt: 2, feedCut: 0 }));
  core.send("sort-progress", planned("ab", { status: "done" }));
  core.send("sort-progress", { status: "applying", filesProcessed: 0, totalFiles: 2 });

  expect(shown).toEqual(["abc", "abcde", "xy", "abC", "xyz", "ab", undefined]);
});
