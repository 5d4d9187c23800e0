// Clio on the real pages, with the real core and service. Clio itself and the model are stand-ins.
import { rmSync, writeFileSync } from "node:fs";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { kLost } from "../stand-ins/clio";
import { useBrowser } from "./browser";
import { filesIn, inClio, kBaker, kSmith, progressOf, startFirm, type Firm } from "./clio";
import { write } from "./folder";
import { startModelServer } from "./modelServer";
import { catchAddresses } from "./quorva";
import { followLink } from "./signUp";

const newProfile = useBrowser();

async function openAt(firm: Firm, path: string) {
  const page = await (await newProfile()).newPage();
  await page.goto(firm.quorva.url.replace("/?", `${path}?`));
  await page.getByRole("navigation").first().waitFor(); // Before that it hears of no link.
  return page;
}

// The page at that address leads back to Quorva.
async function followLinkAt({ home }: Firm, address: string) {
  const link = /com\.quorva\.quorva:[^"]*/
    .exec(await (await fetch(address)).text())![0]
    .replaceAll("&amp;", "&");
  followLink(home, link);
}

const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).last().click();

async function preview(page: Page, firm: Firm) {
  firm.quorva.chooseFolder(firm.folder);
  await press(page, "Choose folder…");
  await press(page, "Build preview");
}

async function pickMatter(page: Page, file: string, words: string) {
  await page.getByRole("listitem", { name: file }).getByRole("combobox").fill(words);
  await page.getByRole("option", { name: words }).click();
}

test("a firm connects, corrects a matter and uploads 40 files under the rate limit; Activity brings them back", async () => {
  const models = await startModelServer();
  const firm = await startFirm({ endpoints: models.endpoints });
  firm.clio.minute = 3_000;
  const names = Array.from({ length: 40 }, (_, n) => `${n % 2 ? "Smith" : "Baker"} ${10 + n}.txt`).sort();
  write(firm.folder, Object.fromEntries(names.map((name) => [name, `all of ${name}`])));
  await firm.quorva.call("save_llm_settings", { request: { strategy: "byok", openaiApiKey: "sk-1" } });
  await models.play([
    {
      contains: "Candidate matters",
      always: true,
      compute: ({ text }) => {
        const files = JSON.parse(/Files:\n(\[[^]*?\n\])\n\nCandidate/.exec(text)![1]!);
        const assignments = files.map((file: { file_id: string }) => {
          const matter_id = JSON.stringify(file).includes("Smith") ? "57" : "58";
          return {
            file_id: file.file_id,
            matches: [{ matter_id, confidence: 0.9, rationale: "By its name." }],
          };
        });
        return JSON.stringify({ assignments });
      },
    },
  ]);

  const page = await openAt(firm, "/integrations");
  await page.getByRole("article", { name: "Clio" }).getByRole("button", { name: "Connect" }).click();
  const nextAddress = catchAddresses(firm.home);
  await press(page, "Continue");
  await followLinkAt(firm, await nextAddress());
  await page.evaluate(() => dispatchEvent(new Event("focus")));
  await page.getByText("2 matters indexed locally").waitFor();
  expect(await page.getByText("Connected to Clio (US)").count()).toBeLessThan(2);

  await press(page, "Sort to Clio");
  await preview(page, firm);
  await press(page, "Match on filenames only");
  await page.getByRole("listitem", { name: names[0] }).getByRole("button", { name: "Override" }).click();
  await pickMatter(page, names[0]!, "Smith");
  await page.getByRole("listitem", { name: /\.txt/ }).last().scrollIntoViewIfNeeded(); // Of those that are drawn.
  await page.getByRole("button", { name: "Upload 40 files" }).dblclick();
  const summary = page.getByText("Done. 40 uploaded, 0 already in Clio, 0 failed.");
  await expect.poll(async () => (await summary.boundingBox())!.y, { timeout: 120_000 }).toBeGreaterThan(0);

  const matterOf = (name: string) => (name === names[0] || name.startsWith("Smith") ? kSmith : kBaker);
  expect(inClio(firm.clio).sort()).toEqual(
    names.map((name) => `${matterOf(name)} ${name}: all of ${name}`).sort(),
  );
  const sure = firm.clio
    .documents()
    .filter(({ description }) => /0\.9|90/.test(description.split(/confidence/i)[1] ?? ""));
  expect(sure.map(({ name }) => name).sort()).toEqual(names.slice(1));
  expect(filesIn(firm.folder)).toEqual(names.map((name) => `Quorva Uploaded/${name}`));

  const { sessions } = await firm.quorva.call("get_sort_history", {});
  await firm.quorva.call("execute_undo", { sessionId: sessions[0]!.id });
  expect(filesIn(firm.folder)).toEqual(names);
  await press(page, "Sort another folder");
  await press(page, "Build preview");
  await page.getByText("All 40 files in this folder are already in Clio.").waitFor();
});

