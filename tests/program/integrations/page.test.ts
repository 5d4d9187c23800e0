// The Integrations page with the real core and service. Only Google, Zotero and Clio are stand-ins.
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { kLost } from "../../stand-ins/web_server";
import { useBrowser } from "../browser";
import { write } from "../folder";
import { killService, startQuorva } from "../quorva";
import { followLink } from "../signUp";
import { press } from "../sorting";
import { startWorld, visit, type World } from "./world";

const newProfile = useBrowser();

const see = (page: Page, text: string) => page.getByText(text).first().waitFor();
const card = (page: Page, name: string) => page.getByRole("article", { name, exact: true });
const pressOnCard = (page: Page, name: string, button: string) =>
  card(page, name).getByRole("button", { name: button, exact: true }).click();

async function openWindow({ quorva }: Pick<World, "quorva">, path = "/integrations") {
  const page = await (await newProfile()).newPage();
  await page.goto(quorva.url.replace("/?", `${path}?`));
  return page;
}

// The person's browser shows what Quorva has opened; they press these links, of which the last leads back.
async function inBrowser({ home, nextAddress }: World, ...links: string[]) {
  const page = await (await newProfile()).newPage();
  await page.goto(await nextAddress(), { waitUntil: "commit" }); // One that opens its link never ends loading.
  const link = (name: string) => page.getByRole("link", { name, exact: true });
  for (const name of links.slice(0, -1)) {
    await link(name).click();
    await page.getByRole("heading", { name }).waitFor();
  }
  followLink(home, (await link(links.at(-1)!).getAttribute("href"))!);
}

test("on a fresh computer the cards say what is missing, and Drive connects once it is there", async () => {
  const world = await startWorld({ hasClients: false });
  const page = await openWindow(world);
  for (const name of ["Clio", "Google Drive"]) {
    await pressOnCard(page, name, "How to set this up");
    await card(page, name).getByText("settings.json").waitFor();
    expect(await card(page, name).getByRole("button", { name: "Connect" }).count()).toBe(0);
  }

  world.addClients();
  await page.evaluate(() => dispatchEvent(new Event("focus"))); // Back from the editor.
  await card(page, "Clio").getByRole("button", { name: "Connect", disabled: false }).waitFor();
  await pressOnCard(page, "Google Drive", "Connect");
  await see(page, "Waiting for authorization...");
  await inBrowser(world, "Open Quorva");
  await see(page, `Connected to Google Drive as ${world.google.user}.`);
  expect(await page.getByRole("dialog").count()).toBe(0);

  await card(page, "Google Drive")
    .getByRole("button", { name: /Connected/ })
    .press("Enter");
  await page.keyboard.press("Enter");
  await press(page, "Disconnect");
  await see(page, "Integration disconnected.");
  expect(world.google.hasGrants).toBe(false);

  await pressOnCard(page, "Google Drive", "Connect");
  await see(page, "Waiting for authorization...");
  await visit(await world.nextAddress()); // Nobody follows the link back.
  await page.evaluate(() => dispatchEvent(new Event("focus")));
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await card(page, "Google Drive")
    .getByRole("button", { name: /Connected/ })
    .waitFor();
});

test("a Drive folder with equal names is picked, sorted and undone, also after a kill", async () => {
  const world = await startWorld();
  const { google } = world;
  const inbox = google.addFolder("<b>Inbox</b>", google.addFolder("Work"));
  const ids = ["Scan.pdf", "Scan.pdf", "Beach.jpg"].map((name) => google.addFile(name, inbox));
  const paths = () => ids.map((id) => google.paths(inbox)[id]);
  const before = paths();
  await world.connect("google-drive");
  const page = await openWindow(world);

  async function previewInbox() {
    await pressOnCard(page, "Google Drive", "Sort a folder");
    await page.getByRole("link", { name: "Activity" }).click(); // The link finds its way from any page.
    await inBrowser(world, "Work", "<b>Inbox</b>", "Sort this folder");
    await page.getByRole("dialog", { name: "<b>Inbox</b>" }).waitFor();
    await page.keyboard.type("Sort by file type");
    await page.keyboard.press("Control+Enter");
    await see(page, "grouped by type and date");
  }

  // While the next file is on its way. Drive is asked again after a minute, and stays silent until then, too.
  function stopNextMove(first = async () => {}) {
    async function stop() {
      await first();
      const isStopped = page.waitForResponse(/sort\/stop/);
      await press(page, "Stop");
      await isStopped;
    }
    let stopping: Promise<void> | undefined;
    google.meddle = async ({ method }, answer) => {
      if (method === "PATCH") await (stopping ??= stop());
      return answer();
    };
  }

  await previewInbox();
  await page.getByLabel("Destination folder for Scan.pdf").last().fill("Taxes/2024");
  followLink(world.home, "com.quorva.quorva://integrations/google-drive/sort?folder_id=root");
  await see(page, "when you have closed this dialog");
  await page.getByRole("button", { name: "Apply (3 files)" }).dblclick();
  await see(page, "Sorted 3 files.");
  expect(paths().sort()).toEqual(["Documents/Scan.pdf", "Images/Beach.jpg", "Taxes/2024/Scan.pdf"]);
  stopNextMove();
  await press(page, "Undo sort");
  await page.getByRole("alertdialog").getByRole("button", { name: "Undo sort" }).click();
  await see(page, "Stopped. The other files are still where the sort moved them.");
  await see(page, "1 file restored.");
  await page.getByRole("dialog").getByRole("button", { name: "Retry remaining files" }).click();
  await see(page, "3 files restored.");
  expect(paths()).toEqual(before);
  await page.keyboard.press("Escape");
  await page.getByRole("dialog", { name: "Selected folder" }).waitFor(); // The link that has waited.
  await press(page, "Cancel");

  await previewInbox();
  stopNextMove(async () => {
    await page.goBack();
    await page.getByRole("heading", { name: "Activity" }).first().waitFor();
    await page.goForward(); // What is going on is still there, with its Stop.
  });
  await press(page, "Apply (3 files)");
  await see(page, "Stopped. 1 file was moved");
  await press(page, "Undo sort");
  await page.getByRole("alertdialog").getByRole("button", { name: "Undo sort" }).click();
  await see(page, "1 file restored.");
  expect(paths()).toEqual(before);
  await page.keyboard.press("Escape");

  await previewInbox();
  let moves = 0;
  google.meddle = async ({ method }, answer) => {
    const reply = answer();
    if (method === "PATCH" && ++moves === 2) {
      await page.getByRole("dialog").getByText("Moved 1 file").waitFor();
      await killService(world.home);
    }
    return reply;
  };
  await press(page, "Apply (3 files)");
  await see(page, "Some files may have moved");
  await page.keyboard.press("Escape");
  await press(page, "Refresh");
  await see(page, "not all files were moved");
  stopNextMove();
  await press(page, "Undo");
  await press(page, "Undo sort");
  await see(page, "Stopped. The other files are still where the sort moved them.");
  await press(page, "Retry remaining files");
  await press(page, "Undo sort");
  await see(page, "Sort undone. 1 file restored.");
  expect(paths()).toEqual(before);
  world.expectNoSecretOnDisk();
});

