import { beforeEach, expect, test, vi } from "vitest";
import { startCore } from "../core";

let runTask: typeof import("../../../ui/bridge/runTask").runTask;

beforeEach(async () => {
  vi.resetModules();
  ({ runTask } = await import("../../../ui/bridge/runTask"));
});

const kSort = { plan: [], basePath: "/home/t/in" };
const progress = (taskId: string, filesProcessed: number) => ({ taskId, filesProcessed });

test("work tells its own progress until it ends, and nobody else's", async () => {
  let finish = (_result: object) => {};
  const core = startCore({ apply_sort: () => new Promise((resolve) => (finish = resolve)) });
  const seen: number[] = [];

  const task = runTask("apply_sort", kSort, {
    "sort-progress": ({ filesProcessed }) => seen.push(filesProcessed),
  });
  await vi.waitFor(() =>
    expect(core.calls).toEqual([{ command: "apply_sort", args: { ...kSort, taskId: task.id } }]),
  );
  core.send("sort-progress", progress(task.id, 1));
  core.send("sort-progress", progress("another", 2));
  core.send("sort-progress", progress(task.id, 3));
  finish({ movedFiles: 3 });

  expect(await task.result).toEqual({ movedFiles: 3 });
  core.send("sort-progress", progress(task.id, 5));
  expect(seen).toEqual([1, 3]);
});

test("stopping names the task and the reason, and the work ends as the core says", async () => {
  let refuse = (_error: string) => {};
  const core = startCore({
    apply_sort: () => new Promise((_, reject) => (refuse = reject)),
    cancel_sort_task: () => refuse("SORT_CANCELLED: Stopped"),
  });

  const task = runTask("apply_sort", { ...kSort, taskId: "mine" });
  const ended = expect(task.result).rejects.toThrow("SORT_CANCELLED: Stopped");
  await vi.waitFor(() => expect(core.calls).toHaveLength(1));
  await task.stop("navigate");

  await ended;
  expect(core.calls[1]).toEqual({
    command: "cancel_sort_task",
    args: { taskId: "mine", reason: "navigate" },
  });
});
