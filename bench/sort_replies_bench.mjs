// How many files a sort puts where the language model meant them, when it bends its replies as real models do. The
// folders of bench/everyday/ are planned in each of three ways, with and without a list of folders, reviewed by the
// page's own code and applied. What counts is where the files lie on the disk.
import { spawn } from "node:child_process";
import { once } from "node:events";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { dirname } from "node:path";
import { createInterface } from "node:readline";
import { svelte } from "@sveltejs/vite-plugin-svelte";
import { Window } from "happy-dom";
import { runnerImport } from "vite";
import { bentReplies } from "../tests/cases/bent_replies.mjs";
import { startCore } from "./core.mjs";

const kLeastArrived = 0.97;
const kMostElsewhere = 0.005;
const kFallback = "Other";
const kStraight = bentReplies[0].kind;
const kForgetful = "without every fifth file";
const kKinds = [...bentReplies.map(({ kind }) => kind), kForgetful];

const scratch = mkdtempSync("/tmp/quorva-replies-");

// Lists of { file, folder }: where each file lies, and where it belongs.
const everyday = ["downloads", "office", "family"].map((name) =>
  readFileSync(new URL(`everyday/${name}.txt`, import.meta.url), "utf8")
    .split("\n")
    .filter((line) => line && !line.startsWith("#"))
    .map((line) => line.split(" | "))
    .map(([file, folder]) => ({ file, folder })),
);

// A plan is only streamed for a few files.
const halves = (files) => [files.filter((_, n) => n % 2), files.filter((_, n) => n % 2 === 0)];
const ways = [
  { way: "streamed", settings: { strategy: "cloud" }, folders: everyday.flatMap(halves) },
  { way: "in batches", settings: { strategy: "ollama", ollamaModel: "llama3.2" }, folders: everyday },
  { way: "with a tree", settings: { strategy: "byok", openaiApiKey: "sk-1" }, folders: everyday },
];

// --- The model ---

const models = spawn("node", ["tests/stand-ins/model_server.mjs", "/dev/null"], {
  stdio: ["pipe", "pipe", "inherit"],
});
const modelLines = createInterface(models.stdout)[Symbol.asyncIterator]();
const modelUrl = (await modelLines.next()).value;

// Runs in the model server, where `meant` tells the folder of each file.
const answer = ({ text }, meant, bent, isForgetful) => {
  if (!text.includes("\nSorting Prompt:"))
    return { text: JSON.stringify({ folders: [...new Set(Object.values(meant))] }), bent };
  const lines = text.split("Files:\n")[1].split("\nSorting Prompt:")[0].split("\n");
  const plan = lines
    .map((line) => JSON.parse(line).fileId)
    .map((file) => {
      const place = Object.keys(meant).find((path) => path === file || path.endsWith(`/${file}`));
      return { file, folder: meant[place] };
    });
  return { plan: isForgetful ? plan.filter((_, n) => n % 5 !== 4) : plan, bent };
};

async function play(files, kind) {
  const meant = JSON.stringify(Object.fromEntries(files.map(({ file, folder }) => [file, folder])));
  const isForgetful = kind === kForgetful;
  const bent = JSON.stringify(isForgetful ? kStraight : kind);
  const compute = `(request) => (${answer})(request, ${meant}, ${bent}, ${isForgetful})`;
  models.stdin.write(`${JSON.stringify([{ always: true, compute }])}\n`);
  const { value } = await modelLines.next();
  if (value !== "ready") throw new Error(value);
}

// --- The page ---

function standInForTheWindow(core) {
  const window = new Window({ url: core.url });
  for (const name of ["document", "history", "localStorage", "location", "navigator"])
    Object.defineProperty(globalThis, name, { value: window[name], configurable: true });
  globalThis.window = globalThis;
  globalThis.addEventListener = () => {};
  const postMessage = async ({ id, command, args }) => {
    const answer = await core.ask(command, JSON.parse(args));
    globalThis.quorvaReceive(JSON.stringify([{ ...answer, id }]));
  };
  globalThis.webkit = { messageHandlers: { quorva: { postMessage } } };
}

async function openPage(core) {
  const script = await (await fetch(new URL("/_app/env.js", core.url))).text();
  (0, eval)(script);
  const withoutStyles = {
    name: "without-styles",
    enforce: "pre",
    resolveId: (id) => (id.endsWith(".css") ? "\0no-styles" : undefined),
    load: (id) => (id === "\0no-styles" ? "" : undefined),
  };
  const plugins = [withoutStyles, svelte({ configFile: "svelte.config.js", emitCss: false })];
  return (await runnerImport("./bench/sort_page.ts", { plugins, logLevel: "error" })).module;
}

