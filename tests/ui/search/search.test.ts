import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { SmartSearchHit } from "../../../ui/generated/commands";
import { matchReason } from "../../../ui/search/resultTexts";
import { Search } from "../../../ui/search/search.svelte";
import { refuse, startCore } from "../core";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const kGone = "/t/gone"; // Deleted, and nobody has told.

const hit = (fileName: string): SmartSearchHit => ({
  fileName,
  filePath: `/t/${fileName}`,
  score: 1,
  matchedEntities: [],
  matchReasons: [],
});

// Each stage answers when the test says so.
function searchWithSlowCore() {
  const waiting = new Map<string, (answer: unknown) => void>();
  const later = (stage: string) => (args: { query: string }) =>
    new Promise((resolve) => waiting.set(`${stage} ${args.query}`, resolve));
  const { calls, send } = startCore({
    typeahead_search: later("lookup"),
    smart_search_explained: later("smart"),
    open_file: () => null, // Also of a file that is gone, whose folder it opens.
    get_file_metadata: ({ path }: { path: string }) =>
      path === kGone ? refuse("File does not exist", "files.missing", { file: path }) : {},
  });
  const search = new Search("search");
  const answer = async (stage: "lookup" | "smart", query: string, names: string[]) => {
    await vi.advanceTimersByTimeAsync(0);
    const results = names.map(hit);
    waiting.get(`${stage} ${query}`)!(
      stage === "lookup" ? results : { results, interpretedQuery: null, relaxedConstraints: [] },
    );
    await vi.advanceTimersByTimeAsync(0);
    return search.results.map(({ fileName }) => fileName);
  };
  const argsOf = (name: string) => calls.filter(({ command }) => command === name).map(({ args }) => args);
  return { search, answer, argsOf, send };
}

test("only what is still typed is looked up and refined, and late answers are dropped", async () => {
  const { search, answer, argsOf } = searchWithSlowCore();
  for (const query of ["t", "ta", "tax"]) {
    search.start(query);
    await vi.advanceTimersByTimeAsync(100);
  }
  await vi.advanceTimersByTimeAsync(200);
  expect(argsOf("smart_search_explained")).toEqual([{ query: "tax", limit: 21 }]);
  expect(await answer("lookup", "t", ["old"])).toEqual([]);
  expect(await answer("lookup", "tax", ["found"])).toEqual(["found"]);
  expect(argsOf("typeahead_search").map((args) => (args as { query: string }).query)).toEqual(["t", "tax"]);
  expect(await answer("smart", "tax", ["smart"])).toEqual(["smart"]);
  expect(search.isBusy).toBe(false);
});

test("while the model is asked, only the newest text waits", async () => {
  const { search, answer, argsOf } = searchWithSlowCore();
  for (const query of ["tax", "tax letter", "tax letter of May"]) {
    search.start(query);
    await vi.advanceTimersByTimeAsync(1000);
  }
  const asked = () => argsOf("smart_search_explained").map((args) => (args as { query: string }).query);
  expect(asked()).toEqual(["tax"]);
  expect(search.isBusy).toBe(true);
  await answer("smart", "tax", ["old"]);
  expect(asked()).toEqual(["tax", "tax letter of May"]);
  await answer("lookup", "tax", []);
  await answer("lookup", "tax letter of May", []);
  expect(await answer("smart", "tax letter of May", ["letter"])).toEqual(["letter"]);
});

test("a model that answers before the lookup takes the first place from no name that was typed", async () => {
  const { search, answer } = searchWithSlowCore();
  search.start("tax");
  await vi.advanceTimersByTimeAsync(300);
  expect(await answer("smart", "tax", ["notes", "tax"])).toEqual([]);
  expect(await answer("lookup", "tax", ["tax", "other"])).toEqual(["tax", "notes"]);
  expect(search.isBusy).toBe(false);
});

