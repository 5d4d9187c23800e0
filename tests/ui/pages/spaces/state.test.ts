import { render, screen } from "@testing-library/svelte";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { toast } from "../../../../ui/components/toast.svelte";
import { Review } from "../../../../ui/pages/spaces/aiStep/state/review.svelte";
import { Standing } from "../../../../ui/pages/spaces/aiStep/state/standing.svelte";
import { crumbsTo } from "../../../../ui/pages/spaces/contents/places";
import AssignedRules from "../../../../ui/pages/spaces/rules/AssignedRules.svelte";
import { Details } from "../../../../ui/pages/spaces/state/details.svelte";
import { onFolderChanges } from "../../../../ui/pages/spaces/state/folderChanges";
import { keptFolders } from "../../../../ui/pages/spaces/state/folders";
import { Indexing } from "../../../../ui/pages/spaces/state/indexing.svelte";
import { SpaceRun } from "../../../../ui/pages/spaces/state/spaceRun.svelte";
import { AutoTag } from "../../../../ui/pages/spaces/tags/autoTag.svelte";
import { loadSpaces } from "../../../../ui/spaces/spaces.svelte";
import { navigate } from "../../../../ui/state/router.svelte";
import { runUndo } from "../../../../ui/state/undo.svelte";
import { refuse, startCore } from "../../core";
import { space, spaceCommands } from "../../spaces/space";

const directory = space().folderPath;
const shown = () => toast.list.map(({ message }) => message);

afterEach(() => {
  toast.clear();
  vi.useRealTimers();
});

test.each([
  [
    "three passes",
    [{ remaining: 700 }, { remaining: 200 }, { totalFiles: 200 }],
    ["1/1200", "501/1200", "1001/1200"],
  ],
  ["every file failed", [{ remaining: 700, errors: Array(500).fill("No") }], ["1/1200"]],
  ["the core gave up", [{ remaining: 700, stoppedEarly: true }], ["1/1200"]],
])("indexing counts through its passes and ends with one notice: %s", async (_, passes, expected) => {
  const counts: string[] = [];
  const core = startCore({
    ...spaceCommands([space()]),
    get_or_create_device_id: () => "d",
    get_space_stats_cmd: () => ({ fileCount: 1_200 }),
    ingest_directory() {
      const pass = { totalFiles: 500, remaining: 0, errors: [], ...passes[counts.length]! };
      const progress = { directory, total: pass.totalFiles, remaining: pass.remaining };
      core.send("ingestion-progress", { ...progress, processed: 0, currentFile: "a.txt" });
      core.send("ingestion-progress", { ...progress, processed: pass.totalFiles, currentFile: "" });
      const { current, total } = indexing.countOf(directory)!;
      counts.push(`${current}/${total}`);
      return pass;
    },
  });
  await loadSpaces();
  const indexing = new Indexing();
  await Promise.all([indexing.index([directory]), indexing.index([directory])]);
  expect(counts).toEqual(expected);
  expect(indexing.countOf(directory)).toBeUndefined();
  expect(shown()).toEqual([expect.stringContaining("Finished reading")]);
  expect(toast.list[0]!.duration).toBeGreaterThan(0); // It lies on whatever the person does by now.
});

test("a watched folder is read as far down as it goes", async () => {
  const core = startCore({
    ...spaceCommands([space()]),
    get_or_create_device_id: () => "d",
    get_space_stats_cmd: () => ({ fileCount: 1 }),
    ingest_directory: () => ({ totalFiles: 1, remaining: 0, errors: [] }),
  });
  await loadSpaces();
  await new Indexing().index([directory]);
  const { args } = core.calls.find(({ command }) => command === "ingest_directory")!;
  // Without a number, it would be ten. A path of the greatest length has some 2,000 folders.
  expect((args as { maxDepth?: number }).maxDepth).toBeGreaterThan(2_000);
});

