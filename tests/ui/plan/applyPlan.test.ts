import { afterEach, expect, test, vi } from "vitest";
import { applyPlan, findBackupQuestion, tellNotMoved, type PlanToApply } from "../../../ui/plan/applyPlan";
import { startCore } from "../core";

afterEach(() => void vi.restoreAllMocks());

const wanted: PlanToApply = {
  folder: "/in",
  prompt: "",
  plan: [{ file: "a", targetFolder: "A" }],
  backupMode: "auto",
  duplicates: { scanId: "s", selections: [{ groupId: 1, keeperIndex: 0 }] },
  merges: {
    clusters: [
      { folders: ["/in/A"], fileCounts: [1], sampleNames: [], suggestedCanonical: "A", canonicalIndex: 0 },
    ],
  },
};

const kSteps = ["move_duplicates", "apply_folder_consolidation", "apply_sort", "execute_undo"];

// The steps that the core was asked for, with the entry of History that each of them continues.
async function run(commands: object, more: Partial<PlanToApply> = {}) {
  const core = startCore({
    move_duplicates: () => ({ sessionId: "h", moved: 1, cancelled: false }),
    apply_folder_consolidation: () => ({ sessionId: "h" }),
    apply_sort: () => ({ movedFiles: 1, cancelled: false }),
    execute_undo: () => ({
      filesRestored: 1,
      filesSkipped: 0,
      filesFailed: 0,
      filesTraced: 0,
      cancelled: false,
    }),
    cancel_sort_task: () => null,
    ...commands,
  });
  const outcome = await applyPlan({ ...wanted, ...more }).result;
  const steps = core.calls.filter(({ command }) => kSteps.includes(command));
  return {
    outcome,
    steps: steps.map(({ command, args }) => [command, (args as { sessionId?: string }).sessionId]),
  };
}

test("copies, folders and files are one entry of History", async () => {
  const { outcome, steps } = await run({});
  expect(outcome).toMatchObject({ kind: "applied", result: { movedFiles: 1 }, duplicates: { moved: 1 } });
  expect(steps).toEqual([
    ["move_duplicates", undefined],
    ["apply_folder_consolidation", "h"],
    ["apply_sort", "h"],
  ]);
});

test("a file that stayed when folders were merged is told once", async () => {
  const { outcome } = await run({
    apply_folder_consolidation: () => ({ sessionId: "h", notMoved: ["a: locked", "b: locked"] }),
    apply_sort: () => ({ movedFiles: 1, failedFiles: 1, cancelled: false, notMoved: ["a: locked"] }),
  });
  expect(outcome).toMatchObject({ result: { failedFiles: 2, notMoved: ["a: locked", "b: locked"] } });
});

test("files that stayed are told by what the core means, and not all of many", () => {
  const changed = { code: "sort.file_changed", facts: { file: "a" } } as const;
  expect(tellNotMoved({ failedFiles: 1, notMoved: ["reworded"], notMovedPhrases: [changed] })).toBe(
    '1 file couldn’t be moved. "a": it was changed or replaced after the plan was made.',
  );
  expect(tellNotMoved({ failedFiles: 7, notMoved: [..."abcdefg"] })).toBe(
    "7 files couldn’t be moved. a. b. c. d. e. 2 more files couldn't be moved.",
  );
});

const fail = (failure: unknown) => () => Promise.reject(failure);
const notAll = () => ({
  filesRestored: 0,
  filesSkipped: 1,
  filesFailed: 0,
  filesTraced: 0,
  cancelled: false,
});

test.each([
  [
    "the backup fails",
    { apply_sort: fail({ kind: "backup_failed" }) },
    { kind: "failed", step: "files", isPutBack: true },
  ],
  [
    "folders cannot be merged",
    { apply_folder_consolidation: fail({ message: "no" }) },
    { step: "merges", isPutBack: true },
  ],
  [
    "merged folders are lost",
    { apply_folder_consolidation: fail({ message: "no", recoveryIncomplete: true }) },
    { step: "merges", isPutBack: false },
  ],
  [
    "a copy's place is taken",
    { apply_sort: fail("no"), execute_undo: notAll },
    { step: "files", isPutBack: false },
  ],
  ["even the undo fails", { apply_sort: fail("no"), execute_undo: fail("no") }, { isPutBack: false }],
  [
    "it is stopped between two steps",
    { move_duplicates: () => ({ sessionId: "h", cancelled: true }) },
    { kind: "stopped", isPutBack: true },
  ],
])("what has moved is put back when %s", async (_, commands, expected) => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const { outcome, steps } = await run(commands);
  expect(outcome).toMatchObject(expected);
  expect(steps.at(-1)).toEqual(["execute_undo", "h"]);
});

test("a stopped sort has put everything back itself, or says what is left", async () => {
  for (const restoreIncomplete of [false, true]) {
    const { outcome, steps } = await run({ apply_sort: () => ({ cancelled: true, restoreIncomplete }) });
    expect(outcome).toEqual({ kind: "stopped", isPutBack: !restoreIncomplete });
    expect(steps.at(-1)![0]).toBe("apply_sort");
  }
});

test("Stop during a step that cannot be stopped holds before the next one", async () => {
  const core = startCore({
    apply_folder_consolidation: async () => {
      await sort.stop();
      return { sessionId: "m" };
    },
    cancel_sort_task: () => null,
    execute_undo: () => ({ filesSkipped: 0, filesFailed: 0, cancelled: false }),
  });
  const sort = applyPlan({ ...wanted, duplicates: undefined });
  expect(await sort.result).toEqual({ kind: "stopped", isPutBack: true });
  expect(core.calls.map(({ command }) => command)).not.toContain("apply_sort");
});

test.each([
  [{ willBackUp: false, skipCause: "too_large" }, true],
  [{ willBackUp: false, skipCause: "nothing_to_back_up" }, false],
  [{ willBackUp: true, skipCause: null }, false],
])("%o asks: %s", async (backup, asks) => {
  startCore({ preflight_sort_backup: () => backup });
  expect(await findBackupQuestion(wanted.plan, "/in")).toEqual(asks ? backup : undefined);
});