test.each([
  [
    "Tax Return",
    ["Tax return.pdf", "tax-return, old.pdf", "notes.txt"],
    ["Tax return.pdf", "tax-return, old.pdf"],
  ],
  ["muller gross", ["Mu\u0308ller, groß.txt"], ["Mu\u0308ller, groß.txt"]],
  ["its mueller's", ["it's Müllers.txt"], ["it's Müllers.txt"]],
  ["what ann owes", ["Ann.txt"], []], // A description: the better answer leads.
])("for %s the names that hold it all stay above the refined results", async (query, found, staying) => {
  const { search, answer } = searchWithSlowCore();
  search.start(query);
  await answer("lookup", query, found);
  await vi.advanceTimersByTimeAsync(300);
  expect(await answer("smart", query, ["b", ...staying.slice(1), "a"])).toEqual([...staying, "b", "a"]);
});

test("a listed file that is renamed is opened under its new name, and one that is deleted goes", async () => {
  const { search, answer, argsOf, send } = searchWithSlowCore();
  const stopFollowing = search.followFiles();
  search.start("tax");
  await answer("lookup", "tax", ["tax 1", "tax 2", "tax 3"]);
  search.select(1);
  send("watcher-file-removed", { path: "/t/tax 1", space_id: "s" });
  send("watcher-file-renamed", { old_path: "/t/tax 2", new_path: "/t/old/taxes", space_id: "s" });
  expect(search.results.map(({ fileName }) => fileName)).toEqual(["taxes", "tax 3"]);
  await search.act("open_file");
  expect(argsOf("open_file")).toEqual([{ path: "/t/old/taxes" }]);
  send("watcher-file-renamed", { old_path: "/t/tax 3", new_path: "/t/old/taxes", space_id: "s" });
  expect(search.results.map(({ fileName }) => fileName)).toEqual(["taxes"]);
  stopFollowing();
});

test("of more results than are shown, it is told that there are more", async () => {
  const { search, answer } = searchWithSlowCore();
  const names = Array.from({ length: 21 }, (_, n) => `${n}`);
  search.start("tax");
  expect(await answer("lookup", "tax", names.slice(1))).toHaveLength(20);
  expect(search.round.hasMore).toBe(false);
  await vi.advanceTimersByTimeAsync(300);
  expect(await answer("smart", "tax", names)).toEqual(names.slice(0, 20));
  expect(search.round.hasMore).toBe(true);
});

test("when the chosen file is deleted its neighbour is chosen, and Enter opens it only once that was seen", async () => {
  const { search, answer, argsOf, send } = searchWithSlowCore();
  const stopFollowing = search.followFiles();
  const chosen = () => search.results[search.selected]?.fileName;
  const enter = () => search.actByKey(new KeyboardEvent("keydown", { key: "Enter" }));
  search.start("tax");
  await answer("lookup", "tax", ["a", "b", "c"]);
  search.select(1);
  send("watcher-file-removed", { path: "/t/b", space_id: "s" });
  expect(chosen()).toBe("c");
  await enter();
  expect(search.round.actionError).toContain("Could not open");
  await vi.advanceTimersByTimeAsync(1000);
  await enter();
  send("watcher-file-removed", { path: "/t/c", space_id: "s" });
  expect(chosen()).toBe("a");
  search.moveByKey(new KeyboardEvent("keydown", { key: "ArrowUp" })); // It was seen.
  await enter();
  send("watcher-file-removed", { path: "/t/a", space_id: "s" });
  await enter();
  expect(argsOf("open_file")).toEqual(["c", "a"].map((name) => ({ path: `/t/${name}` })));
  stopFollowing();
});

test("of a result that is gone when it is opened the person is told, and its row goes", async () => {
  const { search, answer, argsOf, send } = searchWithSlowCore();
  const stopFollowing = search.followFiles();
  search.start("tax");
  await answer("lookup", "tax", ["gone", "a"]);
  await search.act("open_file");
  expect(search.round.actionError).toContain(kGone);
  expect(search.results).toEqual([hit("a")]);
  await search.act("open_file"); // The second of two quick presses means no other file.
  await vi.advanceTimersByTimeAsync(1000);
  await search.act("open_file");
  expect(search.round.actionError).toBe("");
  expect(argsOf("open_file")).toEqual([{ path: kGone }, { path: "/t/a" }]);

  send("watcher-file-renamed", { old_path: kGone, new_path: "/t/renamed", space_id: "s" });
  expect(search.results.map(({ fileName }) => fileName)).toEqual(["renamed", "a"]);
  expect(search.selected).toBe(0);
  stopFollowing();
});

