import { beforeEach, expect, test, vi } from "vitest";
import { startCore } from "./core";

let runTask: typeof import("../../ui/services/runTask").runTask;

beforeEach(async () => {
  vi.resetModules();
  ({ runTask } = await import("../../ui/services/runTask"));
});

const progress = (taskId: string, files: number) => ({ taskId, files, folder: "/home" });

test("work tells its own progress until it ends, and nobody else's", async () => {
  let finish = (_files: number) => {};
  const core = startCore({ trial_count_files: () => new Promise((resolve) => (finish = resolve)) });
  const seen: number[] = [];

  const task = runTask("trial_count_files", {}, { "trial-count-progress": ({ files }) => seen.push(files) });
  await vi.waitFor(() =>
    expect(core.calls).toEqual([{ command: "trial_count_files", args: { taskId: task.id } }]),
  );
  core.send("trial-count-progress", progress(task.id, 1));
  core.send("trial-count-progress", progress("another", 2));
  core.send("trial-count-progress", progress(task.id, 3));
  finish(4);

  expect(await task.result).toBe(4);
  core.send("trial-count-progress", progress(task.id, 5));
  expect(seen).toEqual([1, 3]);
});

test("stopping names the task and the reason, and the work ends as the core says", async () => {
  let refuse = (_error: string) => {};
  const core = startCore({
    trial_count_files: () => new Promise((_, reject) => (refuse = reject)),
    cancel_sort_task: () => refuse("SORT_CANCELLED: Stopped"),
  });

  const task = runTask("trial_count_files", { taskId: "mine" });
  const ended = expect(task.result).rejects.toBe("SORT_CANCELLED: Stopped");
  await vi.waitFor(() => expect(core.calls).toHaveLength(1));
  await task.stop("navigate");

  await ended;
  expect(core.calls[1]).toEqual({
    command: "cancel_sort_task",
    args: { taskId: "mine", reason: "navigate" },
  });
});
