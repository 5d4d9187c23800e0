import { render, screen } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";
import FinishedReading from "../../../../ui/pages/spaces/parts/FinishedReading.svelte";
import SpaceHead from "../../../../ui/pages/spaces/head/SpaceHead.svelte";
import SpaceList from "../../../../ui/pages/spaces/list/SpaceList.svelte";
import { keptFolders } from "../../../../ui/pages/spaces/state/folders";
import { loadSpaces, lookForFolders } from "../../../../ui/spaces/spaces.svelte";
import { enterTask } from "../../../../ui/state/atWork.svelte";
import { route } from "../../../../ui/state/router.svelte";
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

test("a folder that came in with a rule is indexed once the person adds it", async () => {
  const list = [space({ kgIngest: false })];
  startCore({
    ...spaceCommands(list),
    select_directory: () => list[0]!.folderPath,
    create_space: () => list[0],
  });
  await loadSpaces();
  render(SpaceList, { lastOpenedId: undefined, onopen: vi.fn() });
  await click(screen.getByRole("button", { name: "Add a folder" }));
  await vi.waitFor(() => expect(list[0]).toMatchObject({ kgIngest: true }));
});

test("what was read can be sorted where it lies by now, and not while it is gone", async () => {
  const letters = space({ folderPath: "/home/ann/Letters" });
  const list = [letters];
  startCore({
    ...spaceCommands(list),
    count_files_fast: ({ path: folder }: { path: string }) =>
      folder.includes("New") ? { total: 1 } : refuse("Gone", "folder.gone", { folder }),
  });
  await loadSpaces();
  keptFolders.get().indexing.finished = { space: letters, looseCount: 3 };
  render(FinishedReading);
  expect(screen.getByRole("status").textContent).toContain("Finished reading Inbox");
  await lookForFolders();
  await vi.waitFor(() => expect(screen.queryByRole("status")).toBeNull());

  list[0] = space({ name: "New", folderPath: "/home/ann/New" });
  await loadSpaces();
  await click(await screen.findByRole("button", { name: "Sort them now" }));
  expect(route.query.get("folder")).toBe("/home/ann/New");
});

test("what was read offers to sort those files that still lie loose when something has moved them", async () => {
  const letters = space();
  let total = 2;
  startCore({ ...spaceCommands([letters]), count_files_fast: () => ({ total }) });
  await loadSpaces();
  keptFolders.get().indexing.finished = { space: letters, looseCount: 3 };
  render(FinishedReading);
  await screen.findByText(/sort the 2 loose files/);
  total = 0;
  enterTask("1", "execute_rules")();
  await vi.waitFor(() => expect(screen.queryByRole("button", { name: "Sort them now" })).toBeNull());
});

test("what came while nobody watched is told, and the rules can run on just that", async () => {
  const inbox = space({ ruleIds: ["r1"], autoRunOnChange: true });
  let missed = ["/home/ann/Inbox/a.pdf", "/home/ann/Inbox/b.pdf"];
  const ran: unknown[] = [];
  startCore({
    ...spaceCommands([inbox]),
    missed_files: () => missed,
    forget_missed_files: () => void (missed = []),
    execute_rules_dry_run: ({ filePaths }: { filePaths: string[] }) => (ran.push(...filePaths), {}),
  });
  await loadSpaces();
  const { unmount } = render(SpaceList, { lastOpenedId: undefined, onopen: vi.fn() });
  await screen.findByText(/^2 new files aren’t filed yet/);
  unmount();
  render(SpaceHead, { space: inbox });
  await screen.findByText(/^2 new files aren’t filed yet/);
  await click(screen.getByRole("button", { name: "Run Rules" }));
  await vi.waitFor(() => expect(ran).toEqual(["/home/ann/Inbox/a.pdf", "/home/ann/Inbox/b.pdf"]));
  expect(screen.queryByText(/new files came/)).toBeNull();
});