test.each([[["c", "a", "b"]], [["c", "a"]], [["c"]], [[]]])(
  "the refined results %j leave b chosen",
  async (refined) => {
    const { search, answer } = searchWithSlowCore();
    search.start("tax");
    await answer("lookup", "tax", ["a", "b"]);
    for (const key of ["ArrowDown", "ArrowDown"]) search.moveByKey(new KeyboardEvent("keydown", { key }));
    await vi.advanceTimersByTimeAsync(300);
    expect((await answer("smart", "tax", refined))[search.selected]).toBe("b");
  },
);

test("Enter before the lookup's answer opens only what stood there before the last letter", async () => {
  const { search, answer, argsOf } = searchWithSlowCore();
  const typeAndEnter = async (query: string, found: string[]) => {
    search.start(query);
    void search.actByKey(new KeyboardEvent("keydown", { key: "Enter" }));
    await answer("lookup", query, found);
    return argsOf("open_file").map((args) => (args as { path: string }).path);
  };
  expect(await typeAndEnter("t", ["table"])).toEqual([]);
  expect(await typeAndEnter("ta", ["tax", "table"])).toEqual([]);
  expect(await typeAndEnter("tax", ["tax"])).toEqual(["/t/tax"]);
  search.start("");
  expect(await typeAndEnter("tax", ["tax"])).toHaveLength(1); // Typed anew, and nothing stood there.
});

test.each([
  ["LEASE pdf", "Filename match"],
  ["lease of the", "Filename match"],
  ["t/lease", "Folder path match"],
  ["rent", "Content match"],
  ["?!", "Content match"],
])("%s is a %s", (query, reason) => {
  expect(matchReason(hit("Lease.pdf"), query)).toBe(reason);
});

test("a search that came upon damage is repeated once the core has mended the index", async () => {
  let isDamaged = true;
  const find = (results: unknown) => () => {
    if (isDamaged) throw new Error("malformed");
    return results;
  };
  startCore({
    typeahead_search: find([hit("tax")]),
    smart_search_explained: find({ results: [hit("tax")], interpretedQuery: null, relaxedConstraints: [] }),
    search_index_health: () => {
      const status = isDamaged ? "repaired" : "healthy";
      isDamaged = false;
      return { status, contentRows: 1, indexedRows: 1 };
    },
  });
  const search = new Search("search");
  search.start("tax");
  await vi.advanceTimersByTimeAsync(1000);
  expect(search.results.map(({ fileName }) => fileName)).toEqual(["tax"]);
  expect(search.isUnavailable).toBe(false);

  // Where the same failure follows each mend, it is told.
  const { calls } = startCore({
    search_index_health: () => ({ status: "repaired", contentRows: 1, indexedRows: 1 }),
  });
  search.start("tax");
  await vi.advanceTimersByTimeAsync(5000);
  expect(search.isUnavailable).toBe(true);
  expect(calls.filter(({ command }) => command === "search_index_health")).toHaveLength(2);
});

test("a hit's reasons are said by their phrases, whatever their text", () => {
  const found = {
    ...hit("Lease.pdf"),
    matchReasons: ["reworded", "Words of an older version"],
    matchReasonPhrases: [{ code: "match.mentions" as const, facts: { name: "Ann Lee" } }, null],
  };
  expect(matchReason(found, "lease")).toBe("Mentions Ann Lee · Words of an older version");
});

test("a repair that fails says why", async () => {
  startCore({
    repair_search_index: () =>
      refuse("reworded", "search.repair_failed", { cause: { code: "database.held", facts: {} } }),
  });
  const { index } = new Search("search");
  expect(await index.repair()).toBe(false);
  expect(index.reason).toMatch("Quorva’s database is busy");
});
