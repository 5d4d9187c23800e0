import { expect, test, vi } from "vitest";
import { Drawer } from "../../../ui/integrations/clio/drawer.svelte";
import { bareMatter } from "../../../ui/integrations/clio/matters";
import { countsOf, nearMissGroups, type Row } from "../../../ui/integrations/clio/rows";
import { startCore } from "../core";

async function previewOf(count: number, commands: Parameters<typeof startCore>[0], matter?: string) {
  const paths = ["/in/Quorva Uploaded/old.pdf", ...Array.from({ length: count }, (_, n) => `/in/${n}`)];
  const core = startCore({
    get_files_for_sorting: () => ({ files: paths.map((path) => ({ path, name: path, extension: "" })) }),
    clio_match_matters: () => ({ results: [], stats: {} }),
    get_setting: () => "true",
    get_or_create_device_id: () => "device",
    ...commands,
  });
  const drawer = new Drawer({ folder: "/in", matter: matter === undefined ? undefined : bareMatter(matter) });
  await vi.waitUntil(() => drawer.phase === "pick", 60_000);
  await drawer.buildPreview();
  return {
    drawer,
    timesCalled: (name: string) => core.calls.filter(({ command }) => command === name).length,
  };
}

const entitiesIn = (analyzed: number) => ({
  get_file_entities_cmd: ({ filePath }: { filePath: string }) =>
    Number(filePath.slice(4)) < analyzed ? [{ kind: "person", name: "Ann" }] : [],
});

test.each([
  [4, 0, "review"],
  [10, 5, "review"],
  [10, 4, "precheck"],
])("%i files of which %i are analyzed lead to the %s", async (count, analyzed, phase) => {
  const { drawer } = await previewOf(count, entitiesIn(analyzed));
  expect([drawer.phase, drawer.listing.files.length]).toEqual([phase, count]);
});

test("an analysis that finds nothing ends after one pass; a failing model keeps the matches so far", async () => {
  const match = { file_path: "/in/0", matches: [{ matter_id: "57" }], default_action: "upload" };
  const clio_match_matters = vi
    .fn()
    .mockResolvedValueOnce({ results: [match], stats: {} })
    .mockRejectedValue("timed out");
  const { drawer, timesCalled } = await previewOf(120, {
    ...entitiesIn(0),
    ingest_directory: () => ({}),
    clio_match_matters,
  });
  await drawer.analyze();
  expect([timesCalled("ingest_directory"), timesCalled("clio_match_matters")]).toEqual([1, 2]);
  expect(drawer.error).toContain("timed out");
  expect(countsOf(drawer.rows)).toMatchObject({ ready: 1, needMatter: 119 });
});

test.each(["12a", "0", "9007199254740993"])("nothing is queued for the matter %s", async (id) => {
  const { drawer, timesCalled } = await previewOf(1, {}, id);
  await drawer.upload();
  expect([drawer.phase, drawer.error]).toEqual(["review", `Invalid matter id: ${id}`]);
  expect(timesCalled("clio_enqueue_upload_batch")).toBe(0);
});

test("near matches are counted apart, and grouped by matter", () => {
  const skipped = (path: string, id: string, confidence: number): Row => ({
    path,
    action: "skip",
    matter: bareMatter(id),
    confidence,
  });
  const rows = [
    skipped("a", "1", 0.45),
    skipped("b", "2", 0.5),
    skipped("c", "2", 0.64),
    skipped("d", "2", 0.65),
    skipped("e", "2", 0.44),
  ];
  expect(countsOf(rows)).toEqual({ ready: 0, needMatter: 0, nearMiss: 3, toSkip: 2 });
  expect(nearMissGroups(rows).map((group) => group.map(({ path }) => path))).toEqual([["b", "c"], ["a"]]);
});
