// How often search puts the right file first, when somebody half remembers it: by a part of its name, another form of a
// word, a word out of its middle. Beside recollq on the same folder. The files and questions lie in bench/remembered/;
// who wrote them had not seen how Quorva searches.
import { spawnSync } from "node:child_process";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { startCore } from "./core.mjs";

const kLeast = 0.95;
const kNotes = 40; // In each language.

const scratch = mkdtempSync("/tmp/quorva-remembered-");
const folder = `${scratch}/papers`;
const linesOf = (name) =>
  readFileSync(new URL(`remembered/${name}.txt`, import.meta.url), "utf8")
    .split("\n")
    .filter((line) => line && !line.startsWith("#"));

function write(path, text) {
  mkdirSync(dirname(`${folder}/${path}`), { recursive: true });
  writeFileSync(`${folder}/${path}`, text);
}

function makeFolder() {
  for (const file of linesOf("files").join("\n").split(/^= /m).slice(1)) {
    const end = file.indexOf("\n");
    write(file.slice(0, end), file.slice(end + 1));
  }
  let seed = 1;
  const pick = (list) => list[(seed = (seed * 48_271) % 2_147_483_647) % list.length];
  for (const line of linesOf("notes")) {
    const [language, ...sentences] = line.split("|");
    for (let note = 1; note <= kNotes; ++note)
      write(`${language}/notes/${note}.txt`, Array.from({ length: 6 }, () => pick(sentences)).join("\n"));
  }
}

async function startQuorva() {
  const quorva = await startCore(mkdtempSync(`${scratch}/home-`));
  for (const key of ["tos_accepted", "content_analysis_enabled"])
    await quorva.call("save_setting", { key, value: "true" });
  while ((await quorva.call("ingest_directory", { directory: folder, deviceId: "bench" })).remaining);
  return quorva;
}

function startRecoll() {
  const settings = mkdtempSync(`${scratch}/recoll-`);
  const stems = "indexstemminglanguages = english french german spanish";
  writeFileSync(`${settings}/recoll.conf`, `topdirs = ${folder}\nskippedPaths =\nloglevel = 0\n${stems}\n`);
  if (spawnSync("recollindex", ["-c", settings]).status !== 0) throw new Error("recollindex has failed");
  return (query) => {
    const { stdout } = spawnSync("recollq", ["-c", settings, "-a", "-b", "-n", "1", query], {
      encoding: "utf8",
    });
    const line = stdout.split("\n").find((text) => text.startsWith("file://"));
    return line && decodeURIComponent(line.slice("file://".length).replace(/%(?![0-9A-F]{2})/gi, "%25"));
  };
}

try {
  makeFolder();
  const quorva = await startQuorva();
  const recoll = startRecoll();
  const first = async (command, query) => {
    const answer = await quorva.call(command, { query, limit: 20 });
    return (answer.results ?? answer)[0]?.filePath;
  };
  const kinds = new Map();
  const missed = [];
  for (const line of linesOf("queries")) {
    const [kind, query, path] = line.split(" | ");
    const wanted = `${folder}/${path}`;
    const found = [
      (await first("typeahead_search", query)) === wanted,
      (await first("smart_search_explained", query)) === wanted,
      recoll(query) === wanted,
    ];
    const counts = kinds.get(kind) ?? [0, 0, 0, 0];
    kinds.set(
      kind,
      counts.map((count, place) => count + (found[place] ?? 1)),
    );
    if (!found[0] || !found[1]) missed.push(`${query} (${path})`);
  }
  await quorva.quit();

  const total = [0, 0, 0, 0].map((_, place) =>
    [...kinds.values()].reduce((sum, counts) => sum + counts[place], 0),
  );
  for (const [kind, counts] of [...kinds, ["all", total]]) {
    const [lookup, search, rival] = counts.map((count) => `${Math.round((100 * count) / counts[3])} %`);
    console.log(
      `${kind}: first while typing ${lookup}, afterwards ${search}; recollq ${rival} (of ${counts[3]})`,
    );
  }
  if (missed.length) console.log(`Not first: ${missed.join("; ")}`);
  const least = Math.min(total[0], total[1]);
  console.log(`Limit: ${100 * kLeast} %, and more than recollq`);
  if (least < kLeast * total[3] || least <= total[2]) process.exitCode = 1;
} finally {
  rmSync(scratch, { recursive: true, force: true });
}
