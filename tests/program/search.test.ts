// Search and People & topics in the browser, on files that the core has really read.
import { execFileSync } from "node:child_process";
import { appendFileSync, closeSync, mkdirSync, openSync, writeFileSync, writeSync } from "node:fs";
import { expect, test } from "vitest";
import { useBrowser } from "./browser";
import { startModelServer } from "./modelServer";
import { catchAddresses, makeHome, startSignedIn } from "./quorva";

const newProfile = useBrowser();

const kTexts = {
  "Lease.txt": "The lease between Ann Lee and Corvane Homes Ltd, with a deposit for the flat.",
  "Letter.md": "Ann Lee writes to Bob Stone about the lease with Corvane Homes Ltd.",
  "<img src=x> notes.txt": "Bob Stone lists the furniture that stays in the flat.",
};

async function readFolder({ withModel }: { withModel: boolean }) {
  const home = makeHome();
  const opened = catchAddresses(home);
  const models = await startModelServer();
  const quorva = await startSignedIn(home, { endpoints: withModel ? models.endpoints : "" });
  if (withModel) await quorva.call("save_llm_settings", { request: { strategy: "ollama" } });
  const folder = `${home}/Flat`;
  mkdirSync(folder);
  for (const [name, text] of Object.entries(kTexts)) writeFileSync(`${folder}/${name}`, text);
  for (const key of ["tos_accepted", "content_analysis_enabled"])
    await quorva.call("save_setting", { key, value: "true" });
  const read = () => quorva.call("ingest_directory", { directory: folder, deviceId: "d" });
  await read();
  const page = await (await newProfile()).newPage();
  const go = (path: string) => page.goto(quorva.url.replace("/?", `${path}?`));
  return { home, quorva, models, folder, read, opened, page, go };
}

test("without a model, files are found by name and by words, and opened by keyboard", async () => {
  const { folder, opened, page, go } = await readFolder({ withModel: false });
  await go("/entities");
  await page.getByText("takes content analysis and a language model").waitFor();
  await page.keyboard.press("/");
  await page.locator("#search-query:focus").waitFor();
  await page.keyboard.type("furni");
  await page.getByText("<img src=x> notes.txt", { exact: true }).waitFor();
  await page.keyboard.press("Escape");
  await page.keyboard.type("lease");
  await page.getByText("Still looking?").waitFor();
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  expect(await opened()).toBe(`${folder}/Letter.md`);
  await page.getByText("Lease.txt", { exact: true }).dblclick();
  expect(await opened()).toBe(`${folder}/Lease.txt`);
  await page.locator("#search-query").focus();
  await page.keyboard.type("d unicorn"); // Some of the words are better than nothing.
  await page.getByText("Lease.txt", { exact: true }).waitFor();
  await page.getByPlaceholder("Find anything...").fill("unicorn");
  await page.getByText('No results for "unicorn"').waitFor();
});

test("where content analysis is off, the page turns it on and reads the folders", async () => {
  const { quorva, page, go } = await readFolder({ withModel: false });
  await quorva.call("save_setting", { key: "content_analysis_enabled", value: "false" });
  const unread = makeHome();
  writeFileSync(`${unread}/heron.txt`, "wades");
  await quorva.call("create_space", { name: "Birds", folderPath: unread, prompt: "", kgIngest: true });
  await go("/search");
  await page.getByRole("button", { name: "Turn it on and read my folders" }).click();
  await expect
    .poll(() => quorva.call("typeahead_search", { query: "wades" }))
    .toMatchObject([{ fileName: "heron.txt" }]);
  await expect.poll(() => page.getByText("Content analysis is off").count()).toBe(0);
});

test("a described file is found with reasons; a silent model is hung up on, and the words answer", async () => {
  const { models, page, go } = await readFolder({ withModel: true });
  await models.play([
    { contains: "markdown about ann", text: '{"ext":["md"],"entities":["Ann Lee"]}' },
    { contains: "deposit", wait: "for ever", always: true },
  ]);
  await go("/search");
  await page.getByPlaceholder("Find anything...").fill("markdown about ann");
  await page.getByText("md file · Mentions Ann Lee").waitFor();
  await page.getByPlaceholder("Find anything...").fill("my deposit");
  await page.getByText("Lease.txt", { exact: true }).waitFor();
  await expect.poll(() => models.requests().filter(({ closed }) => closed).length).toBe(1);
});

test("people and topics appear while files are still being read", async () => {
  const { folder, models, read, page, go } = await readFolder({ withModel: true });
  await go("/entities");
  await page.getByText("Ann Lee").first().waitFor();
  await models.play([{ contains: "endless", wait: "for ever", always: true }]);
  for (let n = 0; n < 40; ++n)
    writeFileSync(`${folder}/${n}.txt`, n ? "Carl Gray writes a letter." : "An endless letter.");
  void read().catch(() => {});
  await page.getByText("Carl Gray").waitFor();
});

