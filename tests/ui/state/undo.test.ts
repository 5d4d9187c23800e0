import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { refuse, startCore } from "../core";

let undos: typeof import("../../../ui/state/undo.svelte");

beforeEach(async () => {
  vi.resetModules();
  await import("../setUp");
  undos = await import("../../../ui/state/undo.svelte");
});
afterEach(() => void vi.restoreAllMocks());

const kOneBack = { filesRestored: 1, filesSkipped: 0, filesFailed: 0, filesTraced: 0, cancelled: false };

test("sorts are undone one after the other, and what the person chose for one goes along", async () => {
  const core = startCore({ execute_undo: () => kOneBack });
  const resolutions = { b: [{ operationId: "1", action: "skip" as const }], a: [] };
  const totals = await undos.runUndo("history", ["a", "b"], { taskId: "t", resolutions });
  expect(totals).toMatchObject({ filesRestored: 2, filesSkipped: 0, filesFailed: 0, cancelled: false });
  expect(core.calls.filter(({ command }) => command === "execute_undo").map(({ args }) => args)).toEqual([
    { sessionId: "a", taskId: "t" },
    { sessionId: "b", taskId: "t", resolutions: resolutions.b },
  ]);
});

test("a sort that was put back from elsewhere holds up none of the others", async () => {
  const alreadyBack = (...back: string[]) =>
    startCore({
      execute_undo: ({ sessionId }: { sessionId: string }) =>
        back.includes(sessionId) ? refuse("Reworded.", "undo.already_undone") : kOneBack,
    });
  alreadyBack("a");
  expect(await undos.runUndo("history", ["a", "b"])).toMatchObject({ filesRestored: 1 });
  alreadyBack("a", "b");
  const failure = await undos.runUndo("history", ["a", "b"]).catch((failure) => failure);
  expect(undos.isAlreadyUndone(failure)).toBe(true);
});

test("Stop ends the sort that is being undone, and begins no other", async () => {
  const core = startCore({
    execute_undo({ sessionId, taskId }: { sessionId: string; taskId: string }) {
      core.send("undo-run-changed", { running: true, kind: "session", taskId, sessionId, total: 9 });
      if (sessionId === "b") void undos.stopUndo();
      return kOneBack; // It was done before the stop arrived.
    },
    cancel_sort_task: () => {},
  });
  const totals = await undos.runUndo("history", ["a", "b", "c", "d", "e"]);
  expect(totals).toMatchObject({ filesRestored: 2, cancelled: true });
});

test("every page sees how far an undo is, also one that was running before it opened", async () => {
  const core = startCore({
    get_running_undo: () => ({ kind: "session", taskId: "t", processed: 0, total: 0 }),
    cancel_sort_task: () => Promise.reject("no"),
  });
  await undos.watchUndo();
  expect(undos.undoButtonText("Undo")).toBe("Undo");

  core.send("undo-progress", { taskId: "another", processed: 5, total: 9 });
  core.send("undo-progress", { taskId: "t", processed: 1_200, total: 3_400 });
  expect(undos.undoButtonText("Undo")).toBe("Undoing… 1,200 of 3,400");

  await expect(undos.stopUndo()).rejects.toThrow("no");
  expect(undos.undo.running?.stopping).toBe(false); // So that it can be tried again.

  core.send("undo-run-changed", { running: false });
  expect(undos.undo.running).toBeNull();
});

test("an undo that ends while the page asks for it is not shown for ever", async () => {
  const core = startCore({
    get_running_undo() {
      core.send("undo-run-changed", { running: false }); // It overtakes the answer.
      return { kind: "session", taskId: "t", processed: 0, total: 0 };
    },
  });
  await undos.watchUndo();
  expect(undos.undo.running).toBeNull();
});
