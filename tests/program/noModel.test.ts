// The pages promise only what the real service on this computer can do.
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { useBrowser } from "./browser";
import { write } from "./folder";
import { startModelServer } from "./modelServer";
import { makeHome, startQuorva, startSignedIn } from "./quorva";
import { press } from "./sorting";

const newProfile = useBrowser();
const german: Record<string, string> = JSON.parse(readFileSync("ui/text/languages/de.json", "utf8"));

async function open(url: string, path: string) {
  const page = await (await newProfile()).newPage();
  await page.goto(url.replace("/?", `${path}?`));
  return page;
}

test("without a model the setup, the menu and the settings say so, and no way leads back to the Cloud", async () => {
  const page = await open((await startSignedIn(makeHome())).url, "/sort");
  await page.getByText("No language model is set up yet.").waitFor();
  await page.getByRole("button", { name: "no model" }).click();
  await page.getByRole("menuitemradio", { name: "No language model yet" }).waitFor();
  await page.keyboard.press("Escape");

  await press(page, "Set up local AI");
  await page.getByText("No local AI engine detected.").waitFor();
  expect(await page.getByRole("dialog").getByRole("button", { name: "Cloud" }).count()).toBe(0);
  await press(page, "Cancel setup");
  await page.getByRole("status").getByText("No language model").waitFor();
});

test("a preset plans a large folder without a model, and without a complaint", async () => {
  const home = makeHome();
  const folder = `${home}/Downloads`;
  write(folder, Object.fromEntries(Array.from({ length: 200 }, (_, n) => [`${n}.txt`, `${n}`])));
  const quorva = await startSignedIn(home);
  const page = await open(quorva.url, "/sort");
  await page.getByText("No language model is set up yet.").waitFor();
  quorva.chooseFolder(folder);
  await page.getByText("Drop a folder here").click();
  await page.getByText("200 files").first().waitFor();
  await press(page, "By file type");
  await press(page, "Preview changes");
  const first = page.getByText(/Couldn't design a structure|files will be moved/).first();
  expect(await first.textContent()).toContain("200 of 200 files will be moved");
  expect(await page.getByText("Couldn't design a structure").count()).toBe(0);
});

test("the page says in its own language why files go where they go, whatever that of the folders", async () => {
  const home = makeHome();
  const folder = `${home}/Downloads`;
  write(folder, { "Rechnung.pdf": "1", "Film.mkv": "2", "Film.srt": "3" });
  const quorva = await startSignedIn(home);
  await quorva.call("save_setting", { key: "ui_locale", value: "de" });
  await quorva.call("save_setting", { key: "content_language", value: "en" });
  const page = await open(quorva.url, "/sort");
  quorva.chooseFolder(folder);
  await page.getByText(german["sort.dropZone.title"]!).click();
  await press(page, german["uiux.sort.previewAction"]!);
  await page.getByText("Documents").first().waitFor();
  for (const reason of ["PDF-Datei", "MKV-Datei", "Gehört zu Film.mkv"])
    await page.getByText(reason).waitFor();
});

test("with a model server running, nothing is missed", async () => {
  const { endpoints } = await startModelServer();
  const page = await open((await startSignedIn(makeHome(), { endpoints })).url, "/settings");
  await page.getByText("AI processing").first().click();
  await page.getByText("Server reachable").waitFor();
  expect(await page.getByText("no model").count()).toBe(0);
});

test("the title bar tells of a provider that is down", async () => {
  const quorva = await startSignedIn(makeHome());
  await quorva.call("save_llm_settings", { request: { strategy: "ollama" } });
  await (await open(quorva.url, "/sort")).getByRole("button", { name: "unavailable" }).waitFor();
});

test("the wall says where the account stays, and offers none from elsewhere", async () => {
  const page = await open((await startQuorva(makeHome())).url, "/");
  await page.getByText("Your account is stored only on this computer.").waitFor();
  expect(await page.getByText("Google").count()).toBe(0);
});
