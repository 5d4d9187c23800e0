// A folder that the real program watches, with a rule that files PDFs and texts under "Filed".
import { mkdirSync, readdirSync, rmSync, statSync, writeFileSync } from "node:fs";
import { expect } from "vitest";
import type { Commands, Events, Space } from "../../ui/generated/commands";
import { makeHome, startQuorva, type Quorva } from "./quorva";

type Rule = Commands["create_rule"]["args"]["rule"];

export const moveTo = (destination: string) => ({ actionType: "MOVE", params: { destination } });

export async function saveRule(quorva: Quorva, extensions: string[], more: Partial<Rule>) {
  const conditions = { conditions: [{ field: "file.extension", comparator: "in", value: extensions }] };
  const rule = { name: "File it", enabled: true, conditions, ...more };
  return (await quorva.call("create_rule", { rule })).rule.id!;
}

export async function addSpace(quorva: Quorva, folderPath: string, more: Partial<Space>) {
  const space = await quorva.call("create_space", { name: "Inbox", folderPath, prompt: "" });
  return quorva.call("update_space", { space: { ...space, autoRunOnChange: true, ...more } });
}

export const heard = <Name extends keyof Events>(quorva: Quorva, name: Name) =>
  quorva.events.filter(({ event }) => event === name).map(({ payload }) => payload as Events[Name]);

export const filesIn = (folder: string) =>
  readdirSync(folder, { recursive: true, encoding: "utf8" })
    .filter((path) => statSync(`${folder}/${path}`, { throwIfNoEntry: false })?.isFile())
    .sort();

let marks = 0;

// Returns when all that has happened in the folder so far was looked at: events keep their order.
export async function settle(quorva: Quorva, folder: string) {
  const mark = `${folder}/mark ${++marks}`;
  writeFileSync(mark, "x");
  await expect.poll(() => heard(quorva, "watcher-rules-ran").some(({ path }) => path === mark)).toBe(true);
  rmSync(mark);
}

export async function startWatching(
  options: Parameters<typeof startQuorva>[1] = {},
  before = (_: string) => {},
) {
  const home = makeHome();
  const folder = `${home}/Inbox`;
  mkdirSync(folder);
  before(folder);
  const quorva = await startQuorva(home, options);
  const ruleId = await saveRule(quorva, ["pdf", "txt"], { actions: [moveTo("Filed")] });
  const space = await addSpace(quorva, folder, { ruleIds: [ruleId] });
  return {
    ...{ home, folder, quorva, ruleId, space },
    files: () => filesIn(folder),
    settled: async () => (await settle(quorva, folder), filesIn(folder)),
    status: () => quorva.call("get_watcher_status", {}),
  };
}
