// What has to hold for the program with its windows and for the one without them.
import { execFileSync } from "node:child_process";
import { readFileSync, statSync, writeFileSync } from "node:fs";
import { describe, expect, test } from "vitest";
import { makeHome, startQuorva } from "./quorva";
import { startWindows } from "./windows";

const kDataFolder = ".local/share/com.quorva.direct";

const endpoints = "service=http://127.0.0.1:1"; // Which takes no usage events, so they wait.
const kWays = {
  "quorva-host": (home: string, preload: string) =>
    startQuorva(home, { endpoints, environment: preload ? { LD_PRELOAD: preload } : {} }),
  async quorva(home: string, preload: string) {
    const quorva = await startWindows(home, { endpoints, preload });
    const log = () => readFileSync(`${home}/${kDataFolder}/logs/Quorva.log`, "utf8");
    await expect.poll(log).toContain("Quorva is ready"); // Its window can come earlier.
    return quorva;
  },
};

describe.each(Object.entries(kWays))("%s", (_name, start) => {
  test.each(["SIGTERM", "SIGHUP"])(
    "quits at %s, keeps its usage events, and leaves nothing in the database's log",
    async (signal) => {
      const home = makeHome();
      const quorva = await start(home, "");
      process.kill(quorva.pid, signal);
      expect(await quorva.ended).toBe(0);
      const events = readFileSync(`${home}/${kDataFolder}/event_queue.json`, "utf8");
      expect(events).toContain("sort_sessions_reconciled"); // Every start has one.
      expect(statSync(`${home}/${kDataFolder}/quorva.db-wal`).size).toBe(0);
    },
  );

  test("ends after a memory fault, leaves a record, and starts again", async () => {
    const home = makeHome();
    const fault = `${home}/memory_fault.so`;
    execFileSync("cc", ["-shared", "-fPIC", "-o", fault, "tests/program/memory_fault.c", "-lpthread"]);
    const quorva = await start(home, fault);
    writeFileSync(`${home}/fault`, "");
    expect(await quorva.ended).not.toBe(0);
    expect(readFileSync(`${home}/.quorva/last_panic.txt`, "utf8")).toBe(
      "panic at signal 11: Segmentation fault",
    );
    await start(home, "");
  });
});

test("a start on a second screen says there that Quorva is open on the first", async () => {
  const home = makeHome();
  await startWindows(home);
  const second = await startWindows(home);
  expect(second.said).toContain("Quorva is already open in another session of yours.");
});
