import { fireEvent, render, screen } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";
import { Drawer } from "../../../ui/integrations/clio/drawer.svelte";
import { bareMatter, labelOf, searchMatters } from "../../../ui/integrations/clio/matters";
import Review from "../../../ui/integrations/clio/Review.svelte";
import { countsOf, nearMissGroups, rowOfMatch } from "../../../ui/integrations/clio/rows";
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

// What the core knows when the first files are analyzed. The others can't be, where a reason is given.
const analyzed = (count: number, reason?: string) => ({
  clio_known_contents: ({ filePaths }: { filePaths: string[] }) =>
    filePaths.map((path) =>
      Number(path.slice(4)) < count
        ? { entities: [{ kind: "person", value: "Ann" }], readiness: "ready" }
        : { entities: [], readiness: reason ? "metadata" : "pending", readinessReason: reason ?? "not_read" },
    ),
});

test.each([
  [4, 0, "review"],
  [10, 5, "review"],
  [10, 4, "precheck"],
])("without analysis, %i files of which %i are analyzed lead to the %s", async (count, known, phase) => {
  const { drawer } = await previewOf(count, {
    ...analyzed(known, "analysis_disabled"),
    get_setting: () => "false",
  });
  expect([drawer.phase, drawer.listing.files.length]).toEqual([phase, count]);
  expect(drawer.rows.some(({ isUnreadable }) => isUnreadable)).toBe(false);
});

test("new scans among files of earlier days are read before they are matched; for many the page asks", async () => {
  let known = 90;
  const clio_match_matters = vi.fn((_: { files: { entities: unknown[] }[] }) => ({ results: [], stats: {} }));
  const { drawer } = await previewOf(93, {
    clio_known_contents: (args: { filePaths: string[] }) => analyzed(known).clio_known_contents(args),
    ingest_directory: () => ({ totalFiles: (known = 93) }),
    clio_match_matters,
  });
  expect(drawer.phase).toBe("review");
  expect(clio_match_matters.mock.lastCall![0].files.every(({ entities }) => entities.length)).toBe(true);

  const { drawer: other, timesCalled } = await previewOf(93, analyzed(60));
  expect([other.phase, timesCalled("ingest_directory")]).toEqual(["precheck", 0]);
});

test("e-mails, which can't be read, are not asked about, and their rows say so", async () => {
  const { drawer, timesCalled } = await previewOf(30, analyzed(28, "unsupported_type"));
  expect([drawer.phase, timesCalled("ingest_directory")]).toEqual(["review", 0]);
  expect(drawer.rows.filter(({ isUnreadable }) => isUnreadable).map(({ path }) => path)).toEqual([
    "/in/28",
    "/in/29",
  ]);
});

test.each([
  [60, 1],
  [2, 1],
  [0.5, 0],
])("matters that were read %i minutes ago are read anew %i times", async (minutes, times) => {
  let last_full_refresh_at = new Date(Date.now() - minutes * 60_000).toISOString();
  const { timesCalled } = await previewOf(1, {
    ...analyzed(1),
    clio_get_status: () => ({ connected: true, last_full_refresh_at }),
    clio_refresh_matter_index: () => ((last_full_refresh_at = new Date().toISOString()), 1),
  });
  expect(timesCalled("clio_refresh_matter_index")).toBe(times);
});

test("a matter that was made half a minute after the last look is found", async () => {
  const last_full_refresh_at = new Date(Date.now() - 30_000).toISOString();
  let known: object[] = [];
  startCore({
    clio_get_status: () => ({ connected: true, last_full_refresh_at }),
    clio_refresh_matter_index: () => (known = [{ id: "7" }]).length,
    clio_search_matters: () => known,
  });
  expect(await searchMatters("Hartley")).toEqual([{ id: "7" }]);
});

test("an analysis that finds nothing ends after one pass; a failing model keeps the matches so far", async () => {
  const match = { file_path: "/in/0", matches: [{ matter_id: "57" }], default_action: "upload" };
  const clio_match_matters = vi
    .fn()
    .mockResolvedValueOnce({ results: [match], stats: {} })
    .mockRejectedValue("timed out");
  const { drawer, timesCalled } = await previewOf(120, {
    ...analyzed(0),
    ingest_directory: () => ({}),
    clio_match_matters,
  });
  await drawer.analyze();
  expect([timesCalled("ingest_directory"), timesCalled("clio_match_matters")]).toEqual([1, 2]);
  expect(drawer.error).toContain("timed out");
  expect(countsOf(drawer.rows)).toMatchObject({ ready: 1, needMatter: 119 });
});

