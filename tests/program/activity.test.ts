import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { useBrowser } from "./browser";
import { look, write } from "./folder";
import { makeHome, startQuorva, startSignedIn } from "./quorva";

const newProfile = useBrowser();

// Two letters lie in a folder and are sorted into "Letters".
async function sortLetters() {
  const home = makeHome();
  const quorva = await startSignedIn(home);
  const folder = `${home}/Downloads`;
  mkdirSync(folder);
  for (const name of ["ann.txt", "bob.txt"]) writeFileSync(`${folder}/${name}`, name);
  const plan = ["ann.txt", "bob.txt"].map((file) => ({ file, targetFolder: "Letters" }));
  await quorva.call("apply_sort", { plan, basePath: folder, prompt: "letters together" });
  const page = await (await newProfile()).newPage();
  await page.goto(quorva.url.replace("/?", "/history?"));
  return { quorva, folder, page };
}

test("an undo asks what to do where a place is taken, and does that", async () => {
  const { folder, page } = await sortLetters();
  writeFileSync(`${folder}/ann.txt`, "a new one");
  await page.getByText("letters together").waitFor();
  await page.getByRole("button", { name: "Undo", exact: true }).click();
  await page.getByText("1 of 2 files can be restored").waitFor();
  await page.getByRole("radiogroup", { name: "ann.txt" }).getByText("Rename").click();
  await page.getByText("2 of 2 files can be restored").waitFor();
  await page.getByRole("button", { name: "Confirm Undo" }).click();
  await page.getByRole("heading", { name: "Undo Complete" }).waitFor();
  await page.keyboard.press("Enter");
  await page.getByText("all restored").waitFor();

  expect(readFileSync(`${folder}/ann.txt`, "utf8")).toBe("a new one");
  expect(readFileSync(`${folder}/ann (restored).txt`, "utf8")).toBe("ann.txt");
  expect(readFileSync(`${folder}/bob.txt`, "utf8")).toBe("bob.txt");
  expect(existsSync(`${folder}/Letters`)).toBe(false);
});

test("with letters twice as large, an entry keeps its folder's name, and the menu can be pressed", async () => {
  const { page } = await sortLetters();
  await page.getByText("letters together").waitFor();
  const sizes = "--text-sm: 24px !important; --text-base: 26px !important; --text-md: 28px !important";
  await page.addStyleTag({ content: `:root { ${sizes} }` });
  const name = page.getByRole("listitem").getByText("Downloads", { exact: true });
  expect(
    await name.evaluate((name) => name.clientWidth > 0 && name.scrollWidth <= name.clientWidth + 1),
  ).toBe(true);
  await page.getByRole("link", { name: "Settings", exact: true }).click();
  await page.getByRole("heading", { name: "Account" }).waitFor();
});

test("files that were lost come back from the backup", async () => {
  const { folder, page } = await sortLetters();
  rmSync(`${folder}/Letters`, { recursive: true });
  await page.getByRole("button", { name: "Show or hide activity details" }).click();
  await page.getByRole("button", { name: "Restore from backup" }).click();
  await page.getByRole("alertdialog").getByRole("button", { name: "Restore from backup" }).click();
  await page.getByText("2 files were restored from the backup").waitFor();
  expect(readFileSync(`${folder}/ann.txt`, "utf8")).toBe("ann.txt");
});

test("everything goes back at once", async () => {
  const { folder, page } = await sortLetters();
  await page.getByRole("button", { name: "Put everything back" }).click();
  const dialog = page.getByRole("dialog");
  await dialog.getByText("This puts 2 files back").waitFor();
  await dialog.getByRole("button", { name: "Put everything back" }).click();
  await dialog.getByRole("button", { name: "Close" }).last().click();
  await page.getByText("all restored").waitFor();
  expect(existsSync(`${folder}/ann.txt`)).toBe(true);
});

test("a file that the person has renamed is told to keep its name, before the undo, after it and later", async () => {
  const { folder, page } = await sortLetters();
  renameSync(`${folder}/Letters/ann.txt`, `${folder}/Letters/Ann, May.txt`);
  await page.getByRole("button", { name: "Undo", exact: true }).click();
  const dialog = page.getByRole("dialog");
  await dialog.getByText("ann.txt keeps its new name: Ann, May.txt").waitFor();
  await dialog.getByRole("button", { name: "Confirm Undo" }).click();
  await dialog.getByRole("heading", { name: "Undo Complete" }).waitFor();
  await dialog.getByText("ann.txt keeps its new name: Ann, May.txt").waitFor();
  await page.keyboard.press("Enter");
  await page.getByText("all restored · 1 keeps its new name").waitFor();
  await page.getByRole("button", { name: "Show or hide activity details" }).last().click();
  await page.getByText("ann.txt keeps its new name: Ann, May.txt").waitFor();
  expect(look(folder).map(({ path }) => path)).toEqual(["Ann, May.txt", "bob.txt"]);
});

