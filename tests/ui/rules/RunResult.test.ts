import { render, screen } from "@testing-library/svelte";
import { expect, test } from "vitest";
import { toast } from "../../../ui/components/toast.svelte";
import type { RuleRunResult } from "../../../ui/generated/commands";
import { FinishedRun } from "../../../ui/rules/finishedRun.svelte";
import RunResult from "../../../ui/rules/RunResult.svelte";
import { startCore } from "../core";

test("an undone run says so in its place; only who has left the page is told by a toast", async () => {
  startCore({
    get_running_undo: () => null,
    get_session_details: () => ({ operations: [] }),
    execute_undo: () => ({ filesRestored: 2, filesSkipped: 0, filesFailed: 0, cancelled: false }),
  });
  const result = { sessionId: "s", status: "success", actionLogs: [] as unknown[] } as RuleRunResult;
  for (const hasLeft of [false, true]) {
    const run = new FinishedRun([result], false);
    const { unmount } = render(RunResult, { run, onundo: () => {} });
    if (hasLeft) unmount();
    await run.undo("test");
    expect(toast.list.map(({ message }) => message)).toEqual(hasLeft ? ["Undone — 2 files restored"] : []);
    if (!hasLeft) await screen.findByText("This run was undone");
  }
});
