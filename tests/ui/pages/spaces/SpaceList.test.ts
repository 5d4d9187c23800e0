import { render, screen } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";
import SpaceList from "../../../../ui/pages/spaces/list/SpaceList.svelte";
import { loadSpaces } from "../../../../ui/spaces/spaces.svelte";
import { click } from "../../click";
import { refuse, startCore } from "../../core";
import { space, spaceCommands } from "../../spaces/space";

test("of a folder that was renamed while nobody watched, the person says where it is now", async () => {
  const list = [space(), space({ id: "named", name: "My papers", folderPath: "/home/ann/Papers" })];
  startCore({
    ...spaceCommands(list),
    count_files_fast: ({ path: folder }: { path: string }) =>
      folder.includes("New") ? { total: 1 } : refuse("Gone", "folder.gone", { folder }),
    select_directory: () => "/home/ann/New",
    get_space_stats_cmd: () => ({ fileCount: 3, entityCount: 0 }),
    get_rules: () => [],
  });
  await loadSpaces();
  render(SpaceList, { lastOpenedId: undefined, onopen: vi.fn() });
  const buttons = () => screen.queryAllByRole("button", { name: "Choose where it is now…" });
  await vi.waitFor(() => expect(buttons()).toHaveLength(2));
  await click(buttons()[0]!);
  await vi.waitFor(() => expect(buttons()).toHaveLength(1));
  expect(list[0]).toMatchObject({ name: "New", folderPath: "/home/ann/New" });
  await click(buttons()[0]!);
  await vi.waitFor(() => expect(list[1]).toMatchObject({ name: "My papers", folderPath: "/home/ann/New" }));
});
