// Folders in the browser, with the real core and its watchers. Only the language model is a stand-in.
import { execFileSync } from "node:child_process";
import { closeSync, existsSync, mkdirSync, openSync, readFileSync, renameSync, symlinkSync } from "node:fs";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { Space } from "../../ui/generated/commands";
import { useBrowser } from "./browser";
import { look, write } from "./folder";
import { startModelServer } from "./modelServer";
import { makeHome, startSignedIn } from "./quorva";
import { press } from "./sorting";
import { addSpace, moveTo, saveRule } from "./watchedFolder";

const newProfile = useBrowser();

const see = (page: Page, text: string | RegExp) =>
  page.getByText(text).filter({ visible: true }).first().waitFor();
const papers = (count: number, name = "paper") =>
  Object.fromEntries(Array.from({ length: count }, (_, n) => [`${name} ${n}.pdf`, `${name} ${n}`]));

// With the rule "Papers", which puts PDFs into a folder of that name.
async function start(files: Record<string, string> = {}, { readsWithModel = false } = {}) {
  const home = makeHome();
  const folder = `${home}/Inbox`;
  mkdirSync(folder);
  write(folder, files);
  const endpoints = readsWithModel ? (await startModelServer()).endpoints : "";
  const quorva = await startSignedIn(home, { endpoints });
  if (readsWithModel) {
    await quorva.call("save_llm_settings", { request: { strategy: "ollama" } });
    for (const key of ["tos_accepted", "content_analysis_enabled"])
      await quorva.call("save_setting", { key, value: "true" });
  }
  await saveRule(quorva, [".pdf"], { id: "papers", name: "Papers", actions: [moveTo("Papers")] });
  const page = await (await newProfile()).newPage();

  const go = (path: string, query = "") => page.goto(quorva.url.replace("/?", `${path}?${query}&`));
  const has = (file: string) => existsSync(`${folder}/${file}`);
  const makeSpace = (settings: Partial<Space>) =>
    addSpace(quorva, folder, { ruleIds: ["papers"], ...settings });
  // Files are filed in the order in which they came. So when this one is, no earlier one still waits.
  let sentinels = 0;
  async function untilWatcherIsThrough() {
    const name = `sentinel ${++sentinels}.pdf`;
    write(folder, { [name]: name });
    await expect.poll(() => has(`Papers/${name}`)).toBe(true);
  }
  return { home, folder, quorva, page, go, has, makeSpace, untilWatcherIsThrough };
}

const card = (page: Page) => page.getByRole("button", { name: /^Inbox/ });

// On all files. A notice may offer the same for those that came while nobody watched.
const runRules = (page: Page) => press(page.getByRole("tabpanel"), "Run Rules");

test("a folder is added and given a rule; new files are filed, and stay after the notice's Undo", async () => {
  const { folder, quorva, page, go, has, untilWatcherIsThrough } = await start({ "old.pdf": "old" });
  quorva.chooseFolder(folder);
  await go("/spaces", "add=true");
  await see(page, "Not indexed: content analysis is off");
  await see(page, "1 folder active");
  expect(new URL(page.url()).search).toBe("");

  await card(page).dblclick();
  await press(page, "Edit");
  await page.getByRole("checkbox", { name: "Papers" }).check();
  await page.getByRole("radio", { name: /^When files are added/ }).check();
  await see(page, "Filing new files");

  await page.getByRole("link", { name: "Home" }).click();
  write(folder, papers(3));
  await see(page, "Inbox: moved 3 files automatically");
  expect(readFileSync(`${folder}/Papers/paper 0.pdf`, "utf8")).toBe("paper 0");
  await page.getByRole("alert").getByRole("button", { name: "Undo" }).dblclick();
  await see(page, "Undone — 3 files restored");

  await untilWatcherIsThrough();
  expect([...Object.keys(papers(3)), "old.pdf"].filter((file) => !has(file))).toEqual([]);
  await see(page, "is now in the folder “Papers”");
});

test("a folder that came before content analysis was on is not indexed, says so, and can be", async () => {
  const lease = "The lease between Ann Lee and Corvane Homes Ltd, with a deposit for the flat.";
  const { folder, quorva, page, go, makeSpace } = await start({ "lease.txt": lease });
  await makeSpace({ kgIngest: true });
  for (const key of ["tos_accepted", "content_analysis_enabled"])
    await quorva.call("save_setting", { key, value: "true" });
  await go("/spaces");
  await card(page).getByText("No files indexed yet").waitFor();
  await card(page).click();
  await press(page, "Index files");
  await see(page, /^Finished reading/);
  await page.getByRole("link", { name: "Back" }).click();
  await card(page).getByText("Search indexing on").waitFor();
  write(folder, { "new.txt": `${lease} This is a copy.` });
  await card(page).getByText("2 files").waitFor();
});

