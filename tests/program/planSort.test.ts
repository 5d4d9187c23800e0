import { mkdirSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import type { FileMetadata, Json, PlannedFile, SortProgress } from "../../ui/generated/commands";
import { joinFeeds } from "../../ui/bridge/sortFeed";
import { startModelServer, type ModelReply } from "./modelServer";
import { makeHome, startQuorva } from "./quorva";

// Home folder `in` has the files; a model of the person's own answers.
async function startWithFiles(names: string[]) {
  const home = makeHome();
  for (const name of names) {
    mkdirSync(dirname(`${home}/in/${name}`), { recursive: true });
    writeFileSync(`${home}/in/${name}`, name);
  }
  const models = await startModelServer();
  const quorva = await startQuorva(home, { endpoints: models.endpoints });
  await quorva.call("save_llm_settings", { request: { strategy: "byok", openaiApiKey: "sk-1" } });
  const { files } = await quorva.call("get_files_for_sorting", { path: `${home}/in`, maxDepth: 3 });
  return { home, models, quorva, files: files as (FileMetadata & { [fact: string]: Json })[] };
}

// Puts each file that it is asked about into a folder with its first letter.
const byLetter: ModelReply = {
  contains: "CONTEXT: Batch",
  always: true,
  compute: ({ text }) => {
    const lines = text.split("Files:\n")[1]!.split("\nSorting Prompt:")[0]!.split("\n");
    const rows = lines.map((line) => {
      const { fileId, name } = JSON.parse(line);
      return { file: fileId, targetFolder: `Letters/${name[0].toUpperCase()}`, reason: "It begins so." };
    });
    return JSON.stringify({ newFolders: [], sortingPlan: rows });
  },
};

const tree: ModelReply = {
  contains: "Design the complete folder taxonomy",
  text: '{"folders": ["Letters/A", "Letters/B", "Letters/{Letter}"]}',
};

const numbered = (count: number) => Array.from({ length: count }, (_, n) => `${"abc"[n % 3]}${n}.txt`);

test("a wish is checked, a tree chosen, a long plan made and changed in the person's own words", async () => {
  const names = [...numbered(118), "Old/a letter.txt", "New/a letter.txt"];
  const { home, models, quorva, files } = await startWithFiles(names);
  const wish = { files, userPrompt: "By letter" };

  await models.play([
    { contains: 'User prompt: "By letter"', text: '{"valid": true}' },
    { contains: "PROMPT: By letter", text: "No idea." },
    { contains: 'sorting prompt: "By letter"', text: '{"should_suggest": false, "capabilities": []}' },
    {
      contains: "Design 2 DIFFERENT",
      text: `{"options": [{"label": "By letter", "folders": ["A", "{B}"]}]}`,
    },
  ]);
  expect(await quorva.call("validate_sort_prompt", { prompt: "By letter" })).toMatchObject({ valid: true });
  expect(await quorva.call("analyze_sort_settings", wish)).toMatchObject({
    content_depth: { level: "none" },
  });
  expect(await quorva.call("analyze_prompt", wish)).toMatchObject({ originalPrompt: "By letter" });
  const options = await quorva.call("plan_sort_taxonomies", { files, prompt: "By letter", count: 2 });
  expect(options).toMatchObject([{ id: 0, label: "By letter", named: true }]);
  const prepared = quorva.events.filter(({ event }) => event === "sort-plan-progress");
  expect(prepared.map(({ payload }) => payload)).toContainEqual({
    phase: "context",
    processed: 120,
    total: 120,
    notLocal: 0,
  });

  await models.play([tree, byLetter]);
  const plan = await quorva.call("preview_sort", { files, prompt: "By letter", taskId: "letters" });
  expect(plan.sortingPlan.map(({ sourcePath }) => sourcePath).sort()).toEqual(
    names.map((name) => `${home}/in/${name}`).sort(),
  );
  expect(new Set(plan.newFolders)).toEqual(new Set(["Letters/A", "Letters/B", "Letters/C"]));
  const join = joinFeeds();
  const shown = quorva.events
    .filter(({ event }) => event === "sort-progress")
    .map(({ payload }) => join(payload as SortProgress));
  expect(shown.at(-1)).toMatchObject({ status: "done", filesProcessed: 120, skipped: 0 });
  const asShown = ({ file, targetFolder }: { file: string; targetFolder: string }): PlannedFile => ({
    file,
    target: targetFolder,
  });
  expect(shown.at(-1)!.feed).toEqual(plan.sortingPlan.map(asShown));

  const rows = [{ file: "Old/a letter.txt", targetFolder: "Letters/Old" }];
  await models.play([{ contains: "The old one apart", text: JSON.stringify({ sortingPlan: rows }) }]);
  const changed = await quorva.call("iterate_sort", {
    files,
    existingPlan: plan,
    iterationPrompt: "The old one apart",
  });
  expect(changed.sortingPlan).toMatchObject([{ sourcePath: `${home}/in/Old/a letter.txt` }]);
});

test("a stopped plan goes on where it was, and needs no second tree", async () => {
  const { models, quorva, files } = await startWithFiles(numbered(500));
  const request = { files, prompt: "By letter", taskId: "letters" };
  await models.play([tree, { contains: "CONTEXT: Batch 3 of", wait: "for ever" }, byLetter]);
  const stopped = quorva.call("preview_sort", request);
  const shown = () => quorva.events.map(({ payload }) => payload as SortProgress);
  while (!shown().some(({ filesProcessed }) => filesProcessed === 450)) await sleep(10);
  await quorva.call("cancel_sort_task", { taskId: "letters" });
  await expect(stopped).rejects.toBe("SORT_CANCELLED");

  await models.play([byLetter]);
  const asked = models.requests().length;
  const plan = await quorva.call("preview_sort", request);
  expect(plan.sortingPlan).toHaveLength(500);
  expect(models.requests()).toHaveLength(asked + 8);
});

test("what is asked before a plan can be stopped, and leaves the model free", async () => {
  const { home, models, quorva, files } = await startWithFiles(["Bill/1", "Bill/2", "Bills/1"]);
  await models.play([{ wait: "for ever", always: true }]);
  const taskId = "asked";
  const wish = { files, userPrompt: "By letter", taskId };
  for (const ask of [
    () => quorva.call("analyze_sort_settings", wish),
    () => quorva.call("analyze_prompt", wish),
    () => quorva.call("plan_sort_taxonomies", { files, prompt: "By letter", taskId }),
    () => quorva.call("preview_folder_consolidations", { basePath: `${home}/in`, taskId }),
  ]) {
    const before = models.requests().length;
    const answer = ask().catch((failure) => failure);
    while (models.requests().length === before) await sleep(10);
    await quorva.call("cancel_sort_task", { taskId });
    expect(await answer).toBe("Stopped");
    while (!models.requests().at(-1)!.closed) await sleep(10);
  }
});

test("whatever a model answers, a plan names only the given files and stays in their folder", async () => {
  const { models, quorva, files } = await startWithFiles(numbered(60));
  const hostile: ModelReply = {
    contains: "CONTEXT: Batch",
    always: true,
    compute: ({ text }) => {
      const folders = [
        "../../etc",
        "/etc",
        "Letters/../../etc",
        "",
        "Letters//A",
        "C:\\Windows",
        ".",
        "Letters/A",
      ];
      const lines = text.split("Files:\n")[1]!.split("\nSorting Prompt:")[0]!.split("\n");
      const rows = lines.map((line, n) => ({ file: JSON.parse(line).fileId, targetFolder: folders[n % 8] }));
      const invented = ["/etc/passwd", "../secret.txt", "diary.txt"].map((file) => ({
        file,
        targetFolder: "Letters",
      }));
      return JSON.stringify({ sortingPlan: [...rows, ...invented], leftInPlace: invented });
    },
  };
  await models.play([{ ...tree, always: true }, hostile]);
  const given = files.map(({ path }) => path).sort();
  for (const allowedFolders of [null, ["Letters", "Other"]]) {
    const plan = await quorva.call("preview_sort", { files, prompt: "By letter", allowedFolders });
    const rows = [...plan.sortingPlan, ...(plan.leftInPlace ?? [])];
    expect(rows.map(({ sourcePath }) => sourcePath).sort()).toEqual(given);
    const names = plan.sortingPlan.flatMap(({ targetFolder }) => targetFolder.split(/[/\\]/));
    expect(names.filter((name) => ["", ".", "..", "etc"].includes(name))).toEqual([]);
  }
});
