import { spawn } from "node:child_process";
import { once } from "node:events";
import { copyFileSync, rmSync, writeFileSync } from "node:fs";
import { text } from "node:stream/consumers";
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import { kHost } from "./programs";
import { environmentOf, makeHome, startQuorva } from "./quorva";

test("what was saved is there after the program was killed, also while it encrypted its database", async () => {
  const home = makeHome();
  const saved: string[] = [];

  for (const delay of [5, 60, 150, 250, 350, 450]) {
    const quorva = await startQuorva(home);
    let isAlive = true;
    const save = async () => {
      for (let n = 0; isAlive; ++n) {
        const key = `${delay}-${n}`;
        await quorva.call("save_setting", { key, value: key });
        saved.push(key);
      }
    };
    void save();
    quorva.call("encrypt_database_cmd", {}).catch((refusal) => expect(refusal).toMatch(/already encrypted/));
    await sleep(delay);
    isAlive = false;
    await quorva.kill();
  }

  const quorva = await startQuorva(home);
  expect(saved.length).toBeGreaterThan(0);
  for (const key of saved) expect(await quorva.call("get_setting", { key })).toBe(key);
});

test("a program that cannot start again, because its file was damaged meanwhile, says so and ends", async () => {
  const home = makeHome();
  const file = `${home}/quorva-host`;
  copyFileSync(kHost, file);
  const program = spawn(file, { env: environmentOf(home) });
  const output = text(program.stderr);
  await once(program.stdout, "data"); // It is ready.

  rmSync(file);
  writeFileSync(file, "half an update", { mode: 0o755 });
  program.stdin.write('{"command":"relaunch_for_update"}\n');
  expect(await once(program, "exit")).toEqual([101, null]);
  expect(await output).toContain("Quorva cannot start again: Exec format error");
});

test("the program starts after it was killed in the middle of its first start", async () => {
  for (let delay = 4; delay <= 40; delay += 4) {
    const home = makeHome();
    const first = spawn(kHost, { env: environmentOf(home), stdio: "ignore" });
    await sleep(delay);
    first.kill("SIGKILL");

    const quorva = await startQuorva(home);
    expect(await quorva.call("save_setting", { key: "a", value: "b" })).toBe(null);
  }
});
