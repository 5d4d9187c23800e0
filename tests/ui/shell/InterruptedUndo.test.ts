import { render, screen, waitFor } from "@testing-library/svelte";
import { expect, test } from "vitest";
import { toast } from "../../../ui/components/toast.svelte";
import InterruptedUndo from "../../../ui/shell/InterruptedUndo.svelte";
import { route } from "../../../ui/state/router.svelte";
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
      interrupted("finished", "Letters", {}),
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
