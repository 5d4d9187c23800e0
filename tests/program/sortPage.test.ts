// A folder is sorted on the page, in the real program. Only the language model is a stand-in.
import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { useBrowser } from "./browser";
import { look, write } from "./folder";
import type { ModelReply } from "./modelServer";
import { byLetter, isClear, isFine, openFolder, press, startSorting } from "./sorting";

const newProfile = useBrowser();

// Until something with this name has the focus.
async function tabTo(page: Page, name: string | RegExp) {
  for (let steps = 0; steps < 60; ++steps) {
    await page.keyboard.press("Tab");
    const label = await page.evaluate(() => {
      const focused = document.activeElement as HTMLInputElement;
      if (focused === document.body) return "";
      return focused.ariaLabel ?? focused.labels?.[0]?.textContent ?? focused.textContent ?? "";
    });
    if (typeof name === "string" ? label.includes(name) : name.test(label)) return;
  }
  throw new Error(`The keyboard does not reach ${name}`);
}

// A button that moves files takes no press at first.
const untilReady = (page: Page) => page.locator(':focus[aria-disabled="false"]').waitFor();

test("a file whose name is no text stays, whatever is pressed", async () => {
  const started = await startSorting(newProfile, ["ann.txt"]);
  const { folder, models, page } = started;
  writeFileSync(Buffer.from(`${folder}/b\xff.txt`, "latin1"), "Its name is no UTF-8");
  await models.play([isFine, isClear, byLetter]);
  await openFolder(started);
  await press(page, "Preview changes");
  await page.getByText("Its name is not valid text").waitFor();
  await page.getByText("1 of 2 files will be moved").waitFor();
  await press(page, "Apply Changes");
  await page.getByText("1 file moved to its new location").waitFor();
  expect(await page.getByRole("heading", { name: "Some files couldn't be moved" }).count()).toBe(0);
});

test("a file that is replaced while its plan is looked at stays, which is not called a success", async () => {
  const started = await startSorting(newProfile, ["ann.txt", "bob.txt"]);
  const { folder, models, page } = started;
  await models.play([isFine, isClear, byLetter]);
  await openFolder(started);
  await press(page, "Preview changes");
  await page.getByText("2 of 2 files will be moved").waitFor();
  write(folder, { "bob.txt": "Quite another letter" });
  await press(page, "Apply Changes");
  await page.getByText('"bob.txt": it was changed or replaced after the plan was made').waitFor();
  await page.getByText("1 file moved to its new location").waitFor();
  expect(await page.getByRole("heading", { name: "Some files couldn't be moved" }).count()).toBe(1);
  expect(look(folder).map(({ path }) => path)).toEqual(["A", "A/ann.txt", "bob.txt"]);
});

