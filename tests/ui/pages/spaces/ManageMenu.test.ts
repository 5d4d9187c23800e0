import { fireEvent, render, screen } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";
import { toast } from "../../../../ui/components/toast.svelte";
import ManageMenu from "../../../../ui/pages/spaces/head/ManageMenu.svelte";
import { keptFolders } from "../../../../ui/pages/spaces/state/folders";
import { loadSpaces } from "../../../../ui/spaces/spaces.svelte";
import { startCore } from "../../core";
import { space, spaceCommands } from "../../spaces/space";

test("reading a folder again says so when there is nothing new", async () => {
  startCore({
    ...spaceCommands([space()]),
    get_or_create_device_id: () => "d",
    get_space_stats_cmd: () => ({ fileCount: 3, entityCount: 0 }),
    ingest_directory: () => ({ totalFiles: 0, remaining: 0, errors: [] }),
  });
  await loadSpaces();
  await keptFolders.get().overview.count(space().folderPath);
  render(ManageMenu, { space: space(), isSwitching: false, ontogglepause: vi.fn() });
  await fireEvent.click(screen.getByRole("button", { name: "Manage" }));
  await fireEvent.click(screen.getByRole("menuitem", { name: "Re-index" }));
  await vi.waitFor(() =>
    expect(toast.list.map(({ message }) => message)).toEqual([
      "Everything that can be read here has been read already.",
    ]),
  );
});