test("the end of a reading stands on the Folders page while that is open", async () => {
  startCore({
    ...spaceCommands([space()]),
    get_or_create_device_id: () => "d",
    get_space_stats_cmd: () => ({ fileCount: 3 }),
    ingest_directory: () => ({ totalFiles: 3, remaining: 0, errors: [] }),
  });
  await loadSpaces();
  navigate("/spaces");
  onTestFinished(() => navigate("/"));
  const indexing = new Indexing();
  await indexing.index([directory]);
  expect(indexing.finished).toMatchObject({ space: { folderPath: directory } });
  expect(shown()).toEqual([]);
});

test.each<[string, { fileCount: number; phrase?: object; looseCount?: number }, RegExp[]]>([
  [
    "that there is no model",
    { fileCount: 3, phrase: { code: "llm.no_model", facts: {} } },
    [/^Finished .* need a language model\.$/],
  ],
  [
    "that the model died",
    {
      fileCount: 3,
      phrase: {
        code: "reading.failed",
        facts: { file: "a.txt", cause: { code: "llm.no_server", facts: { server: "Ollama" } } },
      },
    },
    [/need a language model\. .*Ollama/],
  ],
  [
    "the others behind one bad answer",
    { fileCount: 3, phrase: { code: "llm.unreadable", facts: { words: "?" } } },
    [/the 2 loose files into folders\?$/],
  ],
  ["a drive that was pulled out", { fileCount: 0 }, []],
  ["that no file is loose", { fileCount: 3, looseCount: 0 }, [/^Finished reading \w+\.$/]],
])("the end of a reading doesn't hide %s", async (_, { fileCount, phrase, looseCount = 2 }, expected) => {
  startCore({
    ...spaceCommands([space()]),
    count_files_fast: () => ({ total: looseCount }),
    get_or_create_device_id: () => "d",
    get_space_stats_cmd: () => ({ fileCount }),
    ingest_directory: () => ({
      totalFiles: 3,
      remaining: 0,
      errors: phrase ? ["No"] : [],
      errorPhrases: phrase && [phrase],
    }),
  });
  await loadSpaces();
  await new Indexing().index([directory]);
  expect(shown()).toEqual(expected.map((text) => expect.stringMatching(text)));
  expect(toast.list.map(({ action }) => !!action)).toEqual(expected.map(() => looseCount > 0));
});

test("a pass that was begun elsewhere shows until its last event, or until it stalls", async () => {
  vi.useFakeTimers();
  const { send } = startCore();
  const indexing = new Indexing();
  await vi.advanceTimersByTimeAsync(0);
  const tell = (currentFile: string) =>
    send("ingestion-progress", { directory, processed: 3, total: 3, remaining: 0, currentFile });
  tell("last.txt");
  expect([indexing.countOf(directory), indexing.countOf("/home/ann/In")]).toEqual([
    { current: 3, total: 3 },
    undefined,
  ]);
  tell("");
  expect(indexing.countOf(directory)).toBeUndefined();
  tell("slow.txt");
  vi.advanceTimersByTime(180_000);
  expect([indexing.countOf(directory), shown()]).toEqual([undefined, []]);
});

test("a preview whose automations were edited goes, so that the page offers a new one", async () => {
  const preview = { runId: "run", spaceId: "in", trigger: "manual", status: "pending", rows: [] };
  startCore({
    get_rules_then_ai_run: () => ({ preview, result: null }),
    apply_rules_then_ai: () => refuse("The automations have changed.", "ai_step.rules_changed"),
  });
  const review = new Review(new Standing("in"));
  await review.open("run");
  await review.apply(review.run!);
  expect([review.run, review.error]).toEqual([undefined, expect.stringContaining("Run a new preview")]);
});

test("a run whose files were put back from a notice is undone here, too", async () => {
  const preview = { runId: "run", spaceId: "in", trigger: "watcher", status: "applied", rows: [] };
  startCore({
    get_rules_then_ai_run: () => ({ preview, result: { aiSessionId: "ai", ruleSessionIds: [] } }),
    execute_undo: () => refuse("Reworded.", "undo.already_undone"),
  });
  const review = new Review(new Standing("in"));
  await review.open("run");
  await review.run!.undo();
  expect([review.run!.undoState, review.run!.undoNote]).toEqual(["done", ""]);
});

