// Filling other programs' file dialogs: in a crowded folder beside a small one, and after many beside after few.
import { execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { createInterface } from "node:readline";
import { setTimeout as sleep } from "node:timers/promises";
import { startDesktop, startOtherProgram } from "../tests/program/otherProgram.mjs";
import { startCore } from "./core.mjs";

const scratch = mkdtempSync("/tmp/quorva-handoff-");
const desktop = await startDesktop();
const { XDG_DATA_HOME: _, ...inherited } = process.env;
const env = { ...inherited, ...desktop.environment, HOME: scratch };

const startHost = () => startCore(scratch, { environment: desktop.environment });

function programWith(files) {
  const folder = `${scratch}/${files}`;
  mkdirSync(folder);
  for (let file = 0; file < files; ++file) writeFileSync(`${folder}/paper ${file}.txt`, "");
  return startOtherProgram("build/bin", folder, desktop.environment);
}

async function fill(host, other) {
  await host.call("handoff_stage", { path: `${scratch}/5/paper 1.txt` });
  await Promise.all([other.tells("typed"), other.order("open Attach")]);
  await other.order("close");
}

async function callsToFill(host, other) {
  const question = [
    "--print-reply=literal",
    "--dest=org.a11y.Bus",
    "/org/a11y/bus",
    "org.a11y.Bus.GetAddress",
  ];
  const address = execFileSync("dbus-send", question, { env, encoding: "utf8" }).trim();
  const monitor = spawn("dbus-monitor", ["--address", address, "--profile"]);
  let calls = 0;
  const lines = createInterface(monitor.stdout).on("line", (line) => (calls += line.startsWith("mc")));
  await once(lines, "line");
  await sleep(500);
  await fill(host, other);
  monitor.kill();
  await once(monitor, "close");
  return calls;
}

async function loadAfter(dialogs, host, other) {
  for (let dialog = 0; dialog < dialogs; ++dialog) await fill(host, other);
  await sleep(1_000);
  const threads = readdirSync(`/proc/${host.pid}/task`);
  const names = threads.map((thread) => readFileSync(`/proc/${host.pid}/task/${thread}/comm`, "utf8"));
  if (names.includes("dialog-steer\n")) throw new Error("a thread is left over");
  return Number(/VmRSS:\s*(\d+)/.exec(readFileSync(`/proc/${host.pid}/status`, "utf8"))[1]);
}

function tell(what, ours, theirs, limit) {
  console.log(`${what}: ${(ours / theirs).toFixed(2)} (limit: ${limit}; ${ours} against ${theirs})`);
  if (!(ours / theirs <= limit)) process.exitCode = 1;
}

const first = await startHost();
await first.call("save_setting", { key: "handoff_enabled", value: "true" });
await first.quit();
const host = await startHost();
const [few, many] = [programWith(5), programWith(10_000)];
try {
  const [early, late] = [await loadAfter(30, host, few), await loadAfter(270, host, few)];
  tell("Memory after 300 dialogs against 30", late, early, 1.1);
  const [small, crowded] = [await callsToFill(host, few), await callsToFill(host, many)];
  tell("Calls to fill a dialog, 10,000 files against five", crowded, small, 1.2);
} finally {
  for (const other of [few, many]) other.process.kill();
  await host.quit();
  await desktop.end();
  rmSync(scratch, { recursive: true, force: true, maxRetries: 10 });
}
