// How often search puts the right file first, when somebody half remembers it: by a part of its name, another form of a
// word, a word out of its middle. Beside recollq on the same folder. Some questions lie in remembered/queries.txt; who
// wrote them had not seen how Quorva searches. The others are made by rule: SEED=7 COUNT=80 chooses them.
import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createInterface } from "node:readline";
import { startCore } from "./core.mjs";
import { kLeast, kLeastOfRule, linesOf, queriesFrom, writePapers } from "./remembered/papers.mjs";

const kLeastOfWritten = 0.95;
const seed = Number(process.env.SEED ?? Math.floor(Math.random() * 1e9));
const count = Number(process.env.COUNT ?? 400);

const scratch = mkdtempSync("/tmp/quorva-remembered-");
const folder = `${scratch}/papers`;
const models = spawn("node", ["tests/stand-ins/model_server.mjs", "/dev/null"], {
  stdio: ["pipe", "pipe", "inherit"],
});
const said = createInterface(models.stdout);

async function startQuorva() {
  const [url] = await once(said, "line");
  const quorva = await startCore(mkdtempSync(`${scratch}/home-`), { endpoints: `ollama=${url}/ollama` });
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
  const papers = writePapers(folder);
  const quorva = await startQuorva();
  const recoll = startRecoll();
  const first = async (command, query) => {
    const answer = await quorva.call(command, { query, limit: 20 });
    return (answer.results ?? answer)[0]?.filePath;
  };
  const written = linesOf("queries").map((line) => {
    const [rule, query, path] = line.split(" | ");
    return { rule, query, path };
  });
  const made = queriesFrom(papers, seed, count);

  // Each way to search, and the share of its queries that it answers with the right file first.
  const ways = {
    "while typing": (query) => first("typeahead_search", query),
    afterwards: (query) => first("smart_search_explained", query),
    recollq: recoll,
    "with a sloppy model": async (query, reply) => {
      models.stdin.write(`${JSON.stringify([{ text: reply, always: true }])}\n`);
      await once(said, "line");
      return first("smart_search_explained", query);
    },
  };
  const found = new Map([...written, ...made].map((query) => [query, {}]));
  for (const [way, find] of Object.entries(ways)) {
    const isModels = way === "with a sloppy model";
    if (isModels) await quorva.call("save_llm_settings", { request: { strategy: "ollama" } });
    for (const [asked, is] of found) {
      if (isModels ? asked.reply : !asked.isForModel)
        is[way] = (await find(asked.query, asked.reply)) === `${folder}/${asked.path}`;
    }
  }
  await quorva.quit();

  function tell(title, queries) {
    const shares = {};
    for (const way of Object.keys(ways)) {
      const answers = queries.map((query) => found.get(query)[way]).filter((is) => is !== undefined);
      if (answers.length) shares[way] = answers.filter(Boolean).length / answers.length;
    }
    const texts = Object.entries(shares).map(([way, share]) => `${way} ${Math.round(100 * share)} %`);
    console.log(`${title}: first ${texts.join(", ")} (of ${queries.length})`);
    return shares;
  }
  for (const [queries, least, leastOfRule] of [
    [written, kLeastOfWritten, 0],
    [made, kLeast, kLeastOfRule],
  ]) {
    for (const rule of new Set(queries.map(({ rule }) => rule))) {
      const some = queries.filter((query) => query.rule === rule);
      const { recollq, ...ours } = tell(rule, some);
      if (Math.min(...Object.values(ours)) < leastOfRule) process.exitCode = 1;
    }
    const { recollq, ...ours } = tell("all", queries);
    const worst = Math.min(...Object.values(ours));
    if (worst < least || worst <= recollq) process.exitCode = 1;
    console.log(`Limit: ${100 * least} %, ${100 * leastOfRule} % of each rule, and more than recollq\n`);
  }
  for (const [{ query, path, seed }, is] of found) {
    const missed = Object.keys(ways).filter((way) => way !== "recollq" && is[way] === false);
    if (missed.length)
      console.log(`Not first ${missed.join(", ")}: ${query} (${path}; seed ${seed ?? "none"})`);
  }
} finally {
  models.stdin.end();
  rmSync(scratch, { recursive: true, force: true });
}
