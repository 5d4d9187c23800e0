// The home chat's plans are applied, stopped and undone in the real program, and the disk is compared with what the
// chat says.
import { existsSync, rmSync } from "node:fs";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { startAgent, tool } from "./agentChat";
import { useBrowser } from "./browser";
import { look, write } from "./folder";
import type { ModelReply } from "./modelServer";
import { byLetter, isClear, isFine, press } from "./sorting";

const newProfile = useBrowser();

type Call = ReturnType<typeof tool>;

async function start(files: Record<string, string>, { slowDisk = false } = {}) {
  const inWork = Object.entries(files).map(([path, text]) => [`Work/${path}`, text]);
  const chat = await startAgent(newProfile, Object.fromEntries(inWork), { slowDisk });
  const folder = `${chat.home}/Work`;
  chat.quorva.chooseFolder(folder);
  const propose = ({ name, arguments: given }: Call, others: ModelReply[] = []) =>
    chat.send(
      "Tidy up",
      [{ calls: [tool(name, { ...given, folder: "Work" })] }],
      [...others, isFine, isClear, byLetter],
    );
  return { ...chat, folder, propose, before: look(folder) };
}

// Each file's place, and what it holds.
const contentsOf = (folder: string) =>
  Object.fromEntries(look(folder).flatMap((file) => ("holds" in file ? [[file.path, file.holds]] : [])));

const applyButton = (window: Page) =>
  window.getByRole("button", { name: /^(Apply plan|Rename \d+ files?|Set them aside)$/ });

const byName = tool("plan_sort", { instruction: "By first letter" });
const kFiles = { "a.txt": "same", "b.zip": "zip", "old/a.txt": "same", "old/c.zip": "old zip" };

test.for([
  {
    call: byName,
    says: "Done. Moved 2 files.",
    moves: { "a.txt": "A/a.txt", "b.zip": "B/b.zip" },
  },
  {
    call: tool("plan_new_names", {
      renames: [
        { from: "a.txt", to: "Notes.txt" },
        { from: "b.zip", to: "../b.zip" },
      ],
    }),
    says: "Done. Renamed 1 file.",
    moves: { "a.txt": "Notes.txt" },
  },
  {
    call: tool("plan_moves", {
      moves: [
        { item: "old", to: "Archive/2020" },
        { item: "b.zip", to: "Archive/2020" },
        { item: "a.txt", to: "../Elsewhere" },
        { item: "old/c.zip", to: "Zips" }, // What lies below goes before its folder.
      ],
    }),
    says: "Done. Moved 3 items into 2 folders.",
    moves: {
      "b.zip": "Archive/2020/b.zip",
      "old/a.txt": "Archive/2020/old/a.txt",
      "old/c.zip": "Zips/c.zip",
    },
  },
  {
    call: tool("find_duplicates"),
    says: "Done. Set aside 1 extra copy",
    moves: { "old/a.txt": "_Duplicates/old/a.txt" },
  },
  {
    call: tool("plan_set_aside", { kinds: ["archives"], to: "Packed", include_subfolders: true }),
    says: /^Done\. Moved 2 files \(\d+ \w+\) into Packed\. Undo puts them back\.$/, // They are to be kept.
    moves: { "b.zip": "Packed/b.zip", "old/c.zip": "Packed/old/c.zip" },
  },
  {
    call: tool("plan_set_aside", { kinds: ["archives"], unwanted: true }),
    says: /^Done\. Moved 1 file .* check what is in _Set aside, then delete it/,
    moves: { "b.zip": "_Set aside/b.zip" },
  },
])("the card of $call.name does what it says, and is undone", async ({ call, says, moves }) => {
  const { folder, window, propose, before } = await start(kFiles);
  await propose(call);
  await applyButton(window).waitFor();
  expect(look(folder)).toEqual(before);

  await applyButton(window).dblclick();
  await window.getByText(says).waitFor();
  const places = new Map(Object.entries(moves));
  expect(contentsOf(folder)).toEqual(
    Object.fromEntries(Object.entries(kFiles).map(([path, text]) => [places.get(path) ?? path, text])),
  );

  await press(window, "Undo");
  await window.getByText(kAllIsBack).waitFor();
  expect(look(folder)).toEqual(before);
});

