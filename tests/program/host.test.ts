import { spawnSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { write } from "./folder";
import { startModelServer } from "./modelServer";
import { kHost } from "./programs";
import { environmentOf, makeHome, startQuorva } from "./quorva";

test("what runs at the end of input is finished and answered", async () => {
  const quorva = await startQuorva(makeHome());
  // The service takes its time with a password.
  const account = quorva.call("register", {
    email: "a@b.c",
    password: "correct horse",
    firstName: "",
    lastName: "",
  });
  expect(await quorva.quit()).toBe(0);
  expect(await account).toHaveProperty("access_token");
});

test("it ends with whoever has started it, also while a model is asked", async () => {
  const home = makeHome();
  const path = `${home}/Letters`;
  write(path, { "letter.txt": "Dear Ann" });
  const models = await startModelServer();
  await models.play([{ role: "openai", wait: "for ever" }]);
  const quorva = await startQuorva(home, { endpoints: models.endpoints });
  await quorva.call("save_llm_settings", { request: { strategy: "byok", openaiApiKey: "sk-1" } });
  const { files } = await quorva.call("get_files_for_sorting", { path, maxDepth: 1 });
  void quorva.call("preview_sort", { files, prompt: "By customer" });
  await expect.poll(() => models.requests()).not.toEqual([]);
  expect(await quorva.leave()).toBe(0);
});

test("without standard output and errors, the log goes into no other file", () => {
  const home = makeHome();
  const data = `${home}/.local/share/com.quorva.direct`;
  const { status } = spawnSync("sh", ["-c", 'exec "$0" >&- 2>&-', kHost], {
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
  const second = spawnSync(kHost, { env: environmentOf(home), encoding: "utf8" });
  expect(second.stderr).toMatch(/already runs/);
  expect(second.stdout).toBe("");
  expect(second.status).toBe(1);

  expect(await first.call("get_setting", { key: "a" })).toBe(null);
  await startQuorva(makeHome());
});
