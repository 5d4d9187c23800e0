import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { useBrowser } from "./browser";
import { makeHome, startSignedIn } from "./quorva";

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
  return { folder, page };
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

test("files that were lost come back from the backup", async () => {
  const { folder, page } = await sortLetters();
  rmSync(`${folder}/Letters`, { recursive: true });
  await page.getByRole("button", { name: "Show or hide activity details" }).click();
  await page.getByRole("button", { name: "Restore from backup" }).click();
  await page.getByRole("alertdialog").getByRole("button", { name: "Restore from backup" }).click();
  await page.getByText("Successfully restored 2 files from backup").waitFor();
  expect(readFileSync(`${folder}/ann.txt`, "utf8")).toBe("ann.txt");
});

test("everything goes back at once", async () => {
  const { folder, page } = await sortLetters();
  await page.getByRole("button", { name: "Put everything back" }).click();
  const dialog = page.getByRole("dialog");
  await dialog.getByText("This puts 2 files back where they were").waitFor();
  await dialog.getByRole("button", { name: "Put everything back" }).click();
  await dialog.getByRole("button", { name: "Close" }).last().click();
  await page.getByText("all restored").waitFor();
  expect(existsSync(`${folder}/ann.txt`)).toBe(true);
});