test.for([
  ["ai_step.run_settled", true],
  ["ai_step.run_gone", true],
  ["ai_step.database_failed", false],
] as const)("rejecting a batch that is refused with %s closes it: %s", async ([code, isClosed]) => {
  const preview = { runId: "run", spaceId: "in", trigger: "manual", status: "pending", rows: [] };
  startCore({
    get_rules_then_ai_run: () => ({ preview, result: null }),
    dismiss_rules_then_ai: () => refuse("Reworded.", code, { status: "applied", cause: "disk full" }),
  });
  const review = new Review(new Standing("in"));
  await review.open("run");
  await review.dismiss(review.run!);
  expect([!review.run, review.error]).toEqual([
    isClosed,
    isClosed ? "" : "The local database could not save this: disk full",
  ]);
});

test("a burst of filing refreshes every three seconds, and once after its end", async () => {
  vi.useFakeTimers({ now: 0 });
  const { send } = startCore();
  const times: number[] = [];
  const end = onFolderChanges("inbox", () => times.push(Date.now()));
  await vi.advanceTimersByTimeAsync(0);
  for (let events = 0; events < 60; ++events) {
    send("watcher-rules-ran", { space_id: events < 40 ? "inbox" : "other" });
    vi.advanceTimersByTime(100);
  }
  end();
  expect(times).toEqual([3_000, 4_650]);
});

// Two rules have taken each of three files.
const matchedPaths = ["a", "b", "c"];
const results = [{ matchedPaths }, { matchedPaths }];
const kRan = {
  results,
  filesMatched: 6,
  filesProcessed: 6,
  filesChanged: 3,
  filesFailed: 0,
  filesSkipped: 0,
};

test.each([
  ["auto_on_open", {}, ["All rules complete: 3 files processed"]],
  ["auto_on_open", { filesProcessed: 0 }, []],
  ["manual", { filesProcessed: 0 }, ["Nothing to do: 3 files are already in place"]],
  ["manual", { results: [], errorMessage: "It is off." }, ["Failed to run rules: It is off."]],
  [
    "manual",
    { filesChanged: 2, filesFailed: 1, errorMessage: "It is off." },
    ["One rule did not run: It is off.", "Rules complete: 2 processed, 1 failed"],
  ],
] as const)("a run (%s) that ends with %o tells %o", async (trigger, more, expected) => {
  startCore({
    get_setting: () => null,
    get_files_for_sorting: () => ({ files: [{ path: "a.pdf" }] }),
    execute_rules_dry_run: () => ({ filesMatched: 3, filesMoved: 3 }),
    execute_rules: () => ({ ...kRan, ...more }),
  });
  await new SpaceRun().start(space(), ["rule"], trigger);
  expect(shown()).toEqual(expected);
});

test("that files were processed is said no longer once they are put back", async () => {
  startCore({
    get_setting: () => null,
    get_rules: () => [{ id: "rule", name: "Papers" }],
    get_files_for_sorting: () => ({ files: [{ path: "a.pdf" }] }),
    execute_rules_dry_run: () => ({ filesMatched: 3, filesMoved: 3 }),
    execute_rules: () => kRan,
    execute_undo: () => ({ filesRestored: 3 }),
  });
  const { overview, run } = keptFolders.get();
  await overview.load();
  const inbox = space({ ruleIds: ["rule"] });
  render(AssignedRules, { space: inbox });
  await run.start(inbox, ["rule"], "manual");
  const said = await screen.findByText(/3 files processed/);
  await runUndo("history", ["s"]);
  await expect.poll(() => said.isConnected).toBe(false);
});

