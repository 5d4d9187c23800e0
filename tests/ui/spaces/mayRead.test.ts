import { cleanup, render, screen } from "@testing-library/svelte";
import { beforeEach, expect, test, vi } from "vitest";
import type { LlmSettingsView } from "../../../ui/generated/commands";
import { Drawer } from "../../../ui/integrations/clio/drawer.svelte";
import { Contents } from "../../../ui/pages/sort/state/contents.svelte";
import type { Folder } from "../../../ui/pages/sort/state/folder.svelte";
import { Preparation } from "../../../ui/plan/preparation.svelte";
import type { ScannedFile } from "../../../ui/plan/planReview";
import SpaceHead from "../../../ui/pages/spaces/head/SpaceHead.svelte";
import SpaceList from "../../../ui/pages/spaces/list/SpaceList.svelte";
import AnalysisOff from "../../../ui/pages/spaces/parts/AnalysisOff.svelte";
import ReadFolders from "../../../ui/pages/spaces/parts/ReadFolders.svelte";
import { loadSpaces } from "../../../ui/spaces/spaces.svelte";
import { showAiSettings } from "../../../ui/state/ai.svelte";
import { click } from "../click";
import { startCore } from "../core";
import { space, spaceCommands } from "./space";

const press = async (name: string) => click(await screen.findByRole("button", { name }));
const unindexed = space({ id: "old", folderPath: "/old", kgIngest: false });

// Each leads to 1,200 files that nobody has read.
const doors: Record<string, () => Promise<unknown>> = {
  async "turning content analysis on"() {
    render(AnalysisOff);
    await press("Turn it on and read my folders");
  },
  async "reading all folders"() {
    render(ReadFolders, { onanswer: vi.fn() });
    await press("Read my folders");
  },
  async "turning search indexing on"() {
    render(SpaceHead, { space: unindexed });
    await press("Turn search indexing on");
  },
  async "adding a folder"() {
    render(SpaceList, { lastOpenedId: undefined, onopen: vi.fn() });
    await press("Add a folder");
  },
  async "analyzing what is to be sorted"() {
    const folder = { path: "/old", fileCount: 1_200, files: Array(1_200).fill({}) };
    void new Contents(folder as unknown as Folder).analyze();
  },
  async "sorting by contents"() {
    const files = Array.from({ length: 1_200 }, (_, n) => ({ path: `/old/${n}`, readiness: "pending" }));
    const preparation = new Preparation("sort_page");
    void preparation.run(
      () => Promise.resolve(files as unknown as ScannedFile[]),
      new AbortController().signal,
    );
  },
  async "sorting to Clio"() {
    const drawer = new Drawer({ folder: "/old" });
    await vi.waitUntil(() => drawer.phase === "pick");
    await drawer.buildPreview();
    expect(drawer.phase).toBe("precheck");
    void drawer.turnAnalysisOn();
  },
};

function start() {
  let isAnalysisOn = "false";
  const list = [space({ folderPath: "/a" }), space({ id: "b", folderPath: "/b" }), unindexed];
  const core = startCore({
    ...spaceCommands(list),
    count_files_fast: () => ({ total: 1_200 }),
    get_space_stats_cmd: ({ folderPath }: { folderPath: string }) =>
      folderPath.length === 2 ? { fileCount: 700, withoutCard: 100 } : { fileCount: 0, withoutCard: 0 },
    select_directory: () => "/new",
    create_space: (given: object) => list[list.push(space({ ...given, id: `${list.length}` })) - 1],
    get_or_create_device_id: () => "d",
    get_setting: () => isAnalysisOn,
    save_setting: ({ value }: { value: string }) => void (isAnalysisOn = value),
    ingest_directory: () => ({ totalFiles: 0, remaining: 0, errors: [] }),
    get_files_for_sorting: () => ({
      files: Array.from({ length: 1_200 }, (_, n) => ({ path: `/old/${n}`, name: `${n}`, extension: "" })),
    }),
    clio_match_matters: () => ({ results: [], stats: {} }),
    clio_known_contents: ({ filePaths }: { filePaths: string[] }) =>
      filePaths.map(() => ({ entities: [], readiness: "pending" })),
  });
  const read = ["ingest_directory", "prepare_files_for_sort"];
  return () => core.calls.map(({ command }) => (read.includes(command) ? "read" : command));
}

beforeEach(() => {
  showAiSettings({ strategy: "byok", byokProvider: "openai" } as LlmSettingsView);
});

test.each(Object.keys(doors))("%s asks once before many files go to a paid provider", async (door) => {
  const called = start();
  await loadSpaces();
  await doors[door]!();
  const question = await screen.findByRole("alertdialog");
  expect(question.textContent).toMatch(/Up to 1,200 files.*OpenAI receives about 4 KB of each document/);
  await press("Cancel");
  await vi.waitFor(() => expect(screen.queryByRole("alertdialog")).toBeNull());
  await new Promise((resolve) => setTimeout(resolve));
  expect(called()).not.toContain("read");
  expect(called()).not.toContain("save_setting");

  cleanup();
  await doors[door]!();
  await press("Index files");
  await vi.waitFor(() => expect(called()).toContain("read"));
  expect(screen.queryByRole("alertdialog")).toBeNull();
});
