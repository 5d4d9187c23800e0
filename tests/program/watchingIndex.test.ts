// The index follows a watched folder in the real program. Only the language model is a stand-in.
import { mkdirSync, readFileSync, renameSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { write } from "./folder";
import { startModelServer, type ModelReply } from "./modelServer";
import { signUp, startQuorva, type Quorva } from "./quorva";
import { addSpace, heard, moveTo, saveRule, startWatching } from "./watchedFolder";

const letter = (word: string) => `a letter about ${word} from Ann Lee of Kestrel Mining Ltd`;

async function startIndexing({ hasModel }: { hasModel: boolean }) {
  const models = await startModelServer();
  const watching = await startWatching({ endpoints: `openai=${models.url("openai")}` });
  const { quorva, space, folder } = watching;
  await signUp(quorva);
  for (const key of ["tos_accepted", "content_analysis_enabled"])
    await quorva.call("save_setting", { key, value: "true" });
  const useModel = () =>
    quorva.call("save_llm_settings", { request: { strategy: "byok", openaiApiKey: "sk-1" } });
  if (hasModel) await useModel();
  await quorva.call("update_space", { space: { ...space, kgIngest: true } });
  // The files in which the search finds this word.
  const found = async (query: string) => {
    const answer = JSON.stringify(await quorva.call("typeahead_search", { query }));
    return [...new Set(answer.match(new RegExp(`(?<=${folder}/)[^"]+`, "g")))];
  };
  return { ...watching, models, useModel, found };
}

test("without a model a file's words are indexed, it is filed, and its card follows later", async () => {
  const { folder, quorva, space, settled, status, found, useModel } = await startIndexing({
    hasModel: false,
  });
  write(folder, { "a.txt": letter("walruses") });
  await settled();
  expect(await settled()).toEqual(["Filed/a.txt"]);
  await expect
    .poll(() => heard(quorva, "watcher-file-indexed"))
    .toEqual([{ path: `${folder}/Filed/a.txt`, space_id: space.id }]);
  expect((await status()).files_indexed_since_launch).toBe(1);
  expect(await found("walruses")).toEqual(["Filed/a.txt"]);

  await useModel();
  const pass = await quorva.call("ingest_directory", { directory: folder, deviceId: "d" });
  expect(pass).toMatchObject({ totalFiles: 1, errors: [] });
  await quorva.call("delete_space", { spaceId: space.id });
  expect(await found("walruses")).toEqual([]);
});

test.for(["kill", "quit"] as const)(
  "only files whose rules work with what a model finds wait for it, also after a %s",
  async (end) => {
    const { home, folder, quorva, space, models, found, files } = await startIndexing({ hasModel: true });
    const byFirm = await saveRule(quorva, ["md"], { actions: [moveTo("{entity.organization}")] });
    const byYear = await saveRule(quorva, ["csv"], { actions: [moveTo("{entity.date.year}")] });
    await quorva.call("update_space", {
      space: { ...space, kgIngest: true, ruleIds: [...space.ruleIds, byFirm, byYear] },
    });
    await models.play([{ always: true, wait: "for ever" }]);
    write(folder, { "otter.txt": letter("a"), "otter cub.txt": letter("b"), "otter den.md": letter("c") });
    write(folder, { "otter food.csv": "Order date: 28 December 2019\nInvoice date: 4 January 2020" });
    await expect.poll(() => found("otter")).toHaveLength(4);
    await expect.poll(() => models.requests()).not.toEqual([]);
    write(folder, { "late.txt": letter("d") });
    const filed = ["Filed/late.txt", "Filed/otter cub.txt", "Filed/otter.txt"];
    await expect.poll(files).toEqual([...filed, "otter den.md", "otter food.csv"]);
    await quorva[end]();

    const firm = { name: "Kestrel Mining Ltd", kind: "organization", confidence: "high" };
    const day = { name: "4 January 2020", kind: "date", confidence: "high" };
    const card: ModelReply = {
      always: true,
      text: JSON.stringify({
        files: [
          { file: "otter den.md", entities: [firm] },
          { file: "otter food.csv", entities: [day] },
        ],
      }),
    };
    await models.play([card]);
    await startQuorva(home, { endpoints: `openai=${models.url("openai")}` });
    await expect.poll(files).toEqual(["2020/otter food.csv", ...filed, "Kestrel Mining Ltd/otter den.md"]);
  },
);

test("rows follow renames, folders, deletions and the program's own moves, and nothing is read twice", async () => {
  const { folder, quorva, models, settled, found } = await startIndexing({ hasModel: true });
  const words = ["otters", "badgers", "herons", "lizards", "marmots", "ferrets", "geckos", "newts"];
  write(folder, Object.fromEntries(words.map((word) => [`Notes/${word}.md`, letter(word)])));
  write(folder, { "plain.bin": "is never indexed", "bill.txt": letter("walruses") });
  await expect.poll(() => heard(quorva, "watcher-file-indexed")).toHaveLength(9);
  await settled();
  const asked = models.requests().length;

  renameSync(`${folder}/Notes`, `${folder}/Zoo`);
  const zoo = (name: string) => `${folder}/Zoo/${name}.md`;
  renameSync(zoo("otters"), zoo("badgers"));
  renameSync(`${folder}/plain.bin`, zoo("herons"));
  renameSync(zoo("geckos"), `${folder}/aside`);
  renameSync(zoo("newts"), zoo("geckos"));
  renameSync(`${folder}/aside`, zoo("newts"));
  rmSync(zoo("lizards"));
  writeFileSync(zoo("marmots"), letter("marmots")); // Saved again as it was.
  utimesSync(zoo("marmots"), Date.now() / 1000 + 5, Date.now() / 1000 + 5);
  mkdirSync(`${folder}/Old`);
  await expect.poll(() => found("ferrets")).toEqual(["Zoo/ferrets.md"]); // Its watcher may lag behind the renames.
  await quorva.call("apply_moves", {
    basePath: folder,
    moves: [{ sourcePath: zoo("ferrets"), targetFolder: "Old/Pets" }],
  });
  await quorva.call("execute_undo", { sessionId: heard(quorva, "watcher-automation-ran")[0]!.sessionId });
  await settled();

  const places = await Promise.all([...words, "walruses"].map(async (word) => [word, await found(word)]));
  expect(Object.fromEntries(places)).toEqual({
    otters: ["Zoo/badgers.md"],
    badgers: ["Zoo/badgers.md"], // By its name.
    herons: ["Zoo/herons.md"], // So is this one.
    lizards: [],
    marmots: ["Zoo/marmots.md"],
    ferrets: ["Old/Pets/ferrets.md"],
    geckos: ["Zoo/geckos.md", "Zoo/newts.md"], // By its name, and by its text.
    newts: ["Zoo/newts.md", "Zoo/geckos.md"],
    walruses: ["bill.txt"],
  });
  expect(models.requests()).toHaveLength(asked);
  await expect
    .poll(() => heard(quorva, "watcher-file-removed").map(({ path }) => path))
    .toContain(zoo("lizards"));
});

test("what is moved between folders, or while Quorva is closed, is found again and asks no model", async () => {
  const { home, folder, quorva, models, settled, found } = await startIndexing({ hasModel: true });
  const other = `${home}/Other`;
  mkdirSync(other);
  const anywhere = async (at: Quorva, query: string) =>
    [...JSON.stringify(await at.call("typeahead_search", { query })).matchAll(/"filePath":"([^"]+)"/g)]
      .map(([, path]) => path!.slice(home.length + 1))
      .sort();
  await addSpace(quorva, other, { kgIngest: true, autoRunOnChange: false });
  const words = ["otters", "badgers", "herons", "lizards", "marmots"];
  write(folder, Object.fromEntries(words.map((word) => [`Zoo/${word}.md`, letter(word)])));
  write(folder, { "Zoo/beach.jpg": "x", "Pond/frogs.md": letter("frogs"), "diary.md": letter("gulls") });
  await expect.poll(() => heard(quorva, "watcher-file-indexed")).toHaveLength(7);
  await settled();
  const asked = models.requests().length;

  renameSync(`${folder}/Zoo/otters.md`, `${other}/swimmers.md`);
  renameSync(`${folder}/Zoo/beach.jpg`, `${folder}/Zoo/sunset.jpg`);
  renameSync(`${folder}/Pond`, `${other}/Pond`);
  await expect.poll(() => anywhere(quorva, "otters")).toEqual(["Other/swimmers.md"]);
  await expect.poll(() => anywhere(quorva, "frogs")).toEqual(["Other/Pond/frogs.md"]);
  await expect.poll(() => anywhere(quorva, "sunset")).toEqual(["Inbox/Zoo/sunset.jpg"]);
  await settled();
  renameSync(`${folder}/Zoo`, `${home}/Trash`);
  await expect
    .poll(() => heard(quorva, "watcher-file-removed").map(({ path }) => path))
    .toContain(`${folder}/Zoo/herons.md`);
  renameSync(`${home}/Trash`, `${folder}/Zoo`);
  expect(await found("herons")).toEqual([]);

  await quorva.quit();
  renameSync(`${other}/Pond`, `${other}/Lake`);
  rmSync(`${other}/swimmers.md`);
  writeFileSync(`${folder}/diary.md`, letter("chinchillas"));
  const again = await startQuorva(home, {});
  await expect.poll(() => anywhere(again, "frogs")).toEqual(["Other/Lake/frogs.md"]);
  await expect
    .poll(() => heard(again, "watcher-file-removed").map(({ path }) => path))
    .toEqual([`${other}/swimmers.md`]);
  await expect.poll(() => anywhere(again, "chinchillas")).toEqual(["Inbox/diary.md"]);
  expect(await again.call("search_knowledge_graph", { query: "Ann Lee" })).toHaveLength(2);

  await again.quit();
  renameSync(other, `${home}/Renamed`);
  const last = await startQuorva(home, {});
  const counted = async () =>
    (await last.call("get_kg_source_files_cmd", {}))
      .map(({ path }) => path)
      .filter((path) => /frogs/.test(path));
  expect(await counted()).toEqual([]);
  await addSpace(last, `${home}/Renamed`, { kgIngest: true });
  await expect.poll(() => anywhere(last, "frogs")).toEqual(["Renamed/Lake/frogs.md"]);
  expect(await counted()).toEqual([`${home}/Renamed/Lake/frogs.md`]);
  const before = (await last.call("get_spaces", {})).find(({ folderPath }) => folderPath === other)!;
  await last.call("delete_space", { spaceId: before.id });
  expect(await anywhere(last, "frogs")).toEqual(["Renamed/Lake/frogs.md"]);
  expect(models.requests()).toHaveLength(asked);
});

test("what came in a folder that was moved in, or while Quorva was closed, is found by its words", async () => {
  const { home, folder, quorva, models, files, found } = await startIndexing({ hasModel: true });
  write(home, { "Trip/day.md": letter("wombats"), "Trip/photo.bin": "x" });
  renameSync(`${home}/Trip`, `${folder}/Trip`);
  await expect.poll(() => found("wombats")).toEqual(["Trip/day.md"]);
  expect(await found("photo")).toEqual(["Trip/photo.bin"]);
  // So pages that are open count it.
  await expect
    .poll(() => heard(quorva, "watcher-file-indexed"))
    .toContainEqual(expect.objectContaining({ path: `${folder}/Trip/day.md` }));

  await quorva.quit();
  write(home, { "old.txt": letter("quokkas") });
  utimesSync(`${home}/old.txt`, 1e9, 1e9);
  renameSync(`${home}/old.txt`, `${folder}/old.txt`);
  const again = await startQuorva(home);
  await expect.poll(() => again.call("typeahead_search", { query: "quokkas" })).toHaveLength(1);
  expect(files()).toContain("old.txt"); // No rule runs on it.
  expect(models.requests().filter(({ method }) => method === "POST")).toEqual([]);
});

test("files that the end of Quorva kept from being read are read at the next start", async () => {
  const { home, quorva, models } = await startIndexing({ hasModel: true });
  const names = Array.from({ length: 60 }, (_, number) => `walrus${number}`);
  const files = names.map((name, number) => [`Zoo/${number}.md`, letter(name)]);
  write(home, Object.fromEntries(files));
  await models.play([{}, { always: true, wait: "for ever" }]);
  void quorva.call("ingest_directory", { directory: `${home}/Zoo`, deviceId: "d" }).catch(() => {});
  await expect.poll(() => models.requests()).toHaveLength(2);
  await addSpace(quorva, `${home}/Zoo`, { kgIngest: true });
  process.kill(quorva.pid, "SIGTERM");
  await quorva.ended;

  const again = await startQuorva(home);
  const isFound = async (name: string) => (await again.call("typeahead_search", { query: name })).length > 0;
  await expect.poll(async () => (await Promise.all(names.map(isFound))).every(Boolean)).toBe(true);
});

test("a first reading that is killed before any file was read goes on at the next start", async () => {
  const { home, quorva } = await startIndexing({ hasModel: false });
  const names = Array.from({ length: 8 }, (_, number) => `walrus${number}`);
  const long = "a long text about the sea ".repeat(200_000); // It takes longer than the kill.
  write(home, Object.fromEntries(names.map((name, number) => [`Zoo/${number}.md`, long + name])));
  await addSpace(quorva, `${home}/Zoo`, { kgIngest: true });
  void quorva.call("ingest_directory", { directory: `${home}/Zoo`, deviceId: "d" }).catch(() => {});
  await expect.poll(() => heard(quorva, "ingestion-progress"), { interval: 1 }).not.toEqual([]);
  process.kill(quorva.pid, "SIGKILL");
  await quorva.ended;

  const again = await startQuorva(home);
  const isFound = async (name: string) => (await again.call("typeahead_search", { query: name })).length > 0;
  await expect.poll(async () => (await Promise.all(names.map(isFound))).every(Boolean)).toBe(true);
});

test("cards that a kill has cut off come at the next start whose model answers, and only those", async () => {
  const { home, quorva, models } = await startIndexing({ hasModel: true });
  const options = { endpoints: `openai=${models.url("openai")}` };
  const names = Array.from({ length: 30 }, (_, number) => `${number}.md`);
  write(home, Object.fromEntries(names.map((name) => [`Zoo/${name}`, letter(`animal ${name}`)])));
  await addSpace(quorva, `${home}/Zoo`, { kgIngest: true });
  const filesIn = (text: string) => [...text.matchAll(/FILE \d+ OF \d+: (\S+)/g)].map(([, name]) => name!);
  const asked = () =>
    models
      .requests()
      .filter(({ method }) => method === "POST")
      .map(({ body }) => filesIn(body));
  const card: ModelReply = {
    compute: ({ text }) => {
      const files = [...text.matchAll(/FILE \d+ OF \d+: (\S+)/g)].map(([, file]) => ({ file }));
      return JSON.stringify({ files });
    },
  };
  await models.play([card, card, { always: true, wait: "for ever" }]);
  const order = { directory: `${home}/Zoo`, deviceId: "d", maxConcurrent: 1 }; // Each card is stored before the next.
  void quorva.call("ingest_directory", order).catch(() => {});
  await expect.poll(asked).toHaveLength(3);
  process.kill(quorva.pid, "SIGKILL");
  await quorva.ended;
  const described = asked().slice(0, 2).flat();

  await models.play([{ always: true, status: 400, body: "no" }]);
  const failing = await startQuorva(home, options);
  const ends = (at: Quorva) => heard(at, "ingestion-progress").filter(({ currentFile }) => !currentFile);
  await expect.poll(() => ends(failing)).toHaveLength(1);
  const failed = asked().length;
  expect(failed).toBeLessThan(10); // It soon leaves such a model alone.
  await failing.quit();

  await models.play([{ ...card, always: true }]);
  const again = await startQuorva(home, options);
  await expect.poll(() => ends(again)).toHaveLength(1);
  expect([...described, ...asked().slice(failed).flat()].sort()).toEqual(names.sort());
  const all = asked().length;
  expect((await again.call("ingest_directory", order)).totalFiles).toBe(0);
  expect(asked()).toHaveLength(all);
});

test("a model that never answers holds up neither a pause nor the end", async () => {
  const { folder, quorva, space, models, files, status } = await startIndexing({ hasModel: true });
  await models.play([{ always: true, wait: "for ever" }]);
  write(folder, { "a.txt": letter("walruses") });
  await expect.poll(() => models.requests()).toHaveLength(1);
  expect((await status()).currently_indexing).toBe(`${folder}/Filed/a.txt`);
  await quorva.call("pause_space", { spaceId: space.id });
  await expect.poll(() => models.requests()[0]!.closed).toBeDefined();

  await quorva.call("resume_space", { spaceId: space.id });
  write(folder, { "b.txt": letter("otters") });
  await expect.poll(() => models.requests()).toHaveLength(2);
  expect(await quorva.quit()).toBe(0);
  expect(files()).toEqual(["Filed/a.txt", "Filed/b.txt"]); // Their cards can wait.
});

test("a folder that is deleted is forgotten with all below it, also by who still reads it, and no other is", async () => {
  const { home, quorva, models } = await startIndexing({ hasModel: true });
  const kept = ["Docs/Taxes/c.md", "Docs2/d.md"];
  write(
    home,
    Object.fromEntries(["Docs/a.md", "Docs/Old/b.md", ...kept].map((name) => [name, letter(name)])),
  );
  write(home, { "Docs/walruses.jpg": "x" });
  const read = (directory: string) => quorva.call("ingest_directory", { directory, deviceId: "d" });
  for (const name of ["Docs/Taxes", "Docs2"]) {
    await addSpace(quorva, `${home}/${name}`, { kgIngest: true });
    await read(`${home}/${name}`);
  }
  const docs = await addSpace(quorva, `${home}/Docs`, { kgIngest: true });
  const found = async (at: Quorva) => {
    const queries = ["kestrel", "walruses"].flatMap((query) => [
      at.call("typeahead_search", { query }),
      at.call("search_knowledge_graph", { query }),
    ]);
    const paths = (await Promise.all(queries)).flat().map(({ filePath }) => filePath.slice(home.length + 1));
    return [...new Set(paths)].sort();
  };

  const asked = models.requests().length;
  await models.play([{ always: true, wait: "for the next script" }]);
  const reading = read(`${home}/Docs`);
  await expect.poll(() => models.requests().length).toBeGreaterThan(asked);
  expect(await found(quorva)).toHaveLength(5);
  await quorva.call("delete_space", { spaceId: docs.id });
  expect(await found(quorva)).toEqual(kept);
  await models.play([{ always: true, status: 400, body: "no" }]);
  await reading;
  for (const part of ["quorva.db", "quorva.db-wal"]) {
    const written = readFileSync(`${home}/.local/share/com.quorva.direct/${part}`, "utf8");
    for (const trace of ["walruses", "Docs/Old/b.md"]) expect(written, part).not.toContain(trace);
  }
  await quorva.quit();

  const again = await startQuorva(home);
  expect(await found(again)).toEqual(kept);
  expect(readFileSync(`${home}/Docs/Old/b.md`, "utf8")).toBe(letter("Docs/Old/b.md"));
});

test("files that go into a new folder in one go are not read again", async () => {
  const { folder, quorva, models, settled } = await startIndexing({ hasModel: true });
  const names = Array.from({ length: 90 }, (_, number) => `walrus ${number}.md`);
  write(folder, Object.fromEntries(names.map((name) => [`Zoo/${name}`, letter(name)])));
  await expect.poll(() => heard(quorva, "watcher-file-indexed")).toHaveLength(names.length);
  const asked = models.requests().length;
  mkdirSync(`${folder}/Pond`);
  for (const name of names) renameSync(`${folder}/Zoo/${name}`, `${folder}/Pond/${name}`);
  const known = async () =>
    (await quorva.call("get_kg_source_files_cmd", {})).filter(({ path }) =>
      path.startsWith(`${folder}/Pond/`),
    );
  await expect.poll(known).toHaveLength(names.length);
  await settled();
  expect(models.requests()).toHaveLength(asked);
});