test("files about which the model gave no readable answer are told", async () => {
  const { drawer } = await previewOf(12, {
    ...analyzed(12),
    clio_match_matters: () => ({ results: [], stats: {}, failure: "it has no list" }),
  });
  expect([drawer.phase, drawer.error]).toEqual(["review", expect.stringContaining("it has no list")]);
});

test.each(["12a", "0", "9007199254740993"])("nothing is queued for the matter %s", async (id) => {
  const { drawer, timesCalled } = await previewOf(1, {}, id);
  await drawer.upload();
  expect([drawer.phase, drawer.error]).toEqual(["review", `Invalid matter id: ${id}`]);
  expect(timesCalled("clio_enqueue_upload_batch")).toBe(0);
});

test("once a matter is picked, the next press on “Override” opens the picker again", async () => {
  const matter = bareMatter("57");
  const { drawer } = await previewOf(1, { ...analyzed(1), clio_search_matters: () => [matter] });
  render(Review, { drawer });
  for (const before of ["", labelOf(matter)]) {
    const picker = screen.getByRole("combobox");
    expect(picker).toHaveProperty("value", before);
    await fireEvent.focus(picker);
    await fireEvent.input(picker, { target: { value: "57" } });
    await fireEvent.click(await screen.findByRole("option"));
    await vi.waitFor(() => expect(document.activeElement?.textContent.trim()).toBe("Override"));
    await fireEvent.click(document.activeElement!);
  }
  expect(screen.getByRole("combobox")).toHaveProperty("value", labelOf(matter));
});

test("of two clients with one name each is a choice, and no button for a group files into either", async () => {
  const walshes = ["142", "150"].map((id) => ({
    ...bareMatter(id),
    display_number: id,
    client_name: "James Walsh",
  }));
  const matches = walshes.map((matter) => ({ matter_id: matter.id, confidence: 0.5, rationale: "", matter }));
  const { drawer } = await previewOf(2, {
    ...analyzed(2),
    clio_match_matters: () => ({
      results: ["/in/0", "/in/1"].map((file_path) => ({
        ...{ file_path, matches, top_confidence: 0.5, default_action: "skip", is_tie: true },
      })),
      stats: {},
    }),
  });
  render(Review, { drawer });
  expect(screen.queryByRole("button", { name: /Include all/ })).toBeNull();
  expect(countsOf(drawer.rows)).toMatchObject({ needMatter: 2 });
  await fireEvent.click(screen.getAllByRole("button", { name: "150 — James Walsh" })[1]!);
  expect(drawer.rows.map(({ matter, action }) => [matter?.id, action])).toEqual([
    [undefined, "skip"],
    ["150", "upload"],
  ]);
});

test("from a matter in Clio all files go there but those that surely belong to another one", async () => {
  const match = (n: number, matter_id: string, default_action: string) => ({
    file_path: `/in/${n}`,
    matches: [{ matter_id }],
    default_action,
  });
  const tie = (n: number, ...ids: string[]) => ({
    ...match(n, "", "skip"),
    ...{
      matches: ids.map((matter_id) => ({ matter_id, confidence: 0.9 })),
      is_tie: true,
      top_confidence: 0.9,
    },
  });
  const results = [
    match(0, "57", "upload"),
    match(1, "58", "upload"),
    match(2, "58", "needs_review"),
    tie(3, "58", "59"), // Both are another client's.
    tie(4, "58", "57"),
  ];
  const { drawer } = await previewOf(6, { clio_match_matters: () => ({ results, stats: {} }) }, "57");
  expect(drawer.rows.map(({ matter, action }) => [matter?.id, action])).toEqual([
    ["57", "upload"],
    ["58", "skip"],
    ["57", "upload"],
    [undefined, "skip"],
    ["57", "upload"],
    ["57", "upload"],
  ]);
});

test("matches that wait for a person are counted apart, and grouped by matter", () => {
  const matched = (path: string, id: string, confidence: number, action: "skip" | "upload" = "skip") =>
    rowOfMatch({
      file_id: path,
      file_path: path,
      no_match: false,
      matches: [{ matter_id: id, confidence, rationale: "", matter: bareMatter(id) }],
      top_confidence: confidence,
      is_tie: false,
      default_action: action,
      category_id: null,
      category_name: null,
      suggested_name: null,
    });
  const rows = [
    matched("a", "1", 0.45),
    matched("b", "2", 0.5),
    matched("c", "2", 0.97), // Something else in the reply was doubtful.
    matched("e", "2", 0.44),
    { ...matched("f", "2", 0.97, "upload"), action: "skip" as const }, // So the person has decided.
  ];
  expect(countsOf(rows)).toEqual({ ready: 0, needMatter: 0, nearMiss: 3, toSkip: 2 });
  expect(nearMissGroups(rows).map((group) => group.map(({ path }) => path))).toEqual([["b", "c"], ["a"]]);
});
