// Reading a folder into the index, pass after pass, with a scripted model that answers at once: beside Recoll's
// indexer on the same folder, and beside itself on a smaller one.
import { execFileSync, spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { createInterface } from "node:readline";
import { startCore } from "./core.mjs";

const scratch = mkdtempSync("/tmp/quorva-reading-");
const models = spawn("node", ["tests/stand-ins/model_server.mjs", "/dev/null"], {
  stdio: ["pipe", "pipe", "inherit"],
});
const [modelUrl] = await once(createInterface(models.stdout), "line");

let seed = 1;
const pick = (count) => (seed = (seed * 48_271) % 2_147_483_647) % count;
const wordOf = (number) =>
  [...(number + 700).toString(26)].map((digit) => "etaoinshrdlucmfwypvbgkqjxz"[parseInt(digit, 26)]).join("");
const nameOf = (number) => `A${wordOf(number)} B${wordOf(number)}`;

// Texts of 4 KB, in each of which the model finds six entities. Some words are far more common than others.
function makeFolder(files) {
  const folder = `${scratch}/${files}`;
  for (let file = 0; file < files; ++file) {
    const people = `${nameOf(pick(500))}, ${nameOf(500 + pick(500))}, ${nameOf(pick(100))} Ltd`;
    let text = `invoice for ${people}, $${1 + pick(900)}.00, due 2026-0${1 + pick(9)}-1${pick(10)}\n`;
    while (text.length < 4_090) text += `${wordOf(pick(1 + pick(1 + pick(20_000))))} `;
    mkdirSync(`${folder}/${file % 20}`, { recursive: true });
    writeFileSync(`${folder}/${file % 20}/paper ${file}.txt`, text);
  }
  return folder;
}

// Most are short, a tenth of their words are numbers, and Chinese ones have no gaps between their words.
function makeTexts(
  name,
  sizes,
  word = () => (pick(10) ? wordOf(pick(1 + pick(1 + pick(20_000)))) : pick(100_000)),
) {
  const folder = `${scratch}/${name}`;
  mkdirSync(folder);
  for (const [file, size] of sizes.entries()) {
    const pieces = [];
    for (let length = 0; length < size; length += Buffer.byteLength(pieces.at(-1)))
      pieces.push(`${word()}${pick(12) ? " " : "\n"}`);
    writeFileSync(`${folder}/text ${file}.txt`, pieces.join(""));
  }
  return folder;
}
const sizeOf = (folder) =>
  readdirSync(folder, { recursive: true }).reduce((sum, path) => sum + statSync(`${folder}/${path}`).size, 0);

async function timeOf(work) {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

async function readWithQuorva(folder, files, { withModel = true } = {}) {
  const home = mkdtempSync(`${scratch}/home-`);
  const endpoints = `openai=${modelUrl}/openai;service=${modelUrl}/service`;
  const { pid, call, quit } = await startCore(home, { endpoints });
  async function readAll(expected) {
    let [pass, read] = [undefined, 0];
    do {
      pass = await call("ingest_directory", { directory: folder, deviceId: "bench" });
      if (withModel && (pass.errors.length || pass.entitiesFound !== 6 * pass.totalFiles))
        throw new Error(JSON.stringify(pass));
      read += pass.totalFiles;
    } while (pass.remaining);
    if (read !== expected) throw new Error(`${read} files were read, not ${expected}`);
  }

  for (const key of ["tos_accepted", "content_analysis_enabled"])
    await call("save_setting", { key, value: "true" });
  if (withModel) await call("save_llm_settings", { request: { strategy: "byok", openaiApiKey: "sk-1" } });
  const first = await timeOf(() => readAll(files));
  const second = withModel ? await timeOf(() => readAll(0)) : undefined;
  const memory = Number(/VmHWM:\s*(\d+)/.exec(readFileSync(`/proc/${pid}/status`, "utf8"))[1]);
  await quit();
  const database = `${home}/.local/share/com.quorva.direct/quorva.db`;
  execFileSync("sqlite3", [database, "PRAGMA wal_checkpoint (TRUNCATE)"]); // So that all lies in the one file.
  const disk = statSync(database).size;
  return { first, second, memory, disk };
}

async function readWithRecoll(folder) {
  const settings = mkdtempSync(`${scratch}/recoll-`);
  writeFileSync(`${settings}/recoll.conf`, `topdirs = ${folder}\nskippedPaths =\nloglevel = 0\n`);
  const index = () => {
    const { status } = spawnSync("time", [
      "-f",
      "%M",
      "-o",
      `${settings}/memory`,
      "recollindex",
      "-c",
      settings,
    ]);
    if (status !== 0) throw new Error("recollindex has failed");
  };
  const first = await timeOf(index);
  const memory = Number(readFileSync(`${settings}/memory`, "utf8"));
  const disk = sizeOf(`${settings}/xapiandb`);
  return { first, second: await timeOf(index), memory, disk };
}

function tell(what, ours, rival, theirs, limit) {
  const ratio = ours / theirs;
  console.log(
    `${what} ${ratio.toFixed(2)} times as ${rival} (${Math.round(ours)} to ${Math.round(theirs)}; limit: ${limit})`,
  );
  if (!(ratio <= limit)) process.exitCode = 1;
}

try {
  const folder = makeFolder(2_000);
  const [ours, theirs] = [await readWithQuorva(folder, 2_000), await readWithRecoll(folder)];
  tell("Reading 2,000 files takes", ours.first, "long as recollindex", theirs.first, 1);
  tell("It needs", ours.memory, "much memory", theirs.memory, 1);
  tell("A second run takes", ours.second, "long as its second run", theirs.second, 1);

  const longFolder = makeTexts(
    "long",
    Array.from({ length: 400 }, (_, file) => 2_000 * 500 ** (file / 400)),
  );
  const [long, longTheirs] = [
    await readWithQuorva(longFolder, 400, { withModel: false }),
    await readWithRecoll(longFolder),
  ];
  tell("Reading long texts takes", long.first, "long as recollindex", longTheirs.first, 0.4);
  tell("It needs", long.memory, "much memory", longTheirs.memory, 0.3);
  tell("Its index takes", long.disk, "much of the disk", longTheirs.disk, 0.35);
  tell("The index is", long.disk, "large as the texts", sizeOf(longFolder), 1);

  const letter = () => String.fromCodePoint(0x4e00 + pick(1 + pick(1 + pick(6_000))));
  const chineseWords = Array.from({ length: 20_000 }, () => letter() + letter() + (pick(3) ? "" : letter()));
  const clause = () =>
    `${Array.from({ length: 6 }, () => chineseWords[pick(1 + pick(1 + pick(20_000)))]).join("")}，`;
  const chinese = makeTexts("chinese", Array(100).fill(100_000), clause);
  const empty = await readWithQuorva(makeTexts("tiny", [10]), 1, { withModel: false });
  const { disk } = await readWithQuorva(chinese, 100, { withModel: false });
  tell("Chinese texts let the index grow", disk - empty.disk, "much as their size", sizeOf(chinese), 2);

  const [huge, large] = [
    await readWithQuorva(makeTexts("48 MB", Array(4).fill(48e6)), 4, { withModel: false }),
    await readWithQuorva(makeTexts("4 MB", Array(4).fill(4e6)), 4, { withModel: false }),
  ];
  tell("Four texts of 48 MB need", huge.memory, "much memory as of 4 MB", large.memory, 2);

  const few = await readWithQuorva(makeFolder(1_000), 1_000);
  const many = await readWithQuorva(makeFolder(20_000), 20_000);
  tell("Reading 20,000 files takes", many.first, "long as 1,000", few.first, 30);
  tell("It needs", many.memory, "much memory", few.memory, 2);
} finally {
  models.stdin.end();
  rmSync(scratch, { recursive: true, force: true });
}
