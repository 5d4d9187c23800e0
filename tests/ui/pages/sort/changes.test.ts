import { expect, test, vi } from "vitest";
import type { PlanChange, SortingPlan } from "../../../../ui/generated/commands";
import { Review } from "../../../../ui/pages/sort/state/review.svelte";
import { Dice } from "../../../program/walk/dice";
import { refuse, startCore } from "../../core";

const folder = "/home/ann/In";
const pathOf = (name: string) => `${folder}/${name}`;
const rowOf = (file: string, targetFolder: string, rename: string | null = null): SortingPlan => {
  return { file, sourcePath: pathOf(file), targetFolder, rename, reason: null };
};
const nothing = { sortingPlan: [], leftInPlace: [], refused: [], message: null, untold: 0 };

// A review of four files, and a core that answers what it is told next.
function start(commands: Parameters<typeof startCore>[0] = {}) {
  const asked: { existingPlan: { sortingPlan: SortingPlan[]; leftInPlace: object[] }; lastChange: string }[] =
    [];
  let answer: () => unknown = () => nothing;
  const { calls } = startCore({
    iterate_sort(request: (typeof asked)[0]) {
      asked.push(request);
      return answer();
    },
    ...commands,
  });
  const review = new Review();
  const rows = [
    rowOf("a.txt", "Letters"),
    rowOf("b.txt", "Letters"),
    rowOf("c.txt", "Bills"),
    rowOf("d.txt", "Bills"),
  ];
  const files = rows.map(({ file }) => ({ name: file, path: pathOf(file) }));
  review.open({ ...review.plan, folder, rows, files, leftOut: new Set() });
  const moves = () =>
    Object.fromEntries(review.chosenRows.map((row) => [row.file, row.rename ?? row.targetFolder]));
  const ask = async (wish: string, change: Partial<PlanChange> | (() => unknown)) => {
    answer = typeof change === "function" ? change : () => ({ ...nothing, ...change });
    review.changes.wish = wish;
    await review.changes.ask();
    return review.changes.outcome!;
  };
  return { review, asked, calls, moves, ask };
}

test("a change takes the plan as it is shown, alters what the answer names, and is taken back", async () => {
  const { review, asked, moves, ask } = start();
  review.sendFile(pathOf("b.txt"), "Mine");
  review.skip(new Set([pathOf("d.txt")]));
  const byHand = moves();
  const stays = { file: "c.txt", sourcePath: pathOf("c.txt"), targetFolder: "Bills" };
  const { text } = await ask("a to Work", { sortingPlan: [rowOf("a.txt", "Work")], leftInPlace: [stays] });

  const [{ existingPlan }] = asked as [(typeof asked)[0]];
  expect(existingPlan.sortingPlan.map((row) => row.targetFolder)).toEqual(["Letters", "Mine", "Bills"]);
  expect(existingPlan.leftInPlace).toMatchObject([{ file: "d.txt" }]);
  expect(moves()).toEqual({ "a.txt": "Work", "b.txt": "Mine" });
  expect(text).toBe("1 file now goes to Work. 1 file now stays where it is.");

  await ask("undo that", { undo: true });
  expect(asked[1]!.lastChange).toBe("a to Work");
  expect(moves()).toEqual(byHand);

  const below = await ask("a to Documents/Work", { sortingPlan: [rowOf("a.txt", "Documents/Work")] });
  expect(below.text).toBe("1 file now goes to In/Documents/Work.");
});

test("changes are taken back one after the other, whichever way it is said", async () => {
  const { review, asked, moves, ask } = start();
  const all = [moves()];
  for (const folder of ["One", "Two", "Three"]) {
    await ask(`all to ${folder}`, { sortingPlan: ["a.txt", "c.txt"].map((file) => rowOf(file, folder)) });
    all.push(moves());
  }
  await ask("no, back", { undo: true });
  expect(moves()).toEqual(all[2]);
  await ask("and the one before", { undo: true });
  expect(asked.at(-1)!.lastChange).toBe("all to Two");
  expect(moves()).toEqual(all[1]);
  review.changes.takeBack();
  expect(moves()).toEqual(all[0]);
  expect(review.changes.last).toBeUndefined();
});

test("what the person changes while a model is asked counts more than its answer, and is never taken back", async () => {
  const { review, moves, ask } = start();
  await ask("all to Work", () => {
    review.sendFile(pathOf("a.txt"), "Mine");
    review.skip(new Set([pathOf("b.txt")]));
    return { ...nothing, sortingPlan: ["a.txt", "b.txt", "c.txt"].map((file) => rowOf(file, "Work")) };
  });
  expect(moves()).toEqual({ "a.txt": "Mine", "c.txt": "Work", "d.txt": "Bills" });
  review.sendFile(pathOf("c.txt"), "Mine");
  review.changes.takeBack();
  expect(moves()).toEqual({ "a.txt": "Mine", "c.txt": "Mine", "d.txt": "Bills" });
});

test("whatever was changed, in words and by hand, both ways back lead to the first plan", async () => {
  for (let seed = 1; seed <= 60; ++seed) {
    const { review, moves, ask } = start();
    const first = moves();
    const dice = new Dice(seed);
    const done: string[] = [];
    for (let step = 0; step < 8; ++step) {
      const file = dice.pick(Object.keys(first));
      const to = dice.pick(["Letters", "Bills", "Work", "Mine"]);
      const what = dice.pick(["words", "words", "file", "folder", "skip", "back", "reset"]);
      done.push(`${what} ${file} ${to}`);
      if (what === "words") await ask("x", { sortingPlan: [rowOf(file, to), rowOf("c.txt", to)] });
      if (what === "file") review.sendFile(pathOf(file), to);
      if (what === "folder") review.sendFolder(dice.pick(["Letters", "Bills", "Work"]), to);
      if (what === "skip") review.skip(new Set([pathOf(file)]));
      if (what === "back") review.changes.takeBack();
      if (what === "reset") review.resetEdits();
    }
    while (review.changes.last) review.changes.takeBack();
    review.resetEdits();
    review.restoreAll();
    expect(moves(), `seed ${seed}: ${done.join(", ")}`).toEqual(first);
  }
});

