// The home chat in the real program, on a computer without a language model.
import { mkdirSync, readFileSync, renameSync, rmdirSync, rmSync } from "node:fs";
import { expect, test } from "vitest";
import { typeMessage } from "./agentChat";
import { useBrowser } from "./browser";
import { look, write } from "./folder";
import { makeHome, startSignedIn } from "./quorva";
import { press } from "./sorting";

const newProfile = useBrowser();
const german: Record<string, string> = JSON.parse(readFileSync("ui/text/languages/de.json", "utf8"));

async function startChat(files: string[]) {
  const home = makeHome();
  const folder = `${home}/Downloads`;
  write(folder, Object.fromEntries(files.map((file) => [file, `This is ${file}`])));
  const quorva = await startSignedIn(home);
  const page = await (await newProfile({ viewport: { width: 800, height: 600 } })).newPage();
  await page.goto(quorva.url);
  quorva.chooseFolder(folder); // A folder that is named in words is confirmed in the picker.
  return { folder, quorva, page, before: look(folder) };
}

const filesIn = (folder: string) => look(folder).flatMap((file) => ("holds" in file ? [file.path] : []));

test("it sorts, finds and undoes, and only a pressed button moves a file", async () => {
  const { folder, page, before } = await startChat(["May bill.pdf", "beach.jpg", "song.mp3"]);
  await typeMessage(page, "sort my Downloads");
  await page.getByText("No language model was used").waitFor();
  await typeMessage(page, "yes, apply it");
  await page.getByRole("button", { name: /^Send(en)?$/ }).waitFor();
  expect(look(folder)).toEqual(before);

  await page.getByRole("switch", { name: "Give files clearer names" }).click();
  await page.getByText("The files keep their names").waitFor();
  await page.getByRole("switch", { name: "Give files clearer names", checked: false }).waitFor();

  await press(page, "Review all 3 changes");
  await page.getByRole("treeitem").filter({ hasText: "beach.jpg" }).click();
  await page.getByRole("button", { name: "Apply plan" }).dblclick();
  await page.getByText("Done. Moved 2 files").waitFor();
  await page.locator("textarea:focus").waitFor();
  expect(filesIn(folder)).toContain("beach.jpg");
  expect(filesIn(folder)).toContain("Documents/May bill.pdf");

  await typeMessage(page, "where is my May bill?");
  await page.getByText("moved it into Documents").waitFor();
  await typeMessage(page, "undo that");
  await press(page, "Undo: Sorted Downloads");
  await page.getByText("Put back all 2 files.").waitFor();
  expect(look(folder)).toEqual(before);
  await page.getByRole("article").getByText("Everything is back").first().waitFor();

  await page.getByRole("textbox").fill("and now");
  await press(page, "New chat");
  await page.getByRole("heading", { name: "Welcome back" }).waitFor();
  await page.locator("textarea:focus").waitFor();
  expect(await page.getByRole("textbox").inputValue()).toBe("");
  await press(page, "sort my Downloads");
  await expect.poll(() => page.getByRole("textbox").inputValue()).toBe("and now");
});

test("after an undo the card tells which names stay, and then that files are missing", async () => {
  const { folder, page } = await startChat(["May bill.pdf", "beach.jpg"]);
  const apply = async () => {
    await typeMessage(page, "sort my Downloads");
    await press(page, "Apply plan");
    await expect.poll(() => filesIn(folder).every((file) => file.includes("/"))).toBe(true);
  };
  await apply();
  renameSync(`${folder}/Documents/May bill.pdf`, `${folder}/Documents/Phone.pdf`);
  await page.getByRole("article").getByRole("button", { name: "Undo" }).click();
  await page.getByText("Put back all 2 files.").waitFor();
  await page.getByText("1 keeps its new name.").waitFor();
  await page.getByText("May bill.pdf keeps its new name: Phone.pdf").waitFor();
  await page.getByText("Undone · 1 keeps its new name").waitFor();
  expect(await page.getByText("Everything is back").count()).toBe(0);
  expect(filesIn(folder)).toEqual(["Phone.pdf", "beach.jpg"]);

  await apply();
  for (const file of filesIn(folder)) rmSync(`${folder}/${file}`);
  await page.getByRole("article").last().getByRole("button", { name: "Undo" }).click();
  await page.getByText("No file could be put back.").waitFor();
  await typeMessage(page, "undo");
  await page.getByText("the files that are still moved can’t be found").waitFor();
});

test("what can't go back is named, also when the person has taken another file home", async () => {
  const { folder, page } = await startChat(["May bill.pdf", "beach.jpg", "song.mp3"]);
  await typeMessage(page, "sort my Downloads");
  await press(page, "Apply plan");
  await expect.poll(() => filesIn(folder).every((file) => file.includes("/"))).toBe(true);
  renameSync(`${folder}/Documents/May bill.pdf`, `${folder}/May bill.pdf`);
  write(folder, { "beach.jpg": "Another one" });
  await page.getByRole("article").getByRole("button", { name: "Undo" }).click();
  await page.getByRole("button", { name: "Move them back" }).click();
  await expect.poll(() => filesIn(folder)).toContain("beach (restored).jpg");
});

