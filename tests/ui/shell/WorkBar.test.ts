import { render, screen, waitFor } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";
import { runTask } from "../../../ui/bridge/runTask";
import { jobCalled } from "../../../ui/integrations/clio/uploads.svelte";
import { applyPlan } from "../../../ui/plan/applyPlan";
import WorkBar from "../../../ui/shell/WorkBar.svelte";
import { atWork } from "../../../ui/state/atWork.svelte";
import { navigate, route } from "../../../ui/state/router.svelte";
import { click } from "../click";
import { startCore } from "../core";

const kSort = {
  folder: "/home/ann/Scans",
  prompt: "",
  plan: [{ file: "a", targetFolder: "A" }],
  backupMode: "auto",
};
const kMerges = { clusters: [{}] };

test("a sort is seen, stopped and found again from another page, over all its steps", async () => {
  let taskId = "";
  let end = (_result: object) => {};
  const { calls, send } = startCore({
    get_running_undo: () => null,
    apply_folder_consolidation: () => ({ sessionId: "s" }),
    apply_sort(args: { taskId: string }) {
      ({ taskId } = args);
      return new Promise((resolve) => (end = resolve));
    },
    cancel_sort_task: () => {},
  });
  render(WorkBar);
  const begin = atWork.ended;
  navigate("/sort");
  const sort = applyPlan({ ...kSort, merges: kMerges } as never);
  await vi.waitFor(() => expect(taskId).not.toBe(""));
  expect(screen.queryByRole("status")).toBeNull(); // The page itself shows it.

  navigate("/history");
  await screen.findByText("Moving files…");
  send("sort-progress", { taskId, status: "applying", filesProcessed: 12, totalFiles: 20 });
  send("sort-progress", { taskId: "another", status: "applying", filesProcessed: 1, totalFiles: 2 });
  await screen.findByText("Moving 12 of 20 files");
  await click(screen.getByRole("button", { name: "Stop" }));
  await screen.findByText("Putting files back…");
  expect(calls.at(-1)).toEqual({ command: "cancel_sort_task", args: { taskId, reason: "stop" } });
  expect(atWork.ended).toBe(begin);

  await click(screen.getByRole("button", { name: "Show" }));
  expect(route.path).toBe("/sort");
  navigate("/history");
  await screen.findByText("Putting files back…");
  end({ cancelled: true });
  expect(await sort.result).toEqual({ kind: "stopped", isPutBack: true });
  await waitFor(() => expect(screen.queryByRole("status")).toBeNull());
  expect(atWork.ended).toBe(begin + 1);
});

test.for(["restore_from_backup", "execute_file_revert"] as const)(
  "files that %s puts back are seen, and can be stopped",
  async (command) => {
    let end = () => {};
    const { calls } = startCore({
      get_running_undo: () => null,
      [command]: () => new Promise<void>((resolve) => (end = resolve)),
      cancel_sort_task: () => {},
    });
    render(WorkBar);
    const begin = atWork.ended;
    navigate("/history");
    const task = runTask(command, {} as never);
    navigate("/");
    await screen.findByText("Putting files back…");
    await click(screen.getByRole("button", { name: "Stop" }));
    expect(calls.at(-1)).toEqual({
      command: "cancel_sort_task",
      args: { taskId: task.id, reason: "stop" },
    });
    end();
    await waitFor(() => expect(screen.queryByRole("status")).toBeNull());
    expect(atWork.ended).toBe(begin + 1);
  },
);

test("an upload whose drawer is closed can be paused, and goes when it is whole", async () => {
  startCore({ get_running_undo: () => null, clio_pause_queue: () => {}, clio_resume_queue: () => {} });
  render(WorkBar);
  const job = jobCalled("1");
  job.begin("/home/ann/Scans", [{ path: "a" }, { path: "b" }] as never);
  await screen.findByText("Uploading 0 of 2 files to Clio");
  await click(screen.getByRole("button", { name: "Pause" }));
  await screen.findByText("Upload to Clio paused at 0 of 2 files");
  await click(screen.getByRole("button", { name: "Resume" }));
  job.hear({ state: "running", total: 2, done: 1, failed: 0, skipped: 0 });
  await screen.findByText("Uploading 1 of 2 files to Clio");
  job.hear({ state: "done", total: 2, done: 2, failed: 0, skipped: 0 });
  await waitFor(() => expect(screen.queryByRole("status")).toBeNull());
});
