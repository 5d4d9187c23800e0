// All who take part: the person, the program with its Space, its model, and Clio.
import { startFirm } from "../clio";
import { startModelServer } from "../modelServer";
import { byLetter } from "../sorting";
import { addSpace, moveTo, saveRule } from "../watchedFolder";
import type { Dice } from "../walk/dice";
import { Person } from "./person";

export type Story = Awaited<ReturnType<typeof startStory>>;

export async function startStory(dice: Dice) {
  const models = await startModelServer();
  await models.play([byLetter]);
  const firm = await startFirm({ endpoints: models.endpoints });
  await firm.connect();
  const { folder } = firm;
  const { call } = firm.quorva;
  for (const key of ["tos_accepted", "content_analysis_enabled"])
    await call("save_setting", { key, value: "true" });
  if (dice.roll() < 0.5) await call("save_setting", { key: "automation_include_subfolders", value: "true" });
  await call("save_llm_settings", { request: { strategy: "byok", openaiApiKey: "sk-1" } });

  const rename = { actionType: "RENAME", params: { pattern: "{file.stem} scanned" } };
  const ruleIds = [
    await saveRule(firm.quorva, ["csv"], { name: "Bills", actions: [moveTo("Bills")] }),
    await saveRule(firm.quorva, ["zip"], { name: "Backups", actions: [rename, moveTo("Backups")] }),
    await saveRule(firm.quorva, ["md"], { name: "Notes", actions: [rename] }),
  ];
  const space = await addSpace(firm.quorva, folder, { ruleIds, kgIngest: true });

  const story = {
    ...{ dice, models, firm, folder, ruleIds, spaceId: space.id },
    person: new Person(folder, dice),
    isOrderly: dice.roll() < 0.5, // The person undoes the newest run first.
    steps: [] as string[],
    refusals: [] as string[], // What the program has said when it did not do something.
    underWay: new Set<Promise<unknown>>(), // What was begun and may not have ended.
  };
  await trustAiStep(story);
  return story;
}

export const kAiStep = { enabled: true, prompt: "By first letter", autoApply: true };

// It files unasked once a person has approved what it does.
async function trustAiStep({ firm, folder, spaceId, person }: Story) {
  const { call } = firm.quorva;
  await call("set_ai_step_config", { spaceId, config: { ...kAiStep, autoApply: false } });
  const filePaths = [`${folder}/${person.receive("song.mp3")}`];
  const { runId } = await call("preview_rules_then_ai", { spaceId, filePaths });
  await call("apply_rules_then_ai", { runId });
  await call("set_ai_step_config", { spaceId, config: kAiStep });
}