test("what waits at a pause is filed after it, what comes meanwhile is not; saving a rule does not end it", async () => {
  const { folder, quorva, page, go, has, makeSpace, untilWatcherIsThrough } = await start();
  const { id } = await makeSpace({ autoRunOnChange: true });
  await go("/automations/create", "edit=papers");
  await see(page, "This rule stays assigned to “Inbox”");
  await page.getByRole("radio", { name: /^Run automatically/ }).check();
  expect(await page.getByRole("checkbox", { name: /^Inbox/ }).isChecked()).toBe(true);
  const waiting = openSync(`${folder}/waiting.pdf`, "w"); // It waits for as long as it is open.
  await expect.poll(async () => (await quorva.call("get_watcher_status", {})).queue_depth).toBe(1);
  await quorva.call("pause_space", { spaceId: id }); // Behind the back of the editor.
  closeSync(waiting);
  await press(page, "Save Changes");
  await see(page, "0 folders active · 1 paused");

  await page.getByRole("link", { name: "Folders" }).click();
  await see(page, "Auto-run paused");
  await card(page).click();
  await press(page, "Paused");
  await see(page, "1 folder active");
  await press(page, "Filing new files");
  await see(page, "This folder is paused");
  write(folder, { "meanwhile.pdf": "meanwhile" });
  await press(page, "Paused");
  await see(page, "1 folder active");
  await untilWatcherIsThrough();
  expect([has("Papers/waiting.pdf"), has("meanwhile.pdf")]).toEqual([true, true]);

  await runRules(page);
  await see(page, "All rules complete: 1 file processed");
  expect(has("Papers/meanwhile.pdf")).toBe(true);
});

test("a folder that is taken away shows as not watched, and is watched again when it is back", async () => {
  const { home, folder, page, go, makeSpace, untilWatcherIsThrough } = await start();
  await makeSpace({ autoRunOnChange: true });
  await go("/spaces");
  await see(page, "Auto-run: new files");
  renameSync(folder, `${home}/away`);
  await see(page, "Not watched. The folder was moved or deleted, or its drive is not connected.");
  await see(page, "0 folders active · 1 not watched");
  await card(page).click();
  await see(page, "This folder is not watched");
  await runRules(page);
  await see(page, "Failed to run rules");

  renameSync(`${home}/away`, folder);
  await see(page, "Filing new files");
  await see(page, "1 folder active");
  await untilWatcherIsThrough();

  renameSync(folder, `${home}/away`);
  symlinkSync("/usr/share", folder);
  await see(page, "Quorva does not watch this folder: it is a protected system folder.");
});

test("only the card runs rules on opening, and more than a few files wait for a yes", async () => {
  const { folder, page, go, has, makeSpace } = await start(papers(11));
  const { id } = await makeSpace({
    autoSort: true,
    autoRunOnChange: false,
    ruleIds: ["deleted long ago", "papers"],
  });
  const before = look(folder);
  await go("/spaces", `id=${id}`);
  await runRules(page); // It would be busy, or be answered with the other title.
  await see(page, "Review this run before it happens");
  await page.getByRole("link", { name: "Back" }).click();
  await see(page, "· 1 rule");
  await card(page).click();
  await see(page, "These rules want to reorganize this folder");
  await see(page, "11 files would move into 1 folder.");
  expect(look(folder)).toEqual(before);

  write(folder, { "late.pdf": "late" });
  await press(page, "Move 11 files");
  await see(page, "All rules complete: 11 files processed");
  expect([has("Papers/paper 10.pdf"), has("late.pdf")]).toEqual([true, true]);
  await page.getByRole("heading", { name: "Last activity" }).click();
  await press(page, "Undo this run");
  await see(page, "This run was undone");
  expect(look(folder).filter(({ path }) => path !== "late.pdf")).toEqual(before);

  await press(page, "Manage");
  await page.getByRole("menuitem", { name: "Delete folder" }).click();
  await press(page, "Yes, delete");
  await see(page, "No folders added yet");
  expect(has("paper 0.pdf")).toBe(true);
});

