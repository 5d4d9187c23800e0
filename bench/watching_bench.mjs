// Watched folders: how soon a file is filed, bursts, setting the watches beside inotifywait, and what watching
// costs at rest. Times of filing are less the four seconds that every file waits.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { createInterface } from "node:readline";
import { setTimeout as sleep } from "node:timers/promises";
import { startCore } from "./core.mjs";

const kDebounce = 4_000;
const scratch = mkdtempSync("/tmp/quorva-watching-");
const newFolder = () => mkdtempSync(`${scratch}/folder-`);
const median = (numbers) => numbers.toSorted((a, b) => a - b)[numbers.length >> 1];

const numberIn = (file, key) =>
  Number(new RegExp(`^${key}:\\s*(\\d+)`, "m").exec(readFileSync(file, "utf8"))[1]);
const memoryOf = (pid) => numberIn(`/proc/${pid}/status`, "VmRSS");
const threadsOf = (pid) => readdirSync(`/proc/${pid}/task`).map((thread) => `/proc/${pid}/task/${thread}`);

async function timeOf(work) {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

function tell(what, ours, rival, theirs, limit) {
  const ratio = ours / theirs;
  const figures = [ours, theirs].map((figure) => Number(figure.toPrecision(3))).join(" to ");
  console.log(`${what} ${ratio.toFixed(2)} times as ${rival} (${figures}; limit: ${limit})`);
  if (!(ratio <= limit)) process.exitCode = 1;
}

async function startQuorva() {
  let onFiled = () => {};
  const { pid, call, quit } = await startCore(newFolder(), {
    endpoints: "service=http://127.0.0.1:9",
    hear({ event, payload }) {
      if (event === "watcher-automation-ran") onFiled();
      if (event === "watcher-automation-failed") throw new Error(JSON.stringify(payload));
    },
  });
  const conditions = { conditions: [{ field: "file.extension", comparator: "equals", value: "pdf" }] };
  const actions = [{ actionType: "MOVE", params: { destination: "Filed" } }];
  const ruleIds = [
    (await call("create_rule", { rule: { name: "PDFs", enabled: true, conditions, actions } })).rule.id,
  ];
  const addSpace = (folderPath) => call("create_space", { name: "In", folderPath, prompt: "", ruleIds });
  const switchOn = (space) => call("update_space", { space: { ...space, autoRunOnChange: true } });
  return {
    ...{ pid, call, quit, ruleIds, addSpace, switchOn },
    watch: async (folder = newFolder()) => (await switchOn(await addSpace(folder)), folder),
    filed: (count) => new Promise((resolve) => (onFiled = () => --count === 0 && resolve())),
  };
}

let papers = 0;
function writePaper(folder) {
  const file = `${folder}/paper ${++papers}.pdf`;
  writeFileSync(file, `paper ${papers}`);
  return file;
}

async function oneFile() {
  const quorva = await startQuorva();
  const [watched, rootPath] = [await quorva.watch(), newFolder()];
  const [byItself, byHand] = [[], []];
  for (let round = 0; round < 20; ++round) {
    writePaper(watched);
    byItself.push((await timeOf(() => quorva.filed(1))) - kDebounce);
    const run = { ruleIds: quorva.ruleIds, filePaths: [writePaper(rootPath)], rootPath };
    byHand.push(await timeOf(() => quorva.call("execute_rules", run)));
  }
  tell("Filing a new file takes", median(byItself), "long as execute_rules", median(byHand), 3);
  await quorva.quit();
}

// The median time of get_spaces, asked every 20 ms until `end`.
async function answerTime(quorva, end) {
  const times = [];
  let isOver = false;
  for (void end.then(() => (isOver = true)); !isOver; await sleep(20))
    times.push(await timeOf(() => quorva.call("get_spaces")));
  return median(times);
}

async function burst(quorva, folder, files) {
  const time = timeOf(() => {
    for (let file = 0; file < files; ++file) writePaper(folder);
    return quorva.filed(files);
  });
  const answers = await answerTime(quorva, time);
  const { events_dropped_since_launch: dropped } = await quorva.call("get_watcher_status");
  if (dropped > 0 || readdirSync(folder).length > 1) throw new Error("Not all files were filed");
  return { time: (await time) - kDebounce, answers, memory: memoryOf(quorva.pid) };
}

async function bursts() {
  const small = await startQuorva();
  const few = await burst(small, await small.watch(), 1_000);
  await small.quit();

  const quorva = await startQuorva();
  const folder = await quorva.watch();
  const atRest = await answerTime(quorva, sleep(3_000));
  const first = await burst(quorva, folder, 10_000);
  tell("Filing 10,000 files takes", first.time, "long as 1,000", few.time, 11);
  tell("Meanwhile get_spaces takes", first.answers, "long as at rest", atRest, 5);
  await burst(quorva, folder, 10_000);
  const third = await burst(quorva, folder, 10_000);
  tell("After a third burst it needs", third.memory, "much memory as after the first", first.memory, 1.5);
  await quorva.quit();
}

function makeTree() {
  const tree = newFolder();
  for (let n = 0; n < 20_000; ++n) {
    const folder = `${tree}/client ${Math.floor(n / 100)}${n % 100 ? `/matter ${n}` : ""}`;
    mkdirSync(folder);
    for (let file = 0; file < 5; ++file) writeFileSync(`${folder}/letter ${file}.txt`, "");
  }
  return tree;
}

async function watchWithRival(folder) {
  const start = performance.now();
  const rival = spawn("inotifywait", ["-m", "-r", folder], { stdio: ["ignore", "ignore", "pipe"] });
  for await (const line of createInterface(rival.stderr)) if (line.startsWith("Watches established")) break;
  const measured = { time: performance.now() - start, memory: memoryOf(rival.pid) };
  rival.kill();
  await once(rival, "exit");
  return measured;
}

// Its thread waits for events only when it has no folder left to look at.
async function watchWithQuorva(folder) {
  const quorva = await startQuorva();
  const space = await quorva.addSpace(folder);
  await sleep(5_000); // Until what follows a start is over.
  const before = memoryOf(quorva.pid);
  const read = (file) => readFileSync(file, "utf8");
  const isAtRest = (thread) =>
    read(`${thread}/comm`) === "watch\n" && read(`${thread}/wchan`).includes("poll");
  const time = await timeOf(async () => {
    await quorva.switchOn(space);
    while (!threadsOf(quorva.pid).some(isAtRest)) await sleep(2);
  });
  const memory = memoryOf(quorva.pid) - before;
  const files = readdirSync(`/proc/${quorva.pid}/fdinfo`).map((file) =>
    read(`/proc/${quorva.pid}/fdinfo/${file}`),
  );
  if (files.join("").match(/^inotify wd/gm).length !== 20_001) throw new Error("Not all folders are watched");
  await quorva.quit();
  return { time, memory };
}

async function largeTree() {
  const tree = makeTree();
  const [ours, theirs] = [[], []];
  for (let round = 0; round < 5; ++round) {
    theirs.push(await watchWithRival(tree));
    ours.push(await watchWithQuorva(tree));
  }
  const usual = (runs, key) => median(runs.map((run) => run[key]));
  const added = usual(theirs, "memory") - (await watchWithRival(newFolder())).memory;
  tell(
    "Watching 20,000 folders takes",
    usual(ours, "time"),
    "long as inotifywait",
    usual(theirs, "time"),
    0.8,
  );
  tell("It adds", usual(ours, "memory"), "much memory", added, 1);
}

async function minuteAtRest(spaces) {
  const quorva = await startQuorva();
  for (let space = 0; space < spaces; ++space) await quorva.watch();
  const sum = (of) => threadsOf(quorva.pid).reduce((all, thread) => all + of(thread), 0);
  const count = () => ({
    wakeUps: sum((thread) => numberIn(`${thread}/status`, "voluntary_ctxt_switches")),
    milliseconds: sum((thread) => parseInt(readFileSync(`${thread}/schedstat`, "utf8")) / 1e6),
  });
  await sleep(45_000); // Until what follows a start is over.
  const before = count();
  await sleep(60_000);
  const after = count();
  await quorva.quit();
  return { wakeUps: after.wakeUps - before.wakeUps, milliseconds: after.milliseconds - before.milliseconds };
}

async function atRest() {
  const [none, twenty] = await Promise.all([minuteAtRest(0), minuteAtRest(20)]);
  tell("At rest with 20 Spaces it wakes", twenty.wakeUps, "often as with none", none.wakeUps, 2);
  tell("It works", twenty.milliseconds, "long as 0.1 % of a core", 60, 1);
}

try {
  const chosen = process.argv.slice(2); // All, unless some are named.
  for (const measure of [oneFile, largeTree, atRest, bursts]) {
    if (chosen.length === 0 || chosen.includes(measure.name)) await measure();
  }
} finally {
  rmSync(scratch, { recursive: true, force: true });
}
