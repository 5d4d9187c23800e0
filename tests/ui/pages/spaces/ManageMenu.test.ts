import { fireEvent, render, screen } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";
import { toast } from "../../../../ui/components/toast.svelte";
import ManageMenu from "../../../../ui/pages/spaces/head/ManageMenu.svelte";
import { keptFolders } from "../../../../ui/pages/spaces/state/folders";
import { loadSpaces } from "../../../../ui/spaces/spaces.svelte";
import { startCore } from "../../core";
import { space, spaceCommands } from "../../spaces/space";

test("of a folder that is deleted nothing more is read", async () => {
  let endReading = (_: object) => {};
  const { calls } = startCore({
    ...spaceCommands([space()]),
    get_or_create_device_id: () => "d",
    ingest_directory: () => new Promise((resolve) => (endReading = resolve)),
    cancel_sort_task: () => endReading({ totalFiles: 3, remaining: 0, errors: [], stoppedEarly: true }),
    delete_space: () => null,
  });
  await loadSpaces();
  render(ManageMenu, { space: space(), isSwitching: false, ontogglepause: vi.fn() });
  const indexing = keptFolders.get().indexing.index([space().folderPath]);
  const called = () => calls.map(({ command }) => command);
  await vi.waitFor(() => expect(called()).toContain("ingest_directory"));
  await fireEvent.click(screen.getByRole("button", { name: "Manage" }));
  await fireEvent.click(screen.getByRole("menuitem", { name: "Delete folder" }));
  await fireEvent.click(screen.getByRole("button", { name: "Yes, delete" }));
  await vi.waitFor(() => expect(called()).toContain("delete_space"));
  expect(called()).toContain("cancel_sort_task");
  await indexing;
});

test.each([
  [3, "Everything that can be read here has been read already."],
  [0, "There is no text to read in this folder. Search finds pictures and videos by their names."],
])("reading a folder with %i readings again says why nothing is new", async (fileCount, expected) => {
  toast.clear();
  startCore({
    ...spaceCommands([space()]),
    get_or_create_device_id: () => "d",
    get_space_stats_cmd: () => ({ fileCount, entityCount: 0 }),
    ingest_directory: () => ({ totalFiles: 0, remaining: 0, errors: [] }),
  });
  await loadSpaces();
  render(ManageMenu, { space: space(), isSwitching: false, ontogglepause: vi.fn() });
  await fireEvent.click(screen.getByRole("button", { name: "Manage" }));
  await fireEvent.click(screen.getByRole("menuitem", { name: "Re-index" }));
  await vi.waitFor(() => expect(toast.list.map(({ message }) => message)).toEqual([expected]));
});