test("what the chat's model forgets to retell still reaches whoever plans", async () => {
  const { window, models, send } = await start(kFiles);
  const call = tool("plan_sort", { folder: "Work", instruction: "By first letter" });
  await send("By letter, but b.zip stays", [{ calls: [call] }], [isFine, isClear, byLetter]);
  await applyButton(window).waitFor();
  const questions = models.requests().filter(({ body }) => body.includes("Sorting Prompt: By first letter"));
  expect(questions.map(({ body }) => body)).toEqual([expect.stringContaining("By letter, but b.zip stays")]);
});

test("a later search for copies leaves the card of an earlier one as it was", async () => {
  const { folder, quorva, window, propose } = await start(kFiles);
  await propose(tool("find_duplicates"));
  await applyButton(window).waitFor();
  await quorva.call("scan_duplicates", { basePath: `${folder}/old`, taskId: "another" });
  await applyButton(window).click();
  await window.getByText("Done. Set aside 1 extra copy").waitFor();
  expect(existsSync(`${folder}/_Duplicates/old/a.txt`)).toBe(true);
});

test("a file that is replaced under its card stays, and the chat says why", async () => {
  const { folder, window, propose } = await start(kFiles);
  await propose(byName);
  await applyButton(window).waitFor();
  write(folder, { "a.txt": "another one" });
  await applyButton(window).click();
  await window.getByText('"a.txt": it was changed or replaced after the plan was made').waitFor();
  expect(contentsOf(folder)).toEqual({
    "B/b.zip": "zip",
    "a.txt": "another one",
    "old/a.txt": "same",
    "old/c.zip": "old zip",
  });
});

const kAllIsBack = /^(Put back|Restored) (all|the) /;
const kMany = Object.fromEntries(Array.from({ length: 60 }, (_, n) => [`a${n}.zip`, `${n >> 1}`]));
const names = Object.keys(kMany);

test.for([
  byName,
  tool("find_duplicates"),
  tool("plan_new_names", { renames: names.map((from) => ({ from, to: `new ${from}` })) }),
  tool("plan_moves", { moves: names.map((item) => ({ item, to: "Some" })) }),
  tool("plan_set_aside", { kinds: ["archives"] }),
])("stopped while files move, $name puts them back", async (call) => {
  const { home, folder, window, propose, before } = await start(kMany, { slowDisk: true });
  await propose(call);
  await applyButton(window).waitFor();
  write(home, { crawl: "" });
  await applyButton(window).click();
  const isMoving = () => names.some((name) => !existsSync(`${folder}/${name}`));
  await expect.poll(isMoving).toBe(true);
  await press(window, "Stop");
  await window.getByText(/^Stopped\. (Nothing moved|No names changed)\.$/).waitFor();
  expect(look(folder)).toEqual(before);
});

test("an apply is seen and stopped on another page, and listed there when it ends", async () => {
  const { home, folder, window, propose, before } = await start(kMany, { slowDisk: true });
  const apply = async () => {
    await applyButton(window).click();
    await window.getByRole("link", { name: "Activity" }).click();
    await window.getByText(/Moving [2-5]\d of 60 files/).waitFor(); // Enough to see them come back.
  };
  await propose(byName);
  await applyButton(window).waitFor();
  write(home, { crawl: "" });
  await apply();
  await press(window, "Stop");
  await window.getByText("Putting files back…").waitFor();
  await press(window, "Show");
  await window.getByRole("article").getByText("Putting files back…").waitFor();
  await window.getByText("Stopped. Nothing moved.").waitFor();
  expect(look(folder)).toEqual(before);

  await apply();
  rmSync(`${home}/crawl`);
  await window.getByRole("button", { name: "Undo", exact: true }).waitFor();
  expect(names.filter((name) => existsSync(`${folder}/A/${name}`))).toEqual(names);
});

