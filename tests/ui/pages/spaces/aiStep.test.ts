import { fireEvent, render, screen, within } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";
import type {
  AiStepApplyResult,
  AiStepRunSummary,
  CombinedPreview,
  SessionOperation,
  PreviewRow,
} from "../../../../ui/generated/commands";
import AiStepPanel from "../../../../ui/pages/spaces/aiStep/AiStepPanel.svelte";
import Inbox from "../../../../ui/pages/spaces/aiStep/Inbox.svelte";
import RowTable from "../../../../ui/pages/spaces/aiStep/RowTable.svelte";
import RunOutcome from "../../../../ui/pages/spaces/aiStep/RunOutcome.svelte";
import { OpenRun } from "../../../../ui/pages/spaces/aiStep/state/openRun.svelte";
import { Standing } from "../../../../ui/pages/spaces/aiStep/state/standing.svelte";
import type { Review } from "../../../../ui/pages/spaces/aiStep/state/review.svelte";
import {
  parseAllowedFolders,
  relativeInsideSpace,
} from "../../../../ui/pages/spaces/aiStep/logic/allowedFolders";
import { isSelectableRow, undoSessionOrder } from "../../../../ui/pages/spaces/aiStep/logic/rows";
import { resultLines, rowOutcome, runNotes } from "../../../../ui/pages/spaces/aiStep/logic/runTexts";
import { watchUndo } from "../../../../ui/state/undo.svelte";
import { loseAnswer, startCore } from "../../core";
import { space, spaceCommands } from "../../spaces/space";

test("each line is an allowed folder once, and none is dropped before the core has seen it", () => {
  const lines = ["Projects", "projects", "", " /t/In/Bills \r", "/etc"];
  expect(parseAllowedFolders(lines.join("\n"))).toEqual(["Projects", "/t/In/Bills", "/etc"]);
});

test.for([
  ["/t/In/a\\b/c/", "a\\b/c"],
  ["/t/In", null],
  ["/t/In/", null],
  ["/t/in/a", null],
  ["/t/Inbox/a", null],
] as const)("%s, seen from /t/In", ([picked, relative]) => {
  expect(relativeInsideSpace(picked, "/t/In")).toBe(relative);
});

test("a row tells all that applying it does, and can be unticked when that is anything", () => {
  const row = (facts: Partial<PreviewRow>) => ({ kind: "ai", moves: true, ...facts }) as PreviewRow;
  const action = (description: string, more = {}) => ({
    actionType: "",
    details: null,
    description,
    ...more,
  });
  const ruleActions = [
    action("Move", { targetPath: "/t" }),
    action("Rename"),
    action("No", { skipped: true }),
  ];

  const stays = row({ moves: false, targetRelative: "A" });
  expect([rowOutcome(stays).target, isSelectableRow(stays)]).toEqual(["Stays where it is", false]);
  expect(isSelectableRow({ ...stays, rulesPending: true })).toBe(true);
  expect(rowOutcome(row({ ruleActions, targetRelative: "A", reason: "Why" }))).toEqual({
    target: "A",
    details: "Rename; Why",
  });
  expect(rowOutcome(row({ kind: "rule", ruleActions, targetRelative: null })).target).toBe("Move; Rename");
  expect(rowOutcome(row({ kind: "rule", targetRelative: "" })).target).toBe("(top of this folder)");
  const failed = row({ kind: "rule", moves: false, ruleActions: [ruleActions[2]!], reason: "Why" });
  expect([rowOutcome(failed), isSelectableRow(failed)]).toEqual([
    { target: "Stays where it is", details: "Why" },
    false,
  ]);
  const details = { from: "/t/a.pdf", to: "/t/A/a (1).pdf" };
  const move = [action("Move", { targetPath: "/t/A", details })];
  const numbered = (targetRelative: string) => row({ kind: "rule", ruleActions: move, targetRelative });
  expect(rowOutcome(numbered("A")).target).toBe("A/a (1).pdf");
  expect(rowOutcome(numbered("")).target).toBe("a (1).pdf");
});

const failed = (facts: Partial<AiStepApplyResult>) =>
  ({
    status: "failed",
    aiFilesMoved: 0,
    aiFilesFailed: 0,
    ruleFilesProcessed: 0,
    ...facts,
  }) as AiStepApplyResult;

test("a failed backup is told from a folder that is called so", () => {
  const errorPhrase = { code: "ai_step.no_backup", facts: { details: "Reworded" } } as const;
  expect(resultLines(failed({ error: "Reworded", errorPhrase })).at(-1)).toMatch(/^The backup before/);
  const error = '"Backups" leads out of the sorted folder';
  expect(resultLines(failed({ error })).at(-1)).toBe(error);
});

test("a film that has changed is told from the subtitles that stay with it", () => {
  const facts = { file: "Alps.srt", other: "Alps.mkv" };
  const heldPhrases = [{ code: "sort.stays_with", facts } as const];
  const lines = resultLines(failed({ status: "applied", filesMissing: 1, held: ["Reworded"], heldPhrases }));
  expect(lines.slice(1)).toEqual([
    "1 file was gone, had moved or had changed since the preview.",
    '"Alps.srt": it stays with "Alps.mkv"',
  ]);
});