test("without a model matters are picked by hand, and a file that fails unseen is named afterwards", async () => {
  const firm = await startFirm();
  await firm.connect();
  write(firm.folder, { "Smith deed.txt": "deed", "Smith lease.txt": "lease", "Smith will.txt": "will" });
  const page = await openAt(firm, "/integrations");
  await press(page, "Sort to Clio");
  await preview(page, firm);
  await page.getByText("Matching stopped.").waitFor();
  expect(await page.getByRole("button", { name: "Upload 0 files" }).isDisabled()).toBe(true);
  await pickMatter(page, "Smith deed.txt", "Baker");
  await pickMatter(page, "Smith lease.txt", "Smith");
  await page.keyboard.press("Escape"); // The list is closed already. The review stays.

  let letGo = () => {};
  const held = new Promise<void>((resolve) => (letGo = resolve));
  firm.clio.meddle = async (_, answer) => (await held, answer());
  await press(page, "Upload 2 files");
  await page.getByText("Uploading 0 / 2").waitFor();
  writeFileSync(`${firm.folder}/Smith lease.txt`, "the next scan");
  await page.goto(firm.quorva.url.replace("/?", "/integrations?"));
  await press(page, "Sort to Clio");
  await page.getByText("Uploading 0 / 2").waitFor();
  await page.keyboard.press("Escape");
  letGo();

  await press(page, "Show files");
  await page
    .getByRole("listitem", { name: "Smith lease.txt" })
    .getByText("has changed since you chose its matter")
    .waitFor();
  expect(inClio(firm.clio)).toEqual([`${kBaker} Smith deed.txt: deed`]);
  expect(filesIn(firm.folder)).toEqual([
    "Quorva Uploaded/Smith deed.txt",
    "Smith lease.txt",
    "Smith will.txt",
  ]);
});

test("“Open in Quorva” opens the drawer on that matter from another page, and closing forgets it", async () => {
  const firm = await startFirm();
  await firm.connect();
  await expect.poll(() => firm.clio.actions).toHaveLength(1);
  const page = await openAt(firm, "/history");
  await page.getByRole("heading", { name: "Activity" }).first().waitFor();
  await followLinkAt(firm, firm.clio.clickAction(kBaker));
  await page.getByText("Files will upload into 00058-Baker — Baker Ltd.").waitFor();

  await press(page, "Cancel");
  await press(page, "Sort to Clio");
  await page.getByText("Pick a folder. A language model finds").waitFor();
});

test("when Clio has ended the grant, the upload says what to do, and goes on once it is connected", async () => {
  const firm = await startFirm();
  await firm.connect();
  write(firm.folder, { "Baker/Scan.txt": "trust", "Smith/Scan.txt": "lease" });
  const page = await openAt(firm, "/integrations");
  await press(page, "Sort to Clio");
  await preview(page, firm);
  for (const client of ["Baker", "Smith"]) await pickMatter(page, `${client}/Scan.txt`, client);
  firm.clio.revokeGrants();
  await press(page, "Upload 2 files");
  await page.getByText(/connect.* the Integrations page.* The upload rests/i).waitFor();
  await page.keyboard.press("Escape");
  await page.getByRole("article", { name: "Clio" }).getByText("Reconnect required").waitFor();
  await firm.connect();
  await expect.poll(() => inClio(firm.clio).sort()).toEqual(["57 Scan.txt: lease", "58 Scan.txt: trust"]);
});

test("what fails at the next start, before a page listens, is named; a lost answer costs nothing", async () => {
  const firm = await startFirm();
  await firm.connect();
  const files = { "deed.txt": "deed", "lease.txt": "lease", "note.txt": "note", "will.txt": "will" };
  write(firm.folder, files);
  await expect.poll(() => firm.clio.actions).toHaveLength(1);
  const page = await openAt(firm, "/integrations");
  await followLinkAt(firm, firm.clio.clickAction(kBaker));
  await preview(page, firm);

  // The scanner reuses a name during the review.
  await page.getByRole("button", { name: "Upload 4 files" }).waitFor();
  writeFileSync(`${firm.folder}/note.txt`, "of another client");
  await press(page, "Upload 4 files");
  await page.getByText("pick their matters again: note.txt").waitFor();

  firm.clio.meddle = () => new Promise(() => {});
  await press(page, "Upload 3 files");
  await page.getByText("Uploading 0 / 3").waitFor();
  const stored = await page.evaluate(() => ({ ...localStorage }));
  await firm.quorva.kill();
  rmSync(`${firm.folder}/will.txt`);
  firm.clio.meddle = ({ step }, answer) => {
    const reply = answer();
    return step === "finalize" && firm.clio.documents().length === 2 ? kLost : reply;
  };
  await firm.startAgain();
  await expect.poll(() => progressOf(firm.quorva).at(-1)?.state, { timeout: 120_000 }).toBe("done");

  // The window has one address at each start; here the port has changed.
  await page.addInitScript((stored) => Object.assign(localStorage, stored), stored);
  await page.goto(firm.quorva.url);
  await page.getByText("2 uploaded, 0 already in Clio, 1 failed.").waitFor();
  await press(page, "Show files");
  const row = (name: string) => page.getByRole("listitem", { name }).innerText();
  expect(await row("deed.txt")).toMatch(/^deed.txt\s+00058-Baker — Baker Ltd\s+Trust\s+Uploaded$/);
  expect(await row("lease.txt")).toMatch(/^lease.txt[^]*Trust\s+Uploaded$/);
  expect(await row("will.txt")).toMatch(/no such file[^]*Failed$/);
  expect(inClio(firm.clio).sort()).toEqual([`${kBaker} deed.txt: deed`, `${kBaker} lease.txt: lease`]);
});