test("a press counts, also when work that was shown below the page ends under it", async () => {
  const { home, quorva, window, propose, send } = await start(kMany, { slowDisk: true });
  await propose(byName);
  await applyButton(window).waitFor();
  write(home, { "Letters/ann.txt": "Dear Ann" });
  quorva.chooseFolder(`${home}/Letters`);
  await press(window, "New chat");
  const sortLetters = tool("plan_sort", { instruction: "By first letter", folder: "Letters" });
  await send("My letters", [{ calls: [sortLetters] }], [isFine, isClear, byLetter]);
  await applyButton(window).waitFor();

  write(home, { crawl: "" });
  await press(window, "Tidy up");
  await applyButton(window).click();
  await press(window, "My letters");
  const below = window.getByRole("contentinfo").getByText(/^Moving \d+ of 60 files/);
  await below.waitFor();
  await applyButton(window).hover();
  await window.mouse.down();
  rmSync(`${home}/crawl`);
  await below.waitFor({ state: "detached" });
  await window.mouse.up();
  await window.getByText("Done. Moved 1 file").waitFor();
});

test("a switch plans anew, and a backup that fails is asked about", async () => {
  const { home, folder, window, propose, before } = await start({ ...kFiles, "copy of a.txt": "same" });
  write(home, { ".quorva/backups": "No folder." });
  await propose(byName);
  await window.getByText("3 files go into").waitFor();
  await window.getByRole("switch", { name: "Set aside duplicates" }).press("Space");
  await window.getByText("2 files go into").waitFor();
  const switched = window.getByRole("switch", { name: "Set aside 1 duplicate file", checked: true });
  await switched.and(window.locator(":focus")).waitFor();
  await press(window, "Apply plan");
  await window.getByText("The backup copy couldn’t be saved").waitFor();
  expect(look(folder)).toEqual(before);
  await press(window, "Sort without a backup");
  await window.getByText("1 duplicate file is set aside").waitFor();
  expect(Object.keys(contentsOf(folder)).filter((path) => !path.startsWith("old/"))).toEqual([
    "A/a.txt",
    "B/b.zip",
    "_Duplicates/copy of a.txt",
  ]);
  await press(window, "Undo");
  await window.getByText(kAllIsBack).waitFor();
  expect(look(folder)).toEqual(before);
});

test("a folder that Quorva watches, or one that holds it, is left out of a move", async () => {
  const { folder, quorva, window, propose } = await start({
    "a/1.txt": "1",
    "b/in/2.txt": "2",
    "c/3.txt": "3",
  });
  for (const name of ["a", "b/in"])
    await quorva.call("create_space", { name, folderPath: `${folder}/${name}`, prompt: "", kgIngest: false });
  await propose(tool("plan_moves", { moves: ["a", "b", "c"].map((item) => ({ item, to: "Archive" })) }));
  await press(window, "Apply plan");
  await window.getByText("Done. Moved").waitFor();
  expect(await window.getByRole("log").innerText()).toMatch(/left out “a”.*left out “b”/s);
  expect(Object.keys(contentsOf(folder))).toEqual(["Archive/c/3.txt", "a/1.txt", "b/in/2.txt"]);
});

test("one file is moved back, and what an undo leaves is told and never overwrites", async () => {
  const { folder, window, propose, run } = await start({
    "ann.txt": "1",
    "bob.txt": "2",
    "cy.txt": "3",
    "di.txt": "4",
  });
  await propose(byName);
  await press(window, "Apply plan");
  await window.getByText("Done. Moved 4 files").waitFor();
  await run(tool("find_moved_file", { name: "ann" }));
  await window.getByRole("button", { name: "Move it back" }).click();
  await window.getByText("Moved back").waitFor();

  write(folder, { "bob.txt": "new" });
  rmSync(`${folder}/C/cy.txt`);
  await press(window, "Undo");
  await window.getByText("is only partly back").waitFor();
  await press(window, "Move them back");
  await window.getByText("because its old name is taken").waitFor();
  expect(contentsOf(folder)).toEqual({
    "ann.txt": "1",
    "bob.txt": "new",
    "bob (restored).txt": "2",
    "di.txt": "4",
  });
});

const byContents = tool("plan_sort", { instruction: "By the client that is named inside" });
const needsContents = {
  contains: "content_depth",
  text: '{"content_depth": {"level": "full", "confidence": "high", "reason": "inside"}, "metadata_signals": []}',
};