// --- The disk ---

function makeFolder(files) {
  const folder = mkdtempSync(`${scratch}/sorted-`);
  for (const { file, folder: meant } of files) {
    const path = `${folder}/${file}`;
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, file);
    const year = /\d{4}$/.exec(meant)?.[0] ?? "2024";
    utimesSync(path, 0, new Date(`${year}-07-04`));
  }
  return folder;
}

function placesIn(folder) {
  const paths = readdirSync(folder, { recursive: true }).filter(
    (path) => !statSync(`${folder}/${path}`).isDirectory(),
  );
  return new Map(paths.map((path) => [readFileSync(`${folder}/${path}`, "utf8"), path]));
}

const folderOf = (path) => (path.includes("/") ? dirname(path) : "");

function judge(folder, files, reasons, tell) {
  const counts = { files: files.length, arrived: 0, elsewhere: 0, stayed: 0, unexplained: 0 };
  const places = placesIn(folder);
  for (const { file, folder: meant } of files) {
    const place = places.get(file);
    if (place === undefined) throw new Error(`${file} is lost`);
    const [is, was] = [folderOf(place), folderOf(file)];
    // A new folder may be written as the model wrote it.
    const isThere =
      is === meant || (is.toLowerCase() === meant.toLowerCase() && !existsSync(`${folder}/${meant}`));
    const reason = reasons.get(`${folder}/${file}`);
    if (isThere) ++counts.arrived;
    else if (is !== was) ++counts.elsewhere;
    else if (reason) ++counts.stayed;
    else ++counts.unexplained;
    if (!isThere) tell(`${file}: ${is === was ? `stayed: ${reason}` : `in ${is}`}, not in ${meant}`);
  }
  return counts;
}

function add(sum, counts) {
  for (const [key, count] of Object.entries(counts)) sum[key] = (sum[key] ?? 0) + count;
}

const percent = (part, whole) => `${((100 * part) / whole).toFixed(1)} %`;
const show = (kind, { files, arrived, elsewhere, stayed, unexplained }) =>
  console.log(
    `${kind}: ${percent(arrived, files)} arrived, ${percent(elsewhere, files)} elsewhere, ` +
      `${percent(stayed, files)} stayed${unexplained ? `, ${unexplained} files without a reason` : ""}`,
  );

const chosen = process.argv[2]; // A kind of reply: then each file is told that did not arrive.
const core = await startCore(mkdtempSync(`${scratch}/home-`), {
  endpoints: `ollama=${modelUrl}/ollama;openai=${modelUrl}/openai;lmstudio=http://127.0.0.1:1`,
  words: ["--http", "0"],
});
try {
  standInForTheWindow(core);
  const page = await openPage(core);
  await page.signIn();
  const total = {};
  const isFailed = [];
  for (const kind of kKinds.filter((kind) => !chosen || kind === chosen)) {
    const sum = {};
    for (const { way, settings, folders } of ways) {
      await core.call("save_llm_settings", { request: settings });
      for (const files of folders) {
        await play(files, kind);
        for (const isListed of [false, true]) {
          const list = isListed ? [...new Set(files.map(({ folder }) => folder)), kFallback] : undefined;
          const folder = makeFolder(files);
          const { reasons, isStreamed } = await page
            .sortFolder(folder, way === "streamed", list)
            .catch(({ message }) => ({
              reasons: new Map(files.map(({ file }) => [`${folder}/${file}`, message])),
              isStreamed: way === "streamed",
            }));
          if (isStreamed !== (way === "streamed")) isFailed.push(`${kind} was not planned ${way}`);
          const tell = (text) => chosen && console.log(`  ${way}${isListed ? ", listed" : ""}: ${text}`);
          add(sum, judge(folder, files, reasons, tell));
          rmSync(folder, { recursive: true });
        }
      }
    }
    show(kind, sum);
    add(total, sum);
    if (kind === kStraight && sum.stayed + sum.unexplained) isFailed.push("A straight answer loses files");
  }
  show("all", total);
  console.log(
    `Limits: at least ${percent(kLeastArrived, 1)} arrived, at most ${percent(kMostElsewhere, 1)} elsewhere`,
  );
  if (total.arrived < kLeastArrived * total.files) isFailed.push("Too few files arrive");
  if (total.elsewhere > kMostElsewhere * total.files) isFailed.push("Too many files land elsewhere");
  if (total.unexplained) isFailed.push("Files stay without a reason");
  for (const failure of new Set(isFailed)) console.log(failure);
  if (isFailed.length) process.exitCode = 1;
} finally {
  await core.quit();
  models.stdin.end();
  rmSync(scratch, { recursive: true, force: true, maxRetries: 5 });
}