test("nothing moves when the Space is left while its run is still being checked", async () => {
  const run = new SpaceRun();
  const core = startCore({
    get_setting: () => null,
    get_files_for_sorting: () => ({ files: [{ path: "a.pdf" }] }),
    execute_rules_dry_run() {
      run.decline("navigated_away");
      return { filesMatched: 3, filesMoved: 3 };
    },
  });
  await run.start(space(), ["rule"], "auto_on_open");
  expect(core.calls.map(({ command }) => command)).toContain("execute_rules_dry_run");
  expect(core.calls.map(({ command }) => command)).not.toContain("execute_rules");
});

test("a refresh keeps the chosen file while it is there; a folder that cannot be listed chooses none", async () => {
  let entries = [{ path: "/in/a" }];
  startCore({
    browse_directory: ({ path }: { path: string }) => (path === "/in" ? entries : Promise.reject("No")),
  });
  const details = new Details("/in");
  await details.goToFile("/in/a");
  await details.refresh();
  expect(details.file?.path).toBe("/in/a");
  entries = [];
  await details.refresh();
  expect(details.file).toBeUndefined();
  await details.goToFile("/locked/b");
  expect([details.file, details.listing.error]).toEqual([undefined, "No"]);
});

test("a folder that goes while it is open gives way to the next one above it that is left", async () => {
  let there = ["/in", "/in/a", "/in/a/b"];
  startCore({
    browse_directory: ({ path }: { path: string }) =>
      there.includes(path) ? [{ path: `${path}/file` }] : refuse("Reworded.", "folder.gone"),
  });
  const details = new Details("/in/");
  const shown = () => [details.folder, details.listing.value?.[0]?.path, !!details.listing.error];
  await details.browse("/in/a/b");
  there = ["/in"];
  await Promise.all([details.browse(details.folder), details.refresh()]);
  expect(shown()).toEqual(["/in", "/in/file", false]);
  there = ["/"]; // Its drive may come back.
  await details.refresh();
  expect(shown()).toEqual(["/in", "/in/file", true]);
  await details.browse("/in/a"); // Whoever asks for one hears that it is gone.
  expect(shown()).toEqual(["/in/a", undefined, true]);
});

test("a folder is listed as file managers do it: folders first, and 2 before 10", async () => {
  const entry = (name: string, isDirectory = false) => ({ name, path: `/in/${name}`, isDirectory });
  startCore({
    browse_directory: () => [entry("10.txt"), entry("2.txt"), entry("Week 10", true), entry("Week 2", true)],
  });
  const details = new Details("/in");
  await details.browse("/in");
  const names = details.listing.value?.map(({ name }) => name);
  expect(names).toEqual(["Week 2", "Week 10", "2.txt", "10.txt"]);
});

test.each([
  ["/in", "/in/", ["/in/"]],
  ["/in/a/b", "/in/", ["/in/", "/in/a", "/in/a/b"]],
  ["/inbox/a", "/in", ["/in", "/inbox/a"]],
])("the way to %s in the Space %s", (folder, path, expected) => {
  expect(crumbsTo(folder, { name: "In", path }).map(({ path }) => path)).toEqual(expected);
});

test("only the tags that are ticked are applied, at first those with a confidence of a half", async () => {
  const tag = (name: string, confidence: number) => ({ name, confidence });
  const core = startCore({
    suggest_tags_for_folder: () => [
      { filePath: "a", suggestions: [tag("sure", 0.5), tag("unsure", 0.49)] },
      { filePath: "b", suggestions: [tag("sure", 0.9)] },
    ],
    apply_tag_suggestions: () => ({ filesTagged: 1, tagsApplied: 1, filesFailed: 0 }),
  });
  const tags = new AutoTag("/in", "/in");
  await tags.suggest({ onlyUntagged: true, useLlm: false });
  tags.ticked.delete(tags.files[1]!.suggestions[0]!);
  await tags.apply();
  expect(core.calls.at(-1)!.args).toEqual({
    suggestions: [{ filePath: "a", suggestions: [tag("sure", 0.5)] }],
  });
});
