import { spawnSync } from "node:child_process";
import { readFileSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { environmentOf, makeHome, startQuorva } from "./quorva";

test("what runs at the end of input is finished and answered", async () => {
  const home = makeHome();
  for (let n = 0; n < 50; ++n) writeFileSync(`${home}/${n}.txt`, "");
  const quorva = await startQuorva(home, { slowDisk: true });

  const count = quorva.call("trial_count_files", { taskId: "a" });
  expect(await quorva.quit()).toBe(0);
  expect(await count).toBeGreaterThanOrEqual(50);
});

test("without standard output and errors, the log goes into no other file", () => {
  const home = makeHome();
  const data = `${home}/.local/share/com.quorva.direct`;
  const { status } = spawnSync("sh", ["-c", "exec build/bin/quorva-host >&- 2>&-"], {
    env: environmentOf(home),
    input: '{"command":"cancel_sort_task","args":{"taskId":"a"}}\n',
  });
  expect(status).toBe(0);
  expect(readFileSync(`${data}/logs/Quorva.log`, "utf8")).toContain("cancel_sort_task");
  expect(readFileSync(`${data}/instance.lock`, "utf8")).toBe("");
});

test("one program for each data folder: a second one says so and goes", async () => {
  const home = makeHome();
  const first = await startQuorva(home);
  const second = spawnSync("build/bin/quorva-host", { env: environmentOf(home), encoding: "utf8" });
  expect(second.stderr).toMatch(/already runs/);
  expect(second.stdout).toBe("");
  expect(second.status).toBe(1);

  expect(await first.call("get_setting", { key: "a" })).toBe(null);
  await startQuorva(makeHome());
});
