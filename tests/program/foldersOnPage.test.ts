// Folders that cannot be sorted as they are, as the sort page tells it.
import { chmodSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { useBrowser } from "./browser";
import { look } from "./folder";
import { makeHome, startSignedIn } from "./quorva";
import { byLetter, isClear, isFine, openFolder, press, startSorting } from "./sorting";

const newProfile = useBrowser();

async function open(folder: string, home: string) {
  const quorva = await startSignedIn(home, { asPerson: true });
  const page = await (await newProfile()).newPage();
  await page.goto(quorva.url.replace("/?", `/sort?folder=${encodeURIComponent(folder)}&`));
  return page;
}

test.each<[string, (folder: string) => string | void, string, string]>([
  ["empty", (folder) => void mkdirSync(folder), "No files found in this folder.", "No Files to Sort"],
  ["protected", () => "/usr/share", "it is a protected system folder", "Folder could not be read"],
  ["gone", () => {}, "There is no folder", "Folder could not be read"],
  [
    "unreadable",
    (folder) => void mkdirSync(folder, { mode: 0 }),
    "You don't have permission",
    "No Files to Sort",
  ],
])("a folder that is %s is explained, and another one can be chosen", async (_, make, reason, action) => {
  const home = makeHome();
  const folder = make(`${home}/in`) ?? `${home}/in`;
  const page = await open(folder, home);
  await page.getByText(reason).waitFor();
  expect(await page.getByRole("button", { name: action }).isDisabled()).toBe(true);
  await press(page, "Change");
  await page.getByText("Drop a folder here").waitFor();
});

test("what cannot be read in a folder is counted, and the rest sorted", async () => {
  const home = makeHome();
  mkdirSync(`${home}/in/private`, { recursive: true });
  writeFileSync(`${home}/in/ann.txt`, "Ann");
  chmodSync(`${home}/in/private`, 0);
  const page = await open(`${home}/in`, home);
  await page.getByText("1 file · ~").waitFor();
  await page.getByRole("button", { name: "Files & scope" }).click();
  await page.getByRole("switch", { name: "Include subfolders" }).click();
  await press(page, "Done");
  await page.getByText("You don't have permission to read 1 folder or file").waitFor();
  await press(page, "Preview changes");
  await page.getByText("1 of 1 files will be moved").waitFor();
});

test("of a folder with too many files the newest can be sorted", async () => {
  const home = makeHome();
  mkdirSync(`${home}/in`);
  for (let n = 0; n <= 8_000; ++n) writeFileSync(`${home}/in/${n}.txt`, "");
  const page = await open(`${home}/in`, home);
  await page.getByText("That's a lot of files").waitFor();
  await page.getByText("8,001 files").waitFor();
  await page.getByRole("button", { name: "Sort the 8,000 most recent" }).click();
  await page.getByText("8,000 files · ~").waitFor();
});

test("a folder that goes while its plan is read is named, and can be looked for again", async () => {
  const started = await startSorting(newProfile, ["ann.txt"]);
  const { folder, models, page } = started;
  await models.play([isFine, isClear, byLetter]);
  await openFolder(started);
  await press(page, "Preview changes");
  await page.getByText("1 of 1 files will be moved").waitFor();
  rmSync(folder, { recursive: true });
  await press(page, "Apply Changes");
  await page.getByRole("alert").getByText(`${folder} is no longer there.`).waitFor();
});

// Shown on one line each. The last one cannot be written down in History, so it stays.
test("files with odd names are sorted, and one that must stay is named", async () => {
  const names = [`${"long ".repeat(50)}.txt`, "line\nbreak.txt", "2 <b>bold.txt", "-rf", "back\\slash.txt"];
  const started = await startSorting(newProfile, names);
  const { folder, models, page } = started;
  const notText = Buffer.concat([Buffer.from(`${folder}/caf`), Buffer.from([0xe9]), Buffer.from(".txt")]);
  writeFileSync(notText, "menu");
  await models.play([isFine, isClear, byLetter]);
  await openFolder(started);
  await press(page, "Preview changes");
  await page.getByText("line↵break.txt").waitFor();
  await page.getByText("2 <b>bold.txt").waitFor();
  await page.getByText("Its name is not valid text").waitFor({ state: "attached" });
  await press(page, "Apply Changes");
  await page.getByText("5 files moved to their new locations").waitFor();
  expect(await page.getByText("could not be moved").count()).toBe(0);
  rmSync(notText); // It is where it was.
  const files = look(folder).flatMap((file) => ("holds" in file ? [file.path] : []));
  expect(files).toEqual(names.map((name) => `${/\w/.exec(name)![0].toUpperCase()}/${name}`).toSorted());
});