test("the plan stays, and the page says why, when nothing or no answer came of it", async () => {
  const { review, moves, ask } = start();
  const before = moves();
  const refused = [
    { file: "a.txt", reason: "", reasonPhrase: { code: "sort.no_folder_fits", facts: {} } as const },
  ];
  expect((await ask("x", { message: "The payslip is\nin Work." })).text).toBe(
    "Nothing in the plan has changed. The payslip is in Work.",
  );
  expect((await ask("x", {})).text).toBe("Nothing in the plan has changed.");
  const leftInPlace = [{ file: "d.txt", sourcePath: pathOf("d.txt") }];
  const { text } = await ask("leave d, delete a", { leftInPlace, message: "I can’t delete a.txt." });
  expect(text).toBe("1 file now stays where it is. I can’t delete a.txt.");
  review.changes.takeBack();
  expect((await ask("x", { refused, untold: 7 })).text).toMatch(
    /^1 file stays as planned: .+\. 7 more files/,
  );
  expect((await ask("x", { unmet: ["Music"] })).text).toMatch(/can’t be changed in this plan: Music\.$/);
  expect(await ask("x", { newPlan: "By year" })).toMatchObject({ needsNewPlan: "By year" });
  const unreadable = await ask("x", () => refuse("Invalid response", "llm.unreadable"));
  expect(unreadable).toEqual({
    text: "The plan stays as it was. The model’s answer couldn’t be read.",
    isError: true,
  });
  expect(moves()).toEqual(before);
});

test("a file that was placed by its name alone says so in its new folder, too", async () => {
  const { review, ask } = start();
  const rows = review.plan.rows.map((row, place) => (place ? row : { ...row, nameOnly: true }));
  review.open({ ...review.plan, rows });
  await ask("all to Work", { sortingPlan: ["a.txt", "b.txt"].map((file) => rowOf(file, "Work")) });
  expect(review.rows.filter(({ nameOnly }) => nameOnly).map(({ file }) => file)).toEqual(["a.txt"]);
});

const noModel = () => refuse("No language model answers", "llm.no_model");
const busy = () => refuse("Out of order", "llm.busy");

test.each([
  ["only contents tell", {}, "preview", true],
  ["nobody knows whether names tell", {}, busy, true],
  ["names tell", {}, "none", false],
  ["there is no model", {}, noModel, false],
  ["the person wants it by names", { byNames: true }, "preview", false],
  ["files may not be read", { mayRead: "false" }, "preview", false],
  ["all is read", { readiness: "ready" }, "preview", false],
])("when %s, files are read before a change: %#", async (_, facts, level, isRead) => {
  const { byNames = false, mayRead = "true", readiness = "pending" } = facts as Record<string, never>;
  const read = new Set<string>();
  const ready = { readiness: "ready", hasContent: true };
  const { review, asked, calls, ask } = start({
    get_setting: () => mayRead,
    get_file_content_signals: ({ paths }: { paths: string[] }) =>
      paths.map((path) => ({ path, ...(read.has(path) ? ready : { readiness }) })),
    analyze_sort_settings: () => (typeof level === "function" ? level() : { content_depth: { level } }),
    get_or_create_device_id: () => "d1",
    prepare_files_for_sort({ paths }: { paths: string[] }) {
      for (const path of paths) read.add(path);
      return { attemptedPaths: paths };
    },
  });
  review.open({ ...review.plan, byNames, rows: review.plan.rows.map((row) => ({ ...row, nameOnly: true })) });
  await ask("the fuel receipts into Fuel", { sortingPlan: [rowOf("a.txt", "Fuel")] });
  expect(review.counts.nameOnly).toBe(isRead ? 3 : 4);
  expect(read.size).toBe(isRead ? 4 : 0);
  expect(asked).toMatchObject([{ files: isRead ? [ready, ready, ready, ready] : [{}, {}, {}, {}] }]);
  const isOpen = !byNames && mayRead === "true" && readiness === "pending";
  expect(calls.some(({ command }) => command === "analyze_sort_settings")).toBe(isOpen);
});

test.each(["analyze_sort_settings", "prepare_files_for_sort"])(
  "a change that is stopped during %s is never made",
  async (command) => {
    const { review, asked, calls } = start({
      get_setting: () => "true",
      get_file_content_signals: ({ paths }: { paths: string[] }) =>
        paths.map((path) => ({ path, readiness: "pending" })),
      analyze_sort_settings: () => ({ content_depth: { level: "full" } }),
      get_or_create_device_id: () => "d1",
      prepare_files_for_sort: ({ paths }: { paths: string[] }) => ({ attemptedPaths: paths }),
      cancel_sort_task() {},
      [command]: () => new Promise((resolve) => (answerLate = () => resolve({ content_depth: {} }))),
    });
    let answerLate = () => {};
    review.changes.wish = "the fuel receipts into Fuel";
    const asking = review.changes.ask();
    await vi.waitUntil(() => calls.some((call) => call.command === command));
    review.changes.stop();
    answerLate();
    await asking;
    expect([asked, review.changes.outcome, review.changes.isAsking]).toEqual([[], undefined, false]);
  },
);
