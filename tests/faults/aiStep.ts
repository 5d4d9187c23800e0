// The folder of a scenario as a Space whose AI step is on. Its model puts each file into a folder with its first letter.
import { renameSync } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";
import { onTestFinished } from "vitest";
import { startModelServer } from "../program/modelServer";
import type { Quorva } from "../program/quorva";
import { byLetter } from "../program/sorting";

// One for all plays of a test, of which there are hundreds.
let modelHost: Promise<string> | undefined;

async function startModel() {
  onTestFinished(() => (modelHost = undefined));
  const models = await startModelServer();
  await models.play([byLetter]);
  return models.url("lmstudio");
}

export async function spaceWithAiStep(quorva: Quorva, folder: string, ruleIds: string[]) {
  const lmstudioHost = await (modelHost ??= startModel());
  await quorva.call("save_llm_settings", {
    request: { strategy: "lmstudio", lmstudioHost, lmstudioModel: "model" },
  });
  const space = await quorva.call("create_space", {
    name: "Papers",
    folderPath: folder,
    prompt: "",
    ruleIds,
  });
  const spaceId = space.id;
  const config = { enabled: true, prompt: "By first letter", refineRuleFolders: true };
  await quorva.call("set_ai_step_config", { spaceId, config });

  const preview = (files: string[]) =>
    quorva.call("preview_rules_then_ai", { spaceId, filePaths: files.map((file) => `${folder}/${file}`) });

  return {
    spaceId,
    preview,

    async trustAfterFiling(file: string) {
      await quorva.call("apply_rules_then_ai", { runId: (await preview([file])).runId });
      await quorva.call("set_ai_step_config", { spaceId, config: { ...config, autoApply: true } });
    },

    // They leave the folder and come again, unchanged. Answers when the watcher has queued them all.
    async queue(files: string[]) {
      const aside = (place: number) => `${folder}/../.aside ${place}`;
      files.forEach((file, place) => renameSync(`${folder}/${file}`, aside(place)));
      await quorva.call("update_space", { space: { ...space, autoRunOnChange: true } });
      files.forEach((file, place) => renameSync(aside(place), `${folder}/${file}`));
      while ((await quorva.call("get_ai_step_status", { spaceId })).queued < files.length) await sleep(50);
    },
  };
}
