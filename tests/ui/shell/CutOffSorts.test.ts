import { render, screen, waitFor } from "@testing-library/svelte";
import { expect, onTestFinished, test } from "vitest";
import CutOffSorts from "../../../ui/shell/CutOffSorts.svelte";
import { navigate } from "../../../ui/state/router.svelte";
import { watchUndo } from "../../../ui/state/undo.svelte";
import { startCore } from "../core";

test("a sort that was cut off is told until nothing is left to undo, wherever it was undone", async () => {
  const sorts = [
    { sessionId: "deleted", folder: "Deleted", count: 2 },
    { sessionId: "photos", folder: "Photos", count: 3 },
    { sessionId: "music", folder: "Music", count: 5, folders: 2 },
  ];
  const undone = new Set<string>();
  const core = startCore({
    get_setting: () => JSON.stringify(sorts),
    save_setting: () => {},
    get_running_undo: () => null,
    get_sort_history: () => ({
      sessions: sorts.map(({ sessionId: id }) => ({
        id,
        undoneAt: undone.has(id) ? "2026-01-01" : null,
        isGone: id === "deleted" && undone.size > 0,
      })),
    }),
  });
  await watchUndo();
  render(CutOffSorts);
  await screen.findByText(/Photos/);

  core.send("undo-run-changed", { running: true, taskId: "undo-1", sessionId: "photos" });
  undone.add("photos");
  core.send("undo-run-changed", { running: false });

  await waitFor(() => expect(screen.queryByText(/Photos|Deleted/)).toBeNull());
  screen.getByText(/Music was cut off after 3 files and 2 folders/);
  expect(core.calls).toContainEqual({
    command: "save_setting",
    args: { key: "cut_off_sorts", value: JSON.stringify(sorts.slice(2)) },
  });
});

test("Activity isn't offered where it is open", async () => {
  startCore({
    get_setting: () => JSON.stringify([{ sessionId: "photos", folder: "Photos", count: 3 }]),
  });
  render(CutOffSorts);
  await screen.findByRole("button", { name: "Open Activity" });
  navigate("/history");
  onTestFinished(() => navigate("/"));
  await waitFor(() => expect(screen.queryByRole("button", { name: "Open Activity" })).toBeNull());
  screen.getByRole("button", { name: "Close" });
});