test("contents, entities, a file's history with revert, and tag suggestions, all by keyboard", async () => {
  const letter = (number: number) => `Invoice ${number} from Corvane Homes Ltd to Ann Lee, for the flat.`;
  const { folder, quorva, page, go, has } = await start(
    Object.fromEntries([1, 2, 3].map((number) => [`invoice ${number}.txt`, letter(number)])),
    { readsWithModel: true },
  );
  const tagsOf = (file: string) =>
    execFileSync("getfattr", [
      "--only-values",
      "--absolute-names",
      "-n",
      "user.xdg.tags",
      `${folder}/${file}`,
    ]).toString();
  for (const file of ["invoice 1.txt", "invoice 2.txt"])
    execFileSync("setfattr", ["-n", "user.xdg.tags", "-v", "Bills", `${folder}/${file}`]);
  for (const [name, from, to] of [
    ["First", "", "A"],
    ["Second", "A/", "B"],
  ] as const) {
    await saveRule(quorva, [".txt"], { id: name, name, actions: [moveTo(to)] });
    await quorva.call("execute_rule", {
      ruleId: name,
      filePaths: [`${folder}/${from}invoice 3.txt`],
      rootPath: folder,
    });
  }

  const keys = async (...names: string[]) => {
    for (const name of names) await page.keyboard.press(name);
  };
  const focused = () => page.evaluate(() => (document.activeElement as HTMLElement).innerText.trim());
  async function tabTo(text: RegExp, key = "Tab") {
    await page
      .locator("main :is(button, a), [aria-modal] button")
      .filter({ hasText: text })
      .first()
      .waitFor();
    for (
      let presses = 0;
      !(await page.locator(":is(button, a):focus").filter({ hasText: text }).count());
      ++presses
    ) {
      expect(presses, `presses of Tab up to ${text}`).toBeLessThan(60);
      await keys(key);
    }
    await page.locator(":focus:not([aria-disabled=true])").waitFor();
  }
  const choose = (text: RegExp, key?: string) => tabTo(text, key).then(() => keys("Enter"));

  quorva.chooseFolder(folder);
  await go("/spaces");
  await choose(/Add a folder/);
  await see(page, "Finished reading Inbox.");
  await choose(/Search indexing on/);
  await see(page, "3 Files read");

  await tabTo(/^\s*Rules\s*$/);
  await keys("ArrowRight", "ArrowRight");
  await page.getByRole("searchbox").waitFor();
  await keys("Tab");
  await page.keyboard.type("ann");
  await choose(/Ann Lee/);
  await page.getByLabel("Name").fill("Ann Leigh");
  await keys("Enter");
  await page.getByRole("dialog").waitFor({ state: "detached" });

  await tabTo(/^\s*Entities\s*$/, "Shift+Tab");
  await keys("ArrowLeft");
  await see(page, "Ann Leigh");
  await tabTo(/^\s*[AB]\s*$/);
  if ((await focused()) === "A") await keys("ArrowDown");
  await keys("Enter");
  await expect.poll(focused).toContain("invoice 3.txt");
  await keys("Enter");
  await see(page, "Original location");
  expect(await page.locator("ol li").allInnerTexts()).toEqual([
    expect.stringMatching(/Current location.*B\/invoice 3.txt/s),
    expect.stringMatching(/Second.*From: .*A\/invoice 3.txt\s+To: .*B\/invoice 3.txt\s/s),
    expect.stringMatching(/First.*From: .*Inbox\/invoice 3.txt\s+To: .*A\/invoice 3.txt\s/s),
    expect.stringMatching(/Original location.*Inbox\/invoice 3.txt/s),
  ]);
  await choose(/Revert to original/);
  await choose(/Confirm Revert/);
  await see(page, "File moved to invoice 3.txt");
  expect([has("invoice 3.txt"), has("B/invoice 3.txt")]).toEqual([true, false]);

  await tabTo(/^\s*Contents\s*$/, "Shift+Tab");
  await keys("End");
  await choose(/Learn tags/);
  await choose(/Suggest tags for untagged files/);
  await see(page, "1 file with suggestions");
  await page.getByRole("checkbox", { name: /^Bills/ }).check();
  await choose(/Apply selected tag \(1\)/, "Shift+Tab");
  await see(page, "tag applied");
  expect(tagsOf("invoice 3.txt")).toBe("Bills");
});
