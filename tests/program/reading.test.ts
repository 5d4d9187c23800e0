// Files are read into the index by the real program. Only the language model is a stand-in.
import { execFileSync } from "node:child_process";
import { rmSync, symlinkSync, writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { write } from "./folder";
import { startModelServer } from "./modelServer";
import { makeHome, startQuorva, startSignedIn, type Quorva } from "./quorva";

const kNoModel = "No language model answers on this computer. Choose a provider in Settings.";
const kLong = { timeout: 60_000 };

const letters = (count: number) =>
  Object.fromEntries(
    Array.from({ length: count }, (_, n) => [
      `letter ${n}.txt`,
      `letter number${n} from Ann Lee of Kestrel Mining Ltd`,
    ]),
  );

const useModel = (quorva: Quorva) =>
  quorva.call("save_llm_settings", { request: { strategy: "byok", openaiApiKey: "sk-1" } });

async function start(files: Record<string, string>, { hasModel = true } = {}) {
  const home = makeHome();
  const folder = `${home}/Papers`;
  write(folder, files);
  const models = await startModelServer();
  const options = { endpoints: hasModel ? models.endpoints : `openai=${models.url("openai")}` };
  const quorva = await startSignedIn(home, options);
  for (const key of ["tos_accepted", "content_analysis_enabled"])
    await quorva.call("save_setting", { key, value: "true" });
  if (hasModel) await useModel(quorva);
  const read = (by = quorva) => by.call("ingest_directory", { directory: folder, deviceId: "d" });
  const asked = () => models.requests().flatMap(({ body }) => body.match(/(?<=\\nFile: ).*?(?=\\n)/g) ?? []);
  return { home, folder, models, quorva, read, asked, restart: () => startQuorva(home, options) };
}

const found = async (quorva: Quorva, query: string) =>
  JSON.stringify(await quorva.call("typeahead_search", { query }));

test("without a model the words are kept, passes come to an end, and the cards follow later", async () => {
  const { quorva, read, asked, folder } = await start(letters(520), { hasModel: false });
  expect(await read()).toMatchObject({
    totalFiles: 500,
    entitiesFound: 0,
    errors: [kNoModel],
    remaining: 20,
  });
  expect(await read()).toMatchObject({ errors: [kNoModel], remaining: 0 });
  expect(await found(quorva, "number99")).toContain("letter 99.txt"); // The last of the walk.
  const single = quorva.call("ingest_single_file", { filePath: `${folder}/letter 1.txt`, deviceId: "d" });
  await expect(single).rejects.toContain(kNoModel);

  await useModel(quorva);
  expect(await read()).toMatchObject({ totalFiles: 500, entitiesFound: 1500, errors: [], remaining: 20 });
  expect(await read()).toMatchObject({ totalFiles: 20, remaining: 0 });
  expect(await read()).toMatchObject({ totalFiles: 0 });
  expect(asked()).toHaveLength(520);
});

test("only documents are read, scrubbed, and none gets the card of another", async () => {
  const { quorva, read, models, folder, asked } = await start({
    "a/Report.txt": "report on Ann Lee, whose number is 123-45-6789",
    "b/report.txt ": "no document by its ending, though long enough",
    "b/report.txt": "report on Bob Ray and nobody else",
    "two\nlines.txt": "report on Cid Fox and nobody else",
    "short.txt": "Dee Poe",
    "broken.docx": "this is no archive, whatever its name says",
    ".config/secret.txt": "hidden from every model, for ever",
    "_duplicates/copy.txt": "a copy that was set aside earlier",
  });
  execFileSync("mkfifo", [`${folder}/pipe.txt`]);
  symlinkSync(`${folder}/a/Report.txt`, `${folder}/link.txt`);
  writeFileSync(Buffer.from(`${folder}/caf\xe9.txt`, "latin1"), "its name is no text, though this is");

  const { errors, errorPhrases } = await read();
  expect(errors).toEqual([expect.stringContaining(`${folder}/broken.docx: `)]);
  const cause = { code: "documents.damaged", facts: {} };
  expect(errorPhrases).toEqual([{ code: "reading.failed", facts: { file: "broken.docx", cause } }]);
  expect(asked().sort()).toEqual(["Report.txt", "report.txt", "two lines.txt"]);
  expect(JSON.stringify(models.requests())).not.toContain("123-45-6789");
  const paths = ["a/Report.txt", "b/report.txt", "two\nlines.txt"].map((name) => `${folder}/${name}`);
  const signals = await quorva.call("get_file_content_signals", { paths });
  expect(signals.map(({ summary }) => summary)).toEqual([
    "Ann Lee, Report",
    "Bob Ray, Report",
    "Cid Fox, Report",
  ]);
  const pipe = await quorva.call("ingest_single_file", { filePath: `${folder}/pipe.txt`, deviceId: "d" });
  expect(pipe.entities).toEqual([]);

  expect(await read()).toMatchObject({ totalFiles: 1 }); // The broken one's second strike.
  expect(await read()).toMatchObject({ totalFiles: 0, errors: [] });
});

test("a file that is edited or removed while the model thinks does not count as read", async () => {
  const { read, models, folder, asked, quorva } = await start(letters(2));
  await models.play([{ wait: "for the next script" }]);
  const running = read();
  await vi.waitUntil(() => asked().length === 2, kLong);
  writeFileSync(`${folder}/letter 0.txt`, "letter number0 from Bob Ray of Kestrel Mining Ltd"); // Of the same size.
  rmSync(`${folder}/letter 1.txt`);
  await models.play([]);
  expect(await running).toMatchObject({ errors: [], entitiesFound: 3 });
  expect(await found(quorva, "number1")).not.toContain("letter 1.txt");

  expect(await read()).toMatchObject({ totalFiles: 1 });
  const [signal] = await quorva.call("get_file_content_signals", { paths: [`${folder}/letter 0.txt`] });
  expect(signal!.summary).toBe("Bob Ray, Kestrel Mining Ltd, Letter");
});

test("after a kill only the rest is read; a sort and its undo need no new reading", async () => {
  const { read, models, quorva, restart, asked, folder } = await start(letters(40));
  await models.play([{ path: "/v1/chat/completions", call: 4, wait: "for ever" }]);
  void read();
  await vi.waitUntil(() => asked().length >= 16, kLong);
  await quorva.kill();

  const again = await restart();
  const { totalFiles, errors } = await read(again);
  expect([totalFiles <= 28, totalFiles > 0, errors]).toEqual([true, true, []]);
  const calls = models.requests().length;
  const plan = [{ file: "letter 7.txt", targetFolder: "Sorted" }];
  const { sessionId } = await again.call("apply_sort", { plan, basePath: folder, backupMode: "skip" });
  expect(await found(again, "number7")).toContain(`${folder}/Sorted/letter 7.txt`);
  expect(await read(again)).toMatchObject({ totalFiles: 0 });
  await again.call("execute_undo", { sessionId: sessionId! });
  expect(await found(again, "number7")).toContain(`${folder}/letter 7.txt`);
  expect(await read(again)).toMatchObject({ totalFiles: 0 });
  expect(models.requests()).toHaveLength(calls);
});

test("nonsense is asked for once more and then told, and the words are found all the same", async () => {
  const { read, models, quorva, asked } = await start(letters(1));
  await models.play([{ text: "Sure! Here you go.", always: true }]);
  expect((await read()).errors).toEqual([expect.stringContaining("letter 0.txt: card response is not JSON")]);
  expect(asked()).toHaveLength(2);
  expect(await found(quorva, "number0")).toContain("letter 0.txt");
  expect(await read()).toMatchObject({ totalFiles: 0 });
});

test("the reading before a sort ends at three failed calls, or when it is stopped", async () => {
  const { quorva, models, folder, asked } = await start(letters(40));
  const paths = Object.keys(letters(40)).map((name) => `${folder}/${name}`);
  const prepare = (taskId: string) => quorva.call("prepare_files_for_sort", { paths, deviceId: "d", taskId });
  await models.play([{ status: 401, always: true }]);
  expect(await prepare("failing")).toMatchObject({
    readOk: 0,
    abortedReason: "errors",
    lastErrorClass: "auth",
  });
  expect(quorva.events.filter(({ event }) => event === "sort-prep-progress")).toHaveLength(41);

  const before = asked().length;
  await models.play([{ wait: "for the next script", always: true }]);
  const running = prepare("stopped");
  await vi.waitUntil(() => asked().length > before, kLong);
  await quorva.call("cancel_sort_task", { taskId: "stopped" });
  await models.play([]);
  const { abortedReason, readOk } = await running;
  expect([abortedReason, readOk]).toEqual(["cancelled", asked().length - before]); // Those begun are finished.

  expect(await prepare("rest")).toMatchObject({ requested: 40 - readOk, readOk: 40 - readOk });
});

test("a flood of single files is read a handful at a time, and holds up nothing else", async () => {
  const { quorva, models, folder, asked } = await start(letters(200));
  await models.play([{ wait: "for the next script", always: true }]);
  const all = Object.keys(letters(200)).map((name) =>
    quorva.call("ingest_single_file", { filePath: `${folder}/${name}`, deviceId: "d" }),
  );
  await vi.waitUntil(() => asked().length > 0, kLong);
  await quorva.call("scan_directory_fast", { path: folder });
  expect(asked().length).toBeLessThan(200);
  await models.play([]);
  expect((await Promise.all(all)).every(({ entities }) => entities.length === 3)).toBe(true);
});

test("tags are learnt from one folder, and added to those that the files of another have", async () => {
  const { quorva, models, folder } = await start({
    "old/Invoice May.pdf": "x",
    "old/Invoice June.pdf": "x",
    "new/Invoice July.pdf": "x",
    "new/Invoice tagged.pdf": "x",
    "new/shopping.pdf": "x", // Of the same type and size, and nothing more.
  });
  const tag = (file: string, tags: string) =>
    execFileSync("setfattr", ["-n", "user.xdg.tags", "-v", tags, `${folder}/${file}`]);
  for (const file of ["old/Invoice May.pdf", "old/Invoice June.pdf"]) tag(file, "Bills,Paid");
  tag("new/Invoice tagged.pdf", "Mine,Paid");
  const [sourceFolder, targetFolder] = [`${folder}/old`, `${folder}/new`];
  expect(await quorva.call("get_tag_corpus", { sourceFolder })).toBeNull();
  expect(await quorva.call("build_tag_corpus", { sourceFolder })).toMatchObject({ totalTaggedFiles: 2 });

  const refusal = { file_name: "Invoice July.pdf", chosen_tags: [], reason: "It is a song." };
  await models.play([{ text: JSON.stringify({ files: [refusal] }) }]);
  const question = { sourceFolder, targetFolder, useLlm: true };
  expect(await quorva.call("suggest_tags_for_folder", question)).toMatchObject([
    { fileName: "Invoice tagged.pdf", suggestions: [{ name: "Bills", source: "heuristic" }] },
  ]);

  const decision = { file_name: "Invoice July.pdf", chosen_tags: ["bills", "Invented"], reason: "A bill." };
  await models.play([{ text: JSON.stringify({ files: [decision] }) }]);
  const suggestions = await quorva.call("suggest_tags_for_folder", question);
  expect(suggestions).toMatchObject([
    { fileName: "Invoice July.pdf", reason: "A bill.", suggestions: [{ name: "Bills", source: "llm" }] },
    { currentTags: ["Mine", "Paid"], suggestions: [{ name: "Bills", source: "heuristic" }] },
  ]);
  const untagged = await quorva.call("suggest_tags_for_folder", {
    sourceFolder,
    targetFolder,
    onlyUntagged: true,
  });
  expect(untagged).toHaveLength(1);

  rmSync(`${folder}/new/Invoice July.pdf`);
  expect(await quorva.call("apply_tag_suggestions", { suggestions })).toMatchObject({
    filesTagged: 1,
    filesFailed: 1,
    errors: [`File no longer exists: ${folder}/new/Invoice July.pdf`],
  });
  const words = [
    "--only-values",
    "--absolute-names",
    "-n",
    "user.xdg.tags",
    `${folder}/new/Invoice tagged.pdf`,
  ];
  expect(execFileSync("getfattr", words, { encoding: "utf8" })).toBe("Mine,Paid,Bills");
});

test.each([{ hasModel: true }, { hasModel: false }])(
  "a scan is recognised anew when another language is chosen: %o",
  async (options) => {
    const { quorva, read, folder } = await start(letters(1), options);
    const words = "label:Schöne Grüße aus der Goethestraße in Köln";
    execFileSync("convert", ["-font", "DejaVu-Serif", "-pointsize", "48", words, `${folder}/scan.png`]);
    await quorva.call("save_setting", { key: "ocr_languages", value: "en-US" });
    await read();
    if (options.hasModel) expect(await read()).toMatchObject({ totalFiles: 0 });

    await quorva.call("save_setting", { key: "ocr_languages", value: "de-DE" });
    expect(await read()).toMatchObject({ totalFiles: options.hasModel ? 1 : 2 });
    expect(await found(quorva, "Goethestraße")).toContain("scan.png");
    if (options.hasModel) expect(await read()).toMatchObject({ totalFiles: 0 });
  },
);

test("a stopped pass begins no more files, and the next one reads the rest", async () => {
  const { quorva, folder, read } = await start(letters(300), { hasModel: false });
  const taskId = "reading";
  await quorva.call("cancel_sort_task", { taskId }); // A stop that comes before the start counts.
  const stopped = await quorva.call("ingest_directory", { directory: folder, deviceId: "d", taskId });
  expect(stopped).toMatchObject({ processed: 0, stoppedEarly: true });
  expect(await read()).toMatchObject({ processed: 300, remaining: 0, stoppedEarly: false });
});

test("a stop does not wait for the model, and the next pass asks it anew", async () => {
  const { quorva, folder, read, models, asked } = await start(letters(3));
  await models.play([{ wait: "for the next script", always: true }]);
  const taskId = "reading";
  const stopped = quorva.call("ingest_directory", { directory: folder, deviceId: "d", taskId });
  await vi.waitUntil(() => asked().length === 3, kLong);
  await quorva.call("cancel_sort_task", { taskId });
  expect(await stopped).toMatchObject({ processed: 0, remaining: 3, stoppedEarly: true, errors: [] });
  await models.play([]);
  expect(await read()).toMatchObject({ totalFiles: 3, remaining: 0, errors: [] });
});
