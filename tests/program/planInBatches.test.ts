import { mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import { startModelServer, type ModelReply, type ModelRequest } from "./modelServer";
import { makeHome, startQuorva } from "./quorva";

// Puts all files that it is asked about into a folder for their first letter.
const byLetter: ModelReply = {
  contains: "Sorting Prompt: ",
  always: true,
  compute: ({ text }) => {
    const list = text.split("Files:\n")[1]!.split("\nSorting Prompt:")[0]!;
    const files = list.split("\n").map((line) => JSON.parse(line));
    const rows = files.map(({ fileId, name }) => ({
      file: fileId,
      targetFolder: name[0],
      reason: "Its letter",
    }));
    return {
      text: [
        `{"newFolders":[],"sortingPlan":[`,
        ...rows.map((row, n) => (n ? "," : "") + JSON.stringify(row)),
        "]}",
      ],
    };
  },
};

async function startWithOllama(home: string, endpoints: string) {
  const quorva = await startQuorva(home, { endpoints });
  await quorva.call("save_llm_settings", { request: { strategy: "ollama", ollamaModel: "llama3.2" } });
  return quorva;
}

function makeFiles(folder: string, names: string[]) {
  for (const name of names) {
    mkdirSync(dirname(`${folder}/${name}`), { recursive: true });
    writeFileSync(`${folder}/${name}`, `In ${name}`);
  }
}

const plansAskedOf = (requests: ModelRequest[]) =>
  requests.filter(({ body }) => body.includes("Sorting Prompt: "));

test("a folder is read, planned while pages watch, and sorted", async () => {
  const models = await startModelServer();
  await models.play([byLetter]);
  const home = makeHome();
  const folder = `${home}/Papers`;
  makeFiles(folder, ["apple.txt", "old/banana.txt", "new/banana.txt", "c/cherry.txt"]);
  const quorva = await startWithOllama(home, models.endpoints);

  const files = (await quorva.call("get_files_for_sorting", { path: folder, maxDepth: 9 })).files;
  const plan = await quorva.call("preview_sort", { files, prompt: "By letter", taskId: "plan" });
  expect(plan.leftInPlace).toMatchObject([{ file: "c/cherry.txt", reason: "already filed" }]);
  const grown = quorva.events
    .filter(({ event }) => event === "sort-progress")
    .map(({ payload }) => (payload as { feed: unknown[] }).feed.length);
  expect([...new Set(grown)]).toEqual([0, 1, 2, 3, 4]);

  await quorva.call("apply_sort", { plan: plan.sortingPlan, basePath: folder, prompt: "By letter" });
  const places = readdirSync(folder, { recursive: true, encoding: "utf8" }).filter((path) =>
    path.endsWith(".txt"),
  );
  expect(places.sort()).toEqual(["a/apple.txt", "b/banana (1).txt", "b/banana.txt", "c/cherry.txt"]);
});

test("a long plan stops at once and goes on, also after a kill", async () => {
  const models = await startModelServer();
  const home = makeHome();
  const files = Array.from({ length: 700 }, (_, n) => ({ path: `/in/${n}.txt`, name: `${n}.txt` }));
  const request = { files, prompt: "By letter", taskId: "plan" };
  const waitForPlans = async (count: number) => {
    while (plansAskedOf(models.requests()).length < count) await sleep(5);
  };

  await models.play([{ contains: "Batch 3 of", end: "silence", text: "{" }, byLetter]);
  const first = await startWithOllama(home, models.endpoints);
  const stopped = first.call("preview_sort", request);
  await waitForPlans(3);
  await first.call("cancel_sort_task", { taskId: "plan", reason: "stop" });
  await expect(stopped).rejects.toBe("SORT_CANCELLED");

  await models.play([{ contains: "Batch 8 of", end: "silence", text: "{" }, byLetter]);
  void first.call("preview_sort", request);
  await waitForPlans(3 + 6);
  await first.kill();

  const second = await startWithOllama(home, models.endpoints);
  const plan = await second.call("preview_sort", request);
  expect(new Set(plan.sortingPlan.map(({ sourcePath }) => sourcePath)).size).toBe(700);
  const batches = plansAskedOf(models.requests()).map(({ body }) => Number(/Batch (\d+) of/.exec(body)![1]));
  expect(batches).toEqual([1, 2, 3, 3, 4, 5, 6, 7, 8, 6, 7, 8, 9, 10, 11, 12, 13, 14]);
});