test("files leave their subfolders for the top", async () => {
  const started = await startSorting(newProfile, ["Mains/curry.txt", "Starters/soup.txt"]);
  const { folder, models, page } = started;
  const toTop: ModelReply = {
    ...byLetter,
    compute: ({ text }) => {
      const files = [...text.matchAll(/"fileId":("[^"]*")/g)].map(([, id]) => JSON.parse(id!));
      return JSON.stringify({ sortingPlan: files.map((file) => ({ file, targetFolder: "." })) });
    },
  };
  await models.play([isFine, isClear, toTop]);
  await openFolder(started);
  await press(page, "Preview changes");
  await page.getByText("2 of 2 files will be moved").waitFor();
  await press(page, "Apply Changes");
  await page.getByText("2 files moved to their new locations").waitFor();
  expect(look(folder).map(({ path }) => path)).toEqual(["Mains", "Starters", "curry.txt", "soup.txt"]);
});

test("photos and scans that nobody has read get the names that a model gives them, but no guess", async () => {
  const names: Record<string, string> = {
    "Chrismas windw 2025.jpg": "Christmas window 2025.jpg",
    "DSC_0101.JPG": "2012-04-08 10h05.JPG",
    "IMG_1234.jpg": "Anna at the beach.jpg",
    "beach sunset.jpg": "coucher de soleil.jpg",
    "garantee fridge.pdf": "guarantee fridge.pdf",
    "scan0007.jpg": "Grandma's house.jpg",
  };
  const started = await startSorting(newProfile, [...Object.keys(names), "IMG_1234.xmp"]);
  const { folder, models, page } = started;
  const wantsNames: ModelReply = {
    contains: "content_depth",
    text: '{"content_depth": {"level": "none", "confidence": "high"}, "metadata_signals": [], "new_names": true}',
  };
  const rows = Object.entries(names).map(([file, rename]) => ({ file, targetFolder: ".", rename }));
  const rename: ModelReply = { contains: "CONTEXT: Batch", text: JSON.stringify({ sortingPlan: rows }) };
  await models.play([isFine, isClear, wantsNames, rename]);
  await openFolder(started);
  await page.getByLabel("How should these files be organized?").fill("Give them better names");
  await press(page, "Preview changes");
  await page.getByText("4 of 7 files will get new names").waitFor();
  await page.getByText("3 files stay as they are because their new names were guesses").waitFor();
  await page.getByRole("treeitem", { name: /^IMG_1234.jpg/ }).click();
  await page.getByText("6 of 7 files will get new names").waitFor();
  await press(page, "Apply Changes");
  await page.getByText("6 files got new names").waitFor();
  const { "scan0007.jpg": _, ...given } = names;
  const all = [...Object.values(given), "Anna at the beach.xmp", "scan0007.jpg"];
  expect(look(folder).map(({ path }) => path)).toEqual(all.sort());
});

test("with the keyboard alone a folder is chosen, planned, changed, sorted and put back", async () => {
  const started = await startSorting(newProfile, ["ann.txt", "bob.txt", "berta.txt", "old/carl.txt"]);
  const { folder, models, quorva, page } = started;
  const before = look(folder);
  await models.play([isFine, isClear, byLetter]);
  await page.goto(quorva.url.replace("/?", "/sort?"));

  await page.getByText("Drop a folder here").waitFor();
  quorva.chooseFolder(null);
  await tabTo(page, "Drop a folder here");
  await page.keyboard.press("Enter");
  quorva.chooseFolder(folder);
  await page.keyboard.press("Enter"); // The focus is where it was.
  await page.getByText("3 files").waitFor();
  await page.keyboard.type("By first letter"); // The field for it has the focus.
  await tabTo(page, "Preview changes");
  await page.keyboard.press("Enter");

  await page.getByText("3 of 3 files will be moved").waitFor();
  await tabTo(page, "Planned folders");
  for (const key of ["ArrowDown", "Space", "ArrowDown", "Enter"]) await page.keyboard.press(key);
  await page.keyboard.type("Friends/B");
  await page.keyboard.press("Enter");
  await page.getByText("2 destinations changed by you.").waitFor();
  await tabTo(page, "Apply Changes");
  await untilReady(page);
  await page.keyboard.press("Enter");
  await page.getByText("2 files moved to their new locations").waitFor();
  expect(look(folder).map(({ path }) => path)).toEqual([
    "Friends",
    "Friends/B",
    "Friends/B/berta.txt",
    "Friends/B/bob.txt",
    "ann.txt",
    "old",
    "old/carl.txt",
  ]);

  await tabTo(page, "Undo in Activity");
  await page.keyboard.press("Enter");
  await page.getByText("By first letter").waitFor();
  await tabTo(page, /^\s*Undo\s*$/);
  await page.keyboard.press("Enter");
  await page.getByText("2 of 2 files can be restored").waitFor();
  await tabTo(page, "Confirm Undo");
  await untilReady(page);
  await page.keyboard.press("Enter");
  await page.getByRole("heading", { name: "Undo Complete" }).waitFor();
  expect(look(folder)).toEqual(before);
});

test("a plan is changed in the person's words: what they don't speak of stays as they see it", async () => {
  const started = await startSorting(newProfile, ["ann.txt", "bob.txt", "carl.txt", "dora.txt"]);
  const { folder, models, page } = started;
  const rows = [{ file: "bob.txt", targetFolder: "Friends" }];
  const renamed = [{ from: "Friends", to: "Family" }];
  await models.play([
    isFine,
    isClear,
    byLetter,
    { contains: "Put bob with my friends", text: JSON.stringify({ sortingPlan: rows }) },
    { contains: "Call the friends family", text: JSON.stringify({ folderChanges: renamed }) },
    { contains: "Sell the files", text: "Never!" },
  ]);
  await openFolder(started);
  await press(page, "Preview changes");
  await page.getByText("4 of 4 files will be moved").waitFor();
  await page.getByRole("treeitem").filter({ hasText: "carl.txt" }).click();

  const change = async (wish: string) => {
    await page.getByLabel("What should be different?").fill(wish);
    await page.keyboard.press("Enter");
  };
  await change("Put bob with my friends");
  await page.getByText("1 file now goes to Friends.").waitFor();
  await change("Call the friends family");
  await page.getByText("1 file now goes to Family.").waitFor();
  await change("Sell the files");
  await page.getByText("The plan stays as it was. The model’s answer couldn’t be read.").waitFor();

  await press(page, "Apply Changes");
  await page.getByText("3 files moved to their new locations").waitFor();
  const files = look(folder).map(({ path }) => path);
  expect(files).toEqual(["A", "A/ann.txt", "D", "D/dora.txt", "Family", "Family/bob.txt", "carl.txt"]);
});

const kForEver = { wait: "for ever" as const };

test.each([
  ["the wish is checked", [{ ...isFine, ...kForEver }]],
  ["the plan is made", [isFine, isClear, { contains: "CONTEXT: Batch", ...kForEver }]],
])("Stop leads back to the setup while %s", async (_, script) => {
  const started = await startSorting(newProfile, ["ann.txt"]);
  const { models, page } = started;
  await openFolder(started);
  await models.play(script);
  await press(page, "Preview changes");
  await expect.poll(() => models.requests().length).toBeGreaterThan(script.length === 1 ? 0 : 2);
  await press(page, "Stop");
  await models.play([isFine, isClear, byLetter]);
  await press(page, "Preview changes"); // The wish is still there.
  await page.getByText("1 of 1 files will be moved").waitFor();
});

test("a sort that is left midway puts everything back, but asks first", async () => {
  const started = await startSorting(
    newProfile,
    Array.from({ length: 300 }, (_, n) => `${"abc"[n % 3]}${n}.txt`),
    { slowDisk: true },
  );
  const { home, folder, models, page } = started;
  const before = look(folder);
  await openFolder(started);
  await models.play([isFine, isClear, byLetter]);
  await press(page, "Preview changes");
  write(home, { crawl: "" });
  await press(page, "Apply Changes");
  await expect.poll(() => look(folder).some(({ path }) => path.startsWith("A/"))).toBe(true);

  await page.getByRole("navigation").getByRole("link", { name: "Activity" }).click();
  await press(page, "Keep sorting");
  await page.getByRole("navigation").getByRole("link", { name: "Activity" }).click();
  await press(page, "Stop and leave");
  rmSync(`${home}/crawl`);
  await page.getByText("By first letter").waitFor();
  await expect.poll(() => look(folder)).toEqual(before);
});

test("without a backup nothing moves until the person says so; copies that were set aside come back, too", async () => {
  const started = await startSorting(newProfile, ["ann.txt", "bob.txt"]);
  const { home, folder, models, page } = started;
  writeFileSync(`${folder}/copy of ann.txt`, "This is ann.txt");
  const before = look(folder);
  mkdirSync(`${home}/.quorva`, { recursive: true });
  writeFileSync(`${home}/.quorva/backups`, "No folder.");
  await openFolder(started);
  await models.play([isFine, isClear, byLetter]);
  await page.getByRole("button", { name: "Rename & cleanup" }).click();
  await page.getByRole("switch", { name: "Set aside duplicates" }).click();
  await press(page, "Done");
  await press(page, "Preview changes");
  await press(page, "Apply Changes");

  await page.getByText("The backup copy could not be saved.").waitFor();
  expect(look(folder)).toEqual(before);
  await press(page, "Sort without a backup");
  await page.getByText("1 duplicate set aside in _Duplicates").waitFor();
  expect(look(folder).map(({ path }) => path)).toEqual([
    "A",
    "A/ann.txt",
    "B",
    "B/bob.txt",
    "_Duplicates",
    "_Duplicates/copy of ann.txt",
  ]);
});

test("with Quorva Cloud one sees the plan grow; where that breaks off, another takes its place without a word", async () => {
  const started = await startSorting(newProfile, ["ann.txt", "bob.txt"]);
  const { models, quorva, page } = started;
  await quorva.call("save_llm_settings", { request: { strategy: "cloud" } });
  await openFolder(started);
  const rows = ["ann.txt", "bob.txt"].map((file) => JSON.stringify({ file, targetFolder: "People" }));
  const planner = { contains: "file organization assistant" };
  const grows: ModelReply = {
    ...planner,
    text: [`{"sortingPlan": [${rows[0]},`, `${rows[1]}]}`],
  };
  await models.play([isFine, isClear, { ...grows, pause: "for the next script" }]);
  await press(page, "Preview changes");
  await page.getByRole("listitem").filter({ hasText: "ann.txt" }).waitFor();
  await models.play([]);
  await page.getByText("2 of 2 files will be moved").waitFor();

  await press(page, "Edit prompt");
  await models.play([isFine, isClear, { ...grows, end: "reset" }, { ...planner, ...byLetter }]);
  await press(page, "Preview changes");
  await page.getByText("It begins so.").first().waitFor();
  expect(await page.getByRole("alert").count()).toBe(0);
});

test("Stop puts a half applied plan back, and it can be applied again", async () => {
  const files = Array.from({ length: 300 }, (_, n) => `${"abc"[n % 3]}${n}.txt`);
  const started = await startSorting(newProfile, files, { slowDisk: true });
  const { home, folder, models, page } = started;
  const before = look(folder);
  await openFolder(started);
  await models.play([isFine, isClear, byLetter]);
  await press(page, "Preview changes");
  writeFileSync(`${home}/crawl`, ""); // Else a busy computer has moved all before it presses "Stop".
  await press(page, "Apply Changes");
  await expect.poll(() => look(folder).some(({ path }) => path.startsWith("A/"))).toBe(true);
  await press(page, "Stop");
  await page.getByText("Sort stopped. No files were moved.").waitFor();
  expect(look(folder)).toEqual(before);
  rmSync(`${home}/crawl`);
  await press(page, "Apply Changes");
  await page.getByText("300 files moved to their new locations").waitFor();
});

test("an address can ask for the plan at once: no check holds it up, and nothing moves", async () => {
  const { folder, models, quorva, page } = await startSorting(newProfile, ["ann.txt", "bob.txt"]);
  const before = look(folder);
  const objects = { ...isFine, text: '{"valid": false, "category": "unclear", "reason": "No."}' };
  const suggests = { ...isClear, text: '{"should_suggest": true, "suggested_prompt": "By first letter"}' };
  await models.play([objects, suggests, byLetter]);
  await page.goto(quorva.url.replace("/?", `/sort?folder=${encodeURIComponent(folder)}&auto_sort=true&`));
  await page.getByText("2 of 2 files will be moved").waitFor();
  const planning = models.requests().find(({ body }) => body.includes(byLetter.contains!));
  expect(planning?.body).toContain("Organize these files by type and purpose");
  expect(look(folder)).toEqual(before);
});