test("a sorted file that the person has dragged elsewhere can be asked back", async () => {
  const { folder, page } = await startChat(["May bill.pdf", "beach.jpg"]);
  await typeMessage(page, "sort my Downloads");
  await press(page, "Apply plan");
  await expect.poll(() => filesIn(folder).every((file) => file.includes("/"))).toBe(true);
  mkdirSync(`${folder}/Bills`);
  renameSync(`${folder}/Documents/May bill.pdf`, `${folder}/Bills/May bill.pdf`);
  await typeMessage(page, "put May bill.pdf back");
  await page.getByText("Found it in Bills.").waitFor();
  await press(page, "Move it back: May bill.pdf");
  await expect.poll(() => filesIn(folder)).toContain("May bill.pdf");
});

test("asked to find duplicates, it offers to move only those", async () => {
  const { folder, page } = await startChat(["a.txt", "song.mp3"]);
  write(folder, { "copy of a.txt": "This is a.txt" });
  await typeMessage(page, "find duplicates in my Downloads");
  await press(page, "Set them aside");
  await page.getByText("Done. Set aside 1 extra copy").waitFor();
  expect(filesIn(folder)).toEqual(["_Duplicates/copy of a.txt", "a.txt", "song.mp3"]);
});

test("a waiting plan is out of date after a restart; made anew, it renames and is undone", async () => {
  const { folder, page, before } = await startChat(["a.txt", "b.txt"]);
  await typeMessage(page, "rename the files in my Downloads folder with the date");
  await page.getByRole("button", { name: "Rename 2 files" }).waitFor();
  await typeMessage(page, "rename them with the date");
  await page.getByText("A newer plan below replaced this one.").waitFor();
  await page.getByRole("button", { name: "Rename 2 files" }).waitFor();
  await page.reload();
  await press(page, "Make a new plan");
  await press(page, "Rename 2 files");
  await page.getByText("Done. Renamed 2 files.").waitFor();
  expect(filesIn(folder).map((name) => name.replace(/^\d{4}-\d\d-\d\d/, "DATE"))).toEqual([
    "DATE a.txt",
    "DATE b.txt",
  ]);
  mkdirSync(`${folder}/Best`);
  const [a] = filesIn(folder);
  renameSync(`${folder}/${a}`, `${folder}/Best/${a}`);
  await press(page, "Undo");
  await page.getByText("The renames are undone.").waitFor();
  await page.getByText("Put back all 2 files and restored 2 original names.").waitFor();
  rmdirSync(`${folder}/Best`);
  expect(look(folder)).toEqual(before);
});

test("a sort that was cut off is told after the restart", async () => {
  const { page } = await startChat(["May bill.pdf"]);
  await typeMessage(page, "sort my Downloads");
  await page.getByText("Waiting for you").waitFor();
  await page.addInitScript(() => {
    const key = "quorva_chat_home_v1";
    const stored = localStorage.getItem(key);
    if (stored) localStorage.setItem(key, stored.replace('"status":"ready"', '"status":"applying"'));
  });
  await page.reload();
  await page.getByText("Quorva closed before this plan finished.").waitFor();
});

test("whoever has chosen a folder can type on", async () => {
  const { page } = await startChat(["a.txt"]);
  await page.getByRole("button", { name: "Choose a folder", expanded: false }).click(); // Once it has a menu.
  await page.getByRole("menuitemradio", { name: "Downloads" }).click();
  await page.keyboard.type("by type");
  expect(await page.getByRole("textbox").inputValue()).toBe("by type");
});

test("a plan that would empty many folders stops, and is asked about once more after the override", async () => {
  const files = Array.from({ length: 12 }, (_, n) => `trip ${n}/song ${n}.mp3`);
  const { folder, page, before } = await startChat(files);
  await typeMessage(page, "sort Downloads and its subfolders");
  await page.getByText("This plan would empty 12 of your folders").waitFor();
  expect(await page.getByRole("button", { name: "Apply plan" }).count()).toBe(0);
  await page.getByRole("button", { name: /^Move th/ }).click();
  await press(page, "Apply plan");
  await press(page, "Don’t apply");
  await press(page, "Apply plan");
  await page.getByRole("button", { name: "Apply anyway", disabled: false }).waitFor();
  expect(look(folder)).toEqual(before);
  await page.getByRole("button", { name: "Apply anyway" }).last().click();
  await page.getByText("Done. Moved 12 files").waitFor();
});

test("a question during which the page is loaded again leaves no error behind", async () => {
  const { page } = await startChat(["a.txt"]);
  for (let time = 1; time <= 5; ++time) {
    await typeMessage(page, `what can you do? ${time}`);
    await page.reload();
    await page.getByText(`what can you do? ${time}`).last().waitFor();
    expect(await page.getByText(/does not answer|was lost/).count()).toBe(0);
  }
});

test("in German, what it offers and what is typed work without a model, too", async () => {
  const { folder, quorva, page, before } = await startChat(["Rechnung Mai.pdf", "Strand.jpg"]);
  await quorva.call("save_setting", { key: "ui_locale", value: "de" });
  await page.reload();
  await press(page, "Sortiere Downloads nach Dateityp");
  await page.keyboard.press("Enter");
  await press(page, "Plan anwenden");
  await page.getByText("Fertig. 2 Dateien verschoben").waitFor();
  expect(filesIn(folder)).toHaveLength(2);

  await typeMessage(page, "Wo ist meine Rechnung Mai?");
  await page.getByText(/in den Ordner .* verschoben/).waitFor();
  await page.getByText(german["core.llm.no_model"]!).waitFor();
  await typeMessage(page, "Mach das rückgängig");
  await press(page, "Rückgängig: Downloads sortiert");
  await page.getByText("Alle 2 Dateien sind zurückgelegt.").waitFor();
  expect(look(folder)).toEqual(before);
});
