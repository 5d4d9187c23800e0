// Starts the whole program without its windows and talks to it, each time in a home folder that the test gives.
//
//   const quorva = await startQuorva(home);
//   await quorva.call("save_setting", { key: "a", value: "b" });
//   expect(await quorva.quit()).toBe(0);
import { execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { createInterface } from "node:readline";
import { setTimeout as sleep } from "node:timers/promises";
import { expect, onTestFinished } from "vitest";
import type { Commands } from "../../ui/generated/commands";
import { kHost } from "./programs";

type Line =
  | { ready: true; url: string }
  | { id: number; result?: unknown; error?: unknown }
  | { event: string; payload: unknown };

export type Quorva = Awaited<ReturnType<typeof startQuorva>>;

export function makeHome(): string {
  const home = mkdtempSync("/tmp/quorva-program-");
  onTestFinished(() => removeHome(home));
  return home;
}

export async function removeHome(home: string) {
  const faults = ["logs/Quorva.log", "service/service.log"].flatMap((log) => waitsIn(home, log));
  while (existsSync(home)) await removeInUse(home);
  expect(faults).toEqual([]);
}

// The service that Quorva has started ends with its folder, but may still write there until then.
export async function removeInUse(folder: string) {
  for (;;) {
    try {
      return rmSync(folder, { recursive: true, force: true });
    } catch {
      await sleep(50);
    }
  }
}

// A program ends by itself when it waits while it holds the database (base/held_connections.h). Many tests wouldn't
// notice: the service is started again.
function waitsIn(home: string, log: string): string[] {
  const file = `${home}/.local/share/com.quorva.direct/${log}`;
  const text = existsSync(file) ? readFileSync(file, "utf8") : "";
  return text.match(/.*waits while it holds the database:(?:\n  .*)*/g) ?? [];
}

export function environmentOf(home: string) {
  const { XDG_DATA_HOME: _, ...environment } = process.env;
  return { ...environment, HOME: home, PATH: `${home}/bin:${environment["PATH"]}` };
}

// Web addresses that the program opens come here instead of into a browser, one at each call.
export function catchAddresses(home: string): () => Promise<string> {
  const caught = `${home}/opened`;
  mkdirSync(`${home}/bin`);
  writeFileSync(`${home}/bin/xdg-open`, `#!/bin/sh\necho "$1" >> "${caught}"\n`, { mode: 0o755 });
  let taken = 0;
  return async () => {
    for (;;) {
      const addresses = existsSync(caught) ? readFileSync(caught, "utf8").split("\n") : [];
      if (addresses.length > taken + 1) return addresses[taken++]!;
      await sleep(20);
    }
  };
}

// For what only people with an account see.
export async function startSignedIn(home: string, options: Parameters<typeof startQuorva>[1] = {}) {
  const quorva = await startQuorva(home, options);
  await signUp(quorva);
  return quorva;
}

export const kEmail = "ann@example.com";
export const kPassword = "correct horse battery staple";

export async function signUp(quorva: Quorva, email = kEmail) {
  const person = { email, password: kPassword, firstName: "Ann", lastName: "Lee" };
  const { access_token, refresh_token } = await quorva.call("register", person);
  const tokens = { accessToken: access_token, refreshToken: refresh_token! };
  await quorva.call("save_auth_tokens", { ...tokens, email });
  return tokens;
}

// A model server that happens to run on this computer takes no part in tests.
export const kNoModels = "ollama=http://127.0.0.1:1;lmstudio=http://127.0.0.1:1";

// Tests may run as the administrator, who can read everything. People cannot.
const kAsPerson = ["setpriv", "--bounding-set=-dac_override,-dac_read_search"];

// `endpoints`: "ollama=http://127.0.0.1:9001;...", in place of the addresses that the program calls else.
// `within`: a command that runs the program, such as "unshare".
export async function startQuorva(
  home: string,
  {
    slowDisk = false,
    endpoints = "",
    asPerson = false,
    environment = {},
    within = [] as string[],
    program: file = kHost,
    links = [] as string[],
  } = {},
) {
  const [command, ...words] = [...within, ...(asPerson && process.getuid!() === 0 ? kAsPerson : []), file];
  const preload = slowDisk ? { LD_PRELOAD: buildSlowDisk(home) } : {};
  const outside = { QUORVA_ENDPOINTS: `${kNoModels};${endpoints}` };
  const program = spawn(command!, [...words, "--http", "0", ...links], {
    env: { ...environmentOf(home), ...preload, ...outside, ...environment },
    stdio: ["pipe", "pipe", "ignore"],
  });
  program.stdin.on("error", () => {}); // A call to a program that has just died: `ended` tells of that.
  const ended = new Promise<number | null>((resolve) => program.on("exit", resolve));
  const fault = new Promise<never>((_, reject) =>
    program.on("exit", (_, signal) => {
      if (signal === "SIGABRT") reject(new Error("quorva-host ended itself: see its log"));
    }),
  );
  fault.catch(() => {}); // Told by the calls that wait for an answer.
  onTestFinished(async () => {
    program.kill("SIGKILL");
    await ended;
  });

  const events: { event: string; payload: unknown }[] = [];
  const answers = new Map<number, (line: { result?: unknown; error?: unknown }) => void>();
  let calls = 0;
  const url = await new Promise<string>((resolve, reject) => {
    void ended.then((code) => reject(new Error(`quorva-host ended with code ${code}`)));
    createInterface(program.stdout).on("line", (text) => {
      const line = JSON.parse(text) as Line;
      if ("ready" in line) resolve(line.url);
      if ("id" in line) answers.get(line.id)?.(line);
      if ("event" in line) events.push(line);
    });
  });

  return {
    url,
    pid: program.pid!,

    async call<Name extends keyof Commands>(command: Name, args: Commands[Name]["args"]) {
      const id = ++calls;
      const answer = new Promise<{ result?: unknown; error?: unknown }>((resolve) =>
        answers.set(id, resolve),
      );
      program.stdin.write(`${JSON.stringify({ id, command, args })}\n`);
      const { result, error } = await Promise.race([answer, fault]);
      if (error !== undefined) throw error;
      return result as Commands[Name]["result"];
    },

    // The next folder dialog answers this; null closes it without a choice.
    chooseFolder(path: string | null) {
      program.stdin.write(`${JSON.stringify({ id: ++calls, dialog: path })}\n`);
    },

    events, // All that the core has sent so far.
    ended, // With the exit code.

    kill() {
      program.kill("SIGKILL");
      return ended;
    },

    // Answers the program's exit code.
    quit() {
      program.stdin.end();
      return ended;
    },

    // The same, and nobody hears any more what it says.
    leave() {
      program.stdout.destroy();
      return this.quit();
    },
  };
}

// The address of the web service that Quorva has started.
export async function serviceOf(quorva: Quorva) {
  const script = await (await fetch(new URL("/_app/env.js", quorva.url))).text();
  return /"(https?:.*)"/.exec(script)![1]!;
}

function buildSlowDisk(home: string): string {
  const library = `${home}/slow_disk.so`;
  execFileSync("cc", ["-shared", "-fPIC", "-o", library, "tests/program/slow_disk.c", "-ldl"]);
  return library;
}

// The service has its folder as its argument.
export function findService(home: string): number | undefined {
  for (const name of readdirSync("/proc").filter((name) => /^\d+$/.test(name))) {
    try {
      const words = readFileSync(`/proc/${name}/cmdline`, "utf8").split("\0");
      if (words[0]!.endsWith("quorva-service") && words[1]!.startsWith(home)) return Number(name);
    } catch {
      // It has ended meanwhile.
    }
  }
  return undefined;
}

export async function killService(home: string) {
  const service = findService(home)!;
  process.kill(service, "SIGKILL");
  while (existsSync(`/proc/${service}`)) await sleep(10);
  return service;
}

// For signing in by the browser. Tests that do so, also those of others on this computer, wait for each other.
export async function takePort3000() {
  const turn = spawn("flock", ["/tmp/quorva-test-port-3000.lock", "sh", "-c", "echo mine; cat"]);
  onTestFinished(() => void turn.stdin.end());
  await once(turn.stdout, "data");
}