test("files that were deleted are named, and offered again when they turn up", async () => {
  const { folder, page } = await sortLetters();
  rmSync(`${folder}/Letters`, { recursive: true });
  const dialog = page.getByRole("dialog");
  const putBack = dialog.getByRole("button", { name: "Put everything back", exact: true });
  const open = async (promise: string) => {
    await page.getByRole("button", { name: "Put everything back", exact: true }).click();
    await dialog.getByText(promise).waitFor();
  };
  await open("Nothing could be put back.");
  await dialog.getByText(`File not found: ${folder}/Letters/ann.txt`).waitFor();
  expect(await putBack.count()).toBe(0);
  await dialog.getByRole("button", { name: "Close" }).last().click();
  await page.getByText("checked, nothing to restore").waitFor();
  await open(`File not found: ${folder}/Letters/ann.txt`); // Each time, as the check of the sort does.
  await dialog.getByRole("button", { name: "Close" }).last().click();
  await page.getByRole("button", { name: "Undo", exact: true }).click();
  await dialog.getByText("2 files could not be found").waitFor();
  await dialog.getByRole("button", { name: "Close" }).last().click();

  mkdirSync(`${folder}/Letters`);
  for (const name of ["ann.txt", "bob.txt"]) writeFileSync(`${folder}/Letters/${name}`, name);
  await open("This puts 2 files back");
  await putBack.click();
  await dialog.getByText("2 files are back where they were.").waitFor();
  expect(look(folder).map(({ path }) => path)).toEqual(["ann.txt", "bob.txt"]);
});

test("files that a later sort has moved on stay there when the person says so", async () => {
  const { quorva, folder, page } = await sortLetters();
  const plan = [{ file: "ann.txt", sourcePath: `${folder}/Letters/ann.txt`, targetFolder: "Friends" }];
  await quorva.call("apply_sort", { plan, basePath: folder, prompt: "friends apart" });
  await page.reload();
  const card = page.getByRole("listitem").filter({ hasText: "letters together" });
  await card.getByRole("button", { name: "Undo", exact: true }).click();
  await page.getByText("2 of 2 files can be restored").waitFor();
  await page.getByRole("button", { name: "Skip all" }).click();
  await page.getByText("1 of 2 files can be restored").waitFor();
  await page.getByRole("button", { name: "Confirm Undo" }).click();
  await page.getByRole("heading", { name: "Undo Complete" }).waitFor();
  expect(look(folder).map(({ path }) => path)).toEqual(["Friends", "Friends/ann.txt", "bob.txt"]);
});

test("a sort and an undo that a kill cut off are finished after the next start", async () => {
  const home = makeHome();
  const folder = `${home}/Downloads`;
  const files = Array.from({ length: 200 }, (_, n) => `${n}.txt`);
  write(folder, Object.fromEntries(files.map((file) => [file, file])));
  const before = look(folder);
  const moved = () => files.filter((file) => existsSync(`${folder}/Letters/${file}`)).length;
  const openNext = async () => {
    const quorva = await startQuorva(home, { slowDisk: true });
    const page = await (await newProfile()).newPage();
    await page.goto(quorva.url.replace("/?", "/history?"));
    return { quorva, page };
  };

  const first = await startSignedIn(home, { slowDisk: true });
  const plan = files.map((file) => ({ file, targetFolder: "Letters" }));
  write(home, { crawl: "" }); // Else a busy computer has moved all before the kill.
  void first.call("apply_sort", { plan, basePath: folder, prompt: "letters together" });
  await expect.poll(moved).toBeGreaterThan(20);
  await first.kill();
  const wereMoved = moved();

  const second = await openNext();
  await second.page.getByText("letters together").waitFor();
  const notice = second.page.getByRole("alert").filter({ hasText: "was cut off" });
  await notice.getByText(`Downloads was cut off after ${wereMoved} files.`).waitFor();
  await second.page.reload(); // It stays until it is closed.
  await notice.getByRole("button", { name: "Close" }).click();
  await notice.waitFor({ state: "detached" });
  await second.page.getByRole("button", { name: "Undo", exact: true }).click();
  await second.page.getByRole("button", { name: "Confirm Undo" }).click();
  await expect.poll(moved).toBeLessThan(wereMoved - 10);
  await second.quorva.kill();
  rmSync(`${home}/crawl`);

  const taken = files.find((file) => existsSync(`${folder}/Letters/${file}`))!;
  writeFileSync(`${folder}/${taken}`, "a new one");
  const stillMoved = moved();
  const third = await openNext();
  await third.page.getByText("An undo didn't finish").waitFor();
  await third.page.getByRole("button", { name: "Finish undo" }).click();
  await third.page.getByRole("radiogroup", { name: taken }).waitFor();
  expect(moved()).toBe(stillMoved);
  rmSync(`${folder}/${taken}`);
  await third.page.reload(); // Now nothing is left to choose.
  await third.page.getByRole("button", { name: "Finish undo" }).click();
  await expect.poll(() => look(folder)).toEqual(before);
  expect(await third.page.getByText("was cut off after").count()).toBe(0);
});