test("a link that starts Quorva leads to its drawer", async () => {
  const { home, quorva } = await startWorld();
  await quorva.quit();
  const links = ["com.quorva.quorva://integrations/google-drive/sort?folder_id=a&folder_name=Inbox"];
  const page = await openWindow({ quorva: await startQuorva(home, { links }) }, "/");
  await page.getByRole("dialog", { name: "Inbox" }).waitFor();
});

test("a revoked grant leads to Reconnect", async () => {
  const world = await startWorld();
  await world.connect("google-drive");
  const page = await openWindow(world);
  world.google.revokeGrants();
  await pressOnCard(page, "Google Drive", "Sort a folder");
  await card(page, "Google Drive").getByText("Reconnect required").waitFor();
  await page.getByRole("alertdialog").getByRole("button", { name: "Reconnect" }).click();
  await inBrowser(world, "Open Quorva");

  await pressOnCard(page, "Google Drive", "Sort a folder");
  await inBrowser(world, "Sort this folder");
  await press(page, "By date");
  world.google.revokeGrants();
  await press(page, "Preview sort");
  await page.getByRole("dialog").getByRole("button", { name: "Reconnect" }).click();
  await inBrowser(world, "Open Quorva");
  await card(page, "Google Drive").getByRole("button", { name: "Sort a folder" }).waitFor();
});

test("Zotero connects with a key alone, and fifty papers arrive once though an answer is lost", async () => {
  const world = await startWorld({ hasClients: false });
  const { zotero, home, quorva } = world;
  zotero.addCollection("Methods", zotero.addCollection("Thesis"));
  const names = Array.from(
    { length: 52 },
    (_, n) => `paper ${String(n).padStart(2, "0")}.${n ? "pdf" : "PDF"}`,
  );
  write(`${home}/Papers`, Object.fromEntries([...names, "a note.txt"].map((name) => [name, "Unreadable"])));
  const page = await openWindow(world);

  await pressOnCard(page, "Zotero", "Connect");
  await page.getByLabel("API key").fill(zotero.readOnlyKey);
  await page.keyboard.press("Enter");
  await see(page, "may not write");
  await page.getByLabel("API key").fill(` ${zotero.key} `);
  await page.keyboard.press("Enter");
  await see(page, "Connected to Zotero as annlee.");

  await pressOnCard(page, "Zotero", "Sort to Zotero");
  quorva.chooseFolder(`${home}/Papers`);
  await press(page, "Choose folder…");
  await see(page, "One sort takes 50");
  await page.getByRole("combobox").click(); // The top of the library stands there.
  await page.getByRole("combobox").pressSequentially("thes");
  await expect.poll(() => page.getByRole("option").count()).toBe(2);
  await page.keyboard.press("ArrowUp");
  await page.keyboard.press("Enter");
  expect(await page.getByRole("combobox").inputValue()).toBe("Thesis / Methods");
  await press(page, "Preview");
  await see(page, "No language model answered");

  zotero.meddle = ({ method }, answer) => (method === "POST" ? (answer(), kLost) : answer());
  await press(page, "Create in Zotero");
  await see(page, "Zotero did not answer");
  zotero.meddle = (_, answer) => answer();
  await press(page, "Create in Zotero");
  await see(page, "Created 50 Zotero items.");
  await see(page, "must stay where they are");
  expect(zotero.papers()).toMatchObject(
    names.slice(0, 50).map((name) => ({ collections: ["Methods"], files: [`${home}/Papers/${name}`] })),
  );
  world.expectNoSecretOnDisk();
});