test("a damaged index is mended without being asked, and reads lost words again", async () => {
  const { home, quorva, folder, read, page, go } = await readFolder({ withModel: false });
  const pages = "The parties agree. ".repeat(300);
  writeFileSync(`${folder}/Contract.txt`, `${pages}Marlowe waters the ferns. ${pages}`);
  await read();
  const database = `${home}/.local/share/com.quorva.direct/quorva.db`;
  execFileSync("sqlite3", [database, ".timeout 60000", "DROP TABLE file_names_fts_data"]);
  await go("/search");
  await page.getByPlaceholder("Find anything...").fill("deposit");
  await page.getByText("Lease.txt", { exact: true }).waitFor();
  await expect
    .poll(() => quorva.call("typeahead_search", { query: "ferns" }))
    .toMatchObject([{ fileName: "Contract.txt" }]);
  expect(await page.getByRole("alert").count()).toBe(0);
});

test("what stood on a damaged page comes back while the program runs", async () => {
  const { home, quorva, folder, read } = await readFolder({ withModel: true });
  await quorva.call("create_space", { name: "Flat", folderPath: folder, prompt: "", kgIngest: true });
  const people = async () =>
    (await quorva.call("get_all_entities_cmd", {}))
      .map(({ name }) => name)
      .filter((name) => name === "Ann Lee");
  await expect.poll(people).toEqual(["Ann Lee"]);
  const database = `${home}/.local/share/com.quorva.direct/quorva.db`;
  const ask = (sql: string) =>
    execFileSync("sqlite3", [database, ".timeout 60000", sql], { encoding: "utf8" });
  const damage = async (table: string) => {
    const page = Number(ask(`SELECT rootpage FROM sqlite_schema WHERE name = '${table}'`));
    ask("PRAGMA wal_checkpoint (TRUNCATE)");
    const file = openSync(database, "r+");
    writeSync(file, "x".repeat(4096), (page - 1) * 4096);
    closeSync(file);
    expect(await quorva.call("repair_search_index", {})).toMatchObject({ status: "repaired" });
  };
  await damage("entities");
  expect(await people()).toEqual([]);
  await expect.poll(people, { timeout: 30_000 }).toEqual(["Ann Lee"]);

  writeFileSync(`${folder}/Harbour.txt`, "Herons wade where the old boats lie.");
  await read();
  await damage("file_index");
  const isRead = () =>
    ask("SELECT content_hash IS NOT NULL FROM file_index WHERE file_path LIKE '%Harbour%'");
  await expect.poll(isRead, { timeout: 30_000 }).toBe("1\n");
});

test("a person renames, deletes and walks the graph, and the next reading keeps their corrections", async () => {
  const { quorva, folder, read, page, go } = await readFolder({ withModel: true });
  const button = (name: string | RegExp) => page.getByRole("button", { name }).first();
  await go("/entities");
  await button(/Ann Lee/).dblclick({ position: { x: 20, y: 20 } });
  await page.getByLabel("Name").fill("bob stone");
  await page.keyboard.press("Enter");
  await page.getByText("An entity with that name already exists.").waitFor();
  await page.getByLabel("Name").fill("Anne Leigh");
  await page.getByRole("combobox").selectOption("Organization");
  await button("Save").click();

  await button(/Anne Leigh/).press("Enter");
  await page
    .getByRole("dialog")
    .getByRole("button", { name: /Corvane Homes Ltd/ })
    .click();
  await page.locator("[role=dialog] input:focus").waitFor();
  await button("View in graph").click();
  await page.getByText("Connections of Corvane Homes Ltd").waitFor();
  await button("Corvane Homes Ltd, ORG").press("Enter");
  await button("Delete").click();
  await page.getByText("Delete this entity?").waitFor();
  await button("Delete").click();
  await button("Bob Stone, PERSON").waitFor(); // The whole graph again.
  await button("Merge duplicates").click();
  await page.getByText("No duplicates found").waitFor();

  for (const name of Object.keys(kTexts)) appendFileSync(`${folder}/${name}`, " More.");
  expect(await read()).toMatchObject({ processed: 3, errors: [] });
  const left = await quorva.call("get_all_entities_cmd", {});
  const named = left.filter(({ kind }) => kind !== "document");
  expect(named.map(({ name, kind }) => `${name}, ${kind}`)).toEqual([
    "Anne Leigh, organization",
    "Bob Stone, person",
  ]);
});

test("a file that is gone opens its folder; what is no absolute path opens nothing", async () => {
  const { quorva, folder, opened } = await readFolder({ withModel: false });
  for (const path of ["--help", "https://example.org", "package.json", `${folder}/gone/too.txt`]) {
    await expect(quorva.call("open_file", { path })).rejects.toBe(`File not found: ${path}`);
  }
  await quorva.call("open_file", { path: `${folder}/gone.txt` });
  expect(await opened()).toBe(folder);
});
