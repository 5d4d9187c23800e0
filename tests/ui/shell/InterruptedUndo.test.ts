import { render, screen, waitFor } from "@testing-library/svelte";
import { expect, test } from "vitest";
import { toast } from "../../../ui/components/toast.svelte";
import InterruptedUndo from "../../../ui/shell/InterruptedUndo.svelte";
import { navigate, route } from "../../../ui/state/router.svelte";
import { click } from "../click";
import { startCore } from "../core";

const interrupted = (sessionId: string, label: string, more: object) => ({
  kind: "session",
  sessionId,
  label,
  folderPath: "/home/ann/Letters",
  startedAt: "2026-01-01T00:00:00Z",
  restoredSoFar: 5,
  total: 8,
  ...more,
});

test("interrupted undos are offered one after the other; each choice does only what it says", async () => {
  const core = startCore({
    get_interrupted_undos: () => [
      interrupted("later", "Music", { prompt: "Rule: Music (3f1c6d1e-7f0a-4b63-9d55-0c1f6a2b7e90)" }),
      interrupted("left", "[folder_consolidation]", { prompt: "[folder_consolidation]", folders: 2 }),
      interrupted("finished", "Letters", { prompt: "Archived after upload to Clio" }),
      interrupted("all", "", { kind: "restore_everything", folderPath: "", total: null, folders: 3 }),
    ],
    dismiss_interrupted_undo: () => {},
    execute_undo: () => ({
      filesRestored: 3,
      filesSkipped: 0,
      filesFailed: 1,
      errors: ["Gone"],
      filesTraced: 0,
      cancelled: false,
    }),
  });
  const changed = () =>
    core.calls
      .filter(({ command }) => ["execute_undo", "dismiss_interrupted_undo"].includes(command))
      .map(({ command, args }) => [command, (args as { sessionId: string }).sessionId]);
  const press = (name: string) => click(screen.getByRole("button", { name }));

  render(InterruptedUndo);
  await screen.findByText(/“Music”/);
  screen.getByText(/about 5 of 8 files\./);
  await press("Decide later");
  await screen.findByText(/“Merge similar folders”/);
  screen.getByText(/about 5 of 8\./);
  await press("Leave as is");
  await screen.findByText(/“Letters”/);
  screen.getByText(/takes nothing out of Clio/);
  await press("Finish undo");
  await screen.findByText(/“Put everything back”/);
  screen.getByText(/about 2 files and 3 folders\./);
  await press("Open Activity");

  expect(screen.queryByRole("dialog")).toBeNull();
  expect(route.path).toBe("/history");
  await waitFor(() =>
    expect(changed()).toEqual([
      ["dismiss_interrupted_undo", "left"],
      ["execute_undo", "finished"],
    ]),
  );
  // One file could not be put back: that is no success.
  await waitFor(() => expect(toast.list).toMatchObject([{ variant: "warning" }]));
});

const kCheck = { canProceed: true, operations: [] as object[] };
const entry = (status: string, more = {}) => ({ operationId: "1", status, ...more });

test.each([
  ["whose places are free goes on", entry("ok"), true],
  ["of which only what is gone stays goes on", entry("missing"), true],
  ["into a taken place asks again", entry("conflict"), false],
  ["of what a later sort has moved on asks again", entry("moved_by_later_sort"), false],
])("an interrupted undo %s", async (_, operation, goesOn) => {
  navigate("/");
  const core = startCore({
    get_interrupted_undos: () => [
      interrupted("letters & more", "Letters", {}),
      interrupted("next", "Music", {}),
    ],
    preflight_undo: () => ({ ...kCheck, operations: [entry("ok"), operation] }),
  });
  const isUndone = () => core.calls.some(({ command }) => command === "execute_undo");
  render(InterruptedUndo);
  await click(await screen.findByRole("button", { name: "Finish undo" }));
  await waitFor(() => expect(isUndone() || route.path === "/history").toBe(true));
  expect(isUndone()).toBe(goesOn);
  expect(route.query.get("undo")).toBe(goesOn ? null : "letters & more");
  expect(screen.queryAllByText(/“Music”/)).toHaveLength(goesOn ? 1 : 0); // It would lie over the question.
});

test("whoever closes the offer while the undo is checked has decided later", async () => {
  let answer = (_check: object) => {};
  const core = startCore({
    get_interrupted_undos: () => [interrupted("1", "Letters", {}), interrupted("2", "Music", {})],
    preflight_undo: () => new Promise((resolve) => (answer = resolve)),
    cancel_sort_task: () => answer({ ...kCheck, cancelled: true }),
  });
  render(InterruptedUndo);
  await click(await screen.findByRole("button", { name: "Finish undo" }));
  await click(screen.getByRole("button", { name: "Decide later" }));
  await screen.findByText(/“Music”/);
  const commands = () => core.calls.map(({ command }) => command);
  await waitFor(() => expect(commands()).toContain("cancel_sort_task"));
  await new Promise((resolve) => setTimeout(resolve));
  expect(commands()).not.toContain("execute_undo");
  screen.getByText(/“Music”/);
});