test("why the model did not run is said once, beside the other warnings", () => {
  const cause = { code: "ai_step.names_no_file", facts: {} } as const;
  const notes = runNotes({
    ...{ rows: [], counts: {} as CombinedPreview["counts"] },
    aiStep: { skippedReason: "failed", error: "Reworded.", errorPhrase: cause },
    warnings: ["Another rule is broken.", "Reworded, too."],
    warningPhrases: [null, { code: "ai_step.did_not_run", facts: { cause } }],
  } as unknown as CombinedPreview);
  expect(notes).toEqual([
    expect.stringContaining("only your rules are shown. The model's answer named none of the files."),
    "Another rule is broken.",
  ]);
  const stored = runNotes({
    ...{ rows: [], counts: {} as CombinedPreview["counts"] },
    aiStep: { skippedReason: "failed", error: "Too slow" },
    warnings: ["Another rule is broken.", "The AI step did not run: Too slow"],
  } as unknown as CombinedPreview);
  expect(stored).toEqual([expect.stringContaining("Too slow"), "Another rule is broken."]);
});

test("an undo takes the AI's moves first, then the rules from the last to the first", () => {
  expect(undoSessionOrder(failed({ ruleSessionIds: ["1", "2"], aiSessionId: "3" }))).toEqual(["3", "2", "1"]);
});

test("an undo whose end nobody has heard is no failed one", async () => {
  startCore({ execute_undo: loseAnswer });
  const run = new OpenRun({ rows: [] } as unknown as CombinedPreview);
  run.result = failed({ ruleSessionIds: [], aiSessionId: "1" });
  await run.undo();
  expect(run.undoNote).toMatch(/^Quorva closed before the undo finished/);
});

test("a run that was undone from elsewhere says so", async () => {
  let undone = false;
  const core = startCore({
    get_session_details: ({ sessionId }) => ({
      ...{ sessionId, operationCount: 1 },
      operations: [{ undone: undone || sessionId === "rules" } as SessionOperation],
    }),
  });
  const run = new OpenRun({ rows: [] } as unknown as CombinedPreview);
  const result = (run.result = failed({ status: "applied", ruleSessionIds: ["rules"], aiSessionId: "ai" }));
  await watchUndo();
  render(RunOutcome, { run, result, onclose() {} });
  await vi.waitUntil(
    () => core.calls.filter(({ command }) => command === "get_session_details").length === 2,
  );
  expect(screen.queryByText("Undo")).not.toBeNull();

  undone = true;
  core.send("undo-run-changed", { running: true, taskId: "notice", sessionId: "ai" });
  core.send("undo-run-changed", { running: false });
  await screen.findByText("Undone. Your files are back where they were.");
  expect(screen.queryByText("Undo")).toBeNull();
});

test("two files of one name are told apart by their subfolders", () => {
  const rows = ["/t/In/scan.pdf", "/t/In/Old/scan.pdf"].map((sourcePath) => ({
    ...{ rowId: sourcePath, sourcePath, fileName: "scan.pdf", kind: "ai", moves: true, targetRelative: "A" },
  }));
  const run = new OpenRun({ rows, rootPath: "/t/In" } as unknown as CombinedPreview);
  render(RowTable, { run, isLocked: false });
  screen.getByText("scan.pdf");
  screen.getByText("Old/scan.pdf");
});

test("a run without files does not wait for a review", () => {
  const run = (runId: string, aiRows: number) => ({
    ...{ runId, trigger: "manual", createdAt: "2026-01-01T00:00:00Z" },
    counts: { ruleRows: 0, aiRows, fallbackRows: 0, refinedRows: 0 },
  });
  const pending = [run("a", 0), run("b", 3)] as AiStepRunSummary[];
  const standing = new Standing("a");
  standing.pending = pending;
  const { container } = render(Inbox, { review: {} as Review, queued: 0, runs: standing.toReview });
  expect(container.textContent).toContain("1 batch waiting");
  expect(container.querySelectorAll("li")).toHaveLength(1);
});

test("whoever turns the step on is asked whether it sees new files, and the panel says when it doesn't", async () => {
  const config = { enabled: false, prompt: "By project.", allowedFolders: [], fallbackFolder: "Later" };
  const folders = [space({ autoSort: true })];
  startCore({
    ...spaceCommands(folders),
    get_ai_step_status: () => ({ config, queued: 0, usageToday: {} }),
    list_rules_then_ai_runs: () => [],
    set_ai_step_config: ({ config: { enabled } }: { config: { enabled: boolean } }) =>
      Object.assign(config, { enabled }),
  });
  render(AiStepPanel, { space: folders[0]!, scanFiles: async () => [], onFilesChanged() {} });
  await fireEvent.click(await screen.findByRole("switch"));
  const question = await screen.findByRole("alertdialog");
  expect(question.textContent).toContain("New files are not looked at");
  await fireEvent.click(within(question).getByText("Not now"));
  await fireEvent.click(await screen.findByText("Look at new files"));
  await expect.poll(() => folders[0]).toMatchObject({ autoRunOnChange: true, autoSort: false });
});

test("files that wait for the step say when it begins, if it does, and why it has not", async () => {
  const config = { enabled: true, prompt: "By project.", allowedFolders: [], fallbackFolder: "Later" };
  let trouble = {};
  const core = startCore({
    get_ai_step_status: () => ({ config, queued: 3, usageToday: {}, ...trouble }),
    list_rules_then_ai_runs: () => [],
  });
  const panel = { scanFiles: async () => [], onFilesChanged() {} };
  const { rerender } = render(AiStepPanel, { space: space({ autoRunOnChange: true }), ...panel });
  await screen.findByText("3 new files are waiting for the AI step.");
  screen.getByText(/begins by itself/);
  screen.getByText("Sort them now");
  const noAnswerPhrase = { code: "llm.no_server", facts: { server: "Ollama" } };
  trouble = { noAnswer: "No server", noAnswerPhrase };
  core.send("ai-step-queued", { spaceId: space().id });
  await screen.findByText(/^Ollama doesn’t answer\. Is it running\? The AI step tries again by itself/);
  await rerender({ space: space({ autoRunOnChange: true, paused: true }), ...panel });
  expect(screen.queryByText(/by itself|Sort them now/)).toBeNull();
});