async function startWithContents() {
  const chat = await start({
    "a.html": "invoice from Kestrel Mining Ltd to Ann Lee",
    "b.html": "letter from Bob Ray, on nothing much",
    "c.pdf": "nothing that could be read",
  });
  for (const key of ["tos_accepted", "content_analysis_enabled"])
    await chat.quorva.call("save_setting", { key, value: "true" });
  const questions = (words: string) => chat.models.requests().filter(({ body }) => body.includes(words));

  async function stopAt(contains: string, wait: number | "for ever") {
    const earlier = questions(contains).length;
    await chat.propose(byContents, [{ contains, wait }, needsContents]);
    await expect.poll(() => questions(contains).length).toBeGreaterThan(earlier);
    await press(chat.window, "Stop");
  }
  return { ...chat, questions, stopAt };
}

test("Stop ends a sort at each question to a silent model", async () => {
  const { window, stopAt } = await startWithContents();
  for (const question of ["User prompt:", "content_depth", "CONTEXT: Batch"])
    await stopAt(question, "for ever");
  await window.getByRole("button", { name: "Send" }).waitFor();
  expect(await applyButton(window).count()).toBe(0);
  expect(await window.getByRole("log").textContent()).not.toContain("Problem found");
});

test("a sort by contents waits for the files that a stopped one still reads; the unreadable go by their names", async () => {
  const { folder, window, propose, questions, stopAt } = await startWithContents();
  await stopAt("===== FILE", 8_000);
  await propose(byContents, [needsContents]);
  await window.getByText("3 files go into A, B and C.").waitFor();
  expect(questions("CONTEXT: Batch")[0]!.body).toContain("Bob Ray");
  expect(questions("CONTEXT: Batch")[0]!.body).toContain("does not open");

  await press(window, "Apply plan");
  await window.getByText("Done. Moved 3 files").waitFor();
  expect(Object.keys(contentsOf(folder))).toEqual(["A/a.html", "B/b.html", "C/c.pdf"]);
});

test("a sort over the backup limit asks first; the view goes to the question, wherever it was", async () => {
  const { folder, quorva, window, propose, run, before } = await start({ "big.zip": "x".repeat(2_000_000) });
  await quorva.call("save_setting", { key: "backup_size_limit_mb", value: "1" });
  await window.setViewportSize({ width: 800, height: 600 });
  await propose(byName);
  await applyButton(window).waitFor();
  for (let turn = 0; turn < 3; ++turn) await run(tool("get_activity"));
  await press(window, "Apply plan");
  await window.getByText("over your 1").waitFor();
  const belowView = (log: Element) => log.scrollHeight - log.scrollTop - log.clientHeight;
  await expect.poll(() => window.getByRole("log").evaluate(belowView)).toBeLessThan(2);
  expect(look(folder)).toEqual(before);

  await window.getByRole("button", { name: "Back up first" }).click();
  await window.getByText("Done. Moved 1 file").waitFor();
  expect((await quorva.call("list_backups", {})).backups).toMatchObject([{ file_count: 1 }]);
});

test("a stopped plan can be applied after all, and a stopped undo can be finished", async () => {
  const { home, folder, window, propose, before } = await start(kMany, { slowDisk: true });
  const atTop = () => names.filter((name) => existsSync(`${folder}/${name}`)).length;
  async function stopMidway(button: string) {
    const earlier = atTop();
    write(home, { crawl: "" });
    await press(window, button);
    await expect.poll(atTop).not.toBe(earlier);
    await window.getByLabel("Stop", { exact: true }).click();
    await window.getByRole("button", { name: "Send" }).waitFor();
    rmSync(`${home}/crawl`);
  }
  await propose(byName);
  await stopMidway("Apply plan");
  await press(window, "Apply plan");
  await window.getByText("Done. Moved 60 files").waitFor();

  await stopMidway("Undo");
  await window.getByText(`Put back ${atTop()} of 60 files before you stopped.`).waitFor();
  await press(window, "Undo");
  await window.getByText(kAllIsBack).waitFor();
  expect(look(folder)).toEqual(before);
});

test("a plan is out of date once its folder was sorted elsewhere", async () => {
  const { folder, quorva, window, propose } = await start(kFiles);
  await propose(byName);
  await applyButton(window).waitFor();
  await quorva.call("apply_sort", { basePath: folder, plan: [{ file: "a.txt", targetFolder: "Texts" }] });
  const sorted = look(folder);
  await press(window, "Apply plan");
  await window.getByText("Files in Work changed since this plan was made.").waitFor();
  expect(look(folder)).toEqual(sorted);
  await press(window, "Make a new plan");
  await window.getByText("1 file goes into B.").waitFor();
});
