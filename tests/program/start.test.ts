import { spawnSync } from "node:child_process";
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import { makeHome, startQuorva } from "./quorva";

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
    quorva.kill();
  }

  const quorva = await startQuorva(home);
  expect(saved.length).toBeGreaterThan(0);
  for (const key of saved) expect(await quorva.call("get_setting", { key })).toBe(key);
});

test("a second program for the same data says so and ends", async () => {
  const home = makeHome();
  const quorva = await startQuorva(home);
  const { XDG_DATA_HOME: _, ...environment } = process.env;
  const second = spawnSync("build/bin/quorva-host", {
    env: { ...environment, HOME: home },
    encoding: "utf8",
  });
  expect(second.status).toBe(1);
  expect(second.stderr).toMatch(/already runs/);
  expect(second.stdout).toBe("");
  expect(await quorva.quit()).toBe(0);
});
