// What may happen in a story, each with its weight.
import { setTimeout as sleep } from "node:timers/promises";
import { enqueue, kSmith } from "../clio";
import type { ModelReply } from "../modelServer";
import type { Quorva } from "../quorva";
import { byLetter } from "../sorting";
import type { Dice } from "../walk/dice";
import { heard } from "../watchedFolder";
import { undo, undoableEntries } from "./history";
import { isWatcherIdle } from "./quiet";
import { kAiStep, type Story } from "./story";

type Table<Action> = Record<string, [weight: number, action: Action]>;

// Each answers which file it was.
const kDeedsOfPerson: Table<(story: Story) => string | undefined> = {
  "a file arrives": [12, ({ person }) => person.receive()],
  "the person writes into a file": [3, ({ person }) => person.edit()],
  "the person saves a file anew": [3, ({ person }) => person.replace()],
  "the person copies a file": [3, ({ person }) => person.copy()],
};

// What the program is asked for. It may still be at it when the next things happen.
const kCommands: Table<(story: Story, quorva: Quorva) => Promise<unknown>> = {
  "a sort": [
    4,
    ({ dice, folder, person }, { call }) => {
      const plan = some(dice, person.paths()).map((sourcePath) => {
        const targetFolder = dice.pick(["Sorted", "Sorted/Deep", "Bills", "L"]);
        return { file: sourcePath.split("/").at(-1)!, sourcePath, targetFolder };
      });
      return call("apply_sort", { plan, basePath: folder, prompt: "By hand" });
    },
  ],

  "a run of the rules": [
    3,
    ({ folder, person, ruleIds }, { call }) =>
      call("execute_rules", { ruleIds, filePaths: person.paths(), rootPath: folder }),
  ],

  "a run of rules, then AI": [
    2,
    async ({ dice, person, spaceId }, { call }) => {
      const filePaths = some(dice, person.paths());
      const { runId } = await call("preview_rules_then_ai", { spaceId, filePaths });
      await call("apply_rules_then_ai", { runId });
    },
  ],

  "the AI step files what waits": [3, ({ spaceId }, { call }) => call("flush_ai_step_queue", { spaceId })],

  "copies are set aside": [
    3,
    async ({ folder }, { call }) => {
      const { scanId, groups } = await call("scan_duplicates", { basePath: folder, taskId: "scan" });
      const selections = groups.map(({ id, keeperIndex }) => ({ groupId: id, keeperIndex }));
      await call("move_duplicates", { scanId, selections, taskId: "set aside" });
    },
  ],

  "an upload to Clio": [
    2,
    ({ dice, folder, person }, quorva) => {
      const file = dice.pick(person.files());
      return file ? enqueue(quorva, folder, { [file]: kSmith }) : Promise.resolve();
    },
  ],

  "an undo": [
    4,
    async ({ dice, isOrderly }, quorva) => {
      const entries = await undoableEntries(quorva);
      const entry = isOrderly ? entries[0] : dice.pick(entries);
      if (entry) await undo(quorva, entry);
    },
  ],

  "a reading": [2, ({ folder }, { call }) => call("ingest_directory", { directory: folder, deviceId: "d" })],
};

const kModels: Record<string, ModelReply[]> = {
  "is well": [byLetter],
  "is slow": [
    { ...byLetter, wait: 700 },
    { wait: 700, always: true },
  ],
  "is overloaded": [{ status: 503, always: true }],
  "hangs up": [{ end: "reset", always: true }],
  "talks nonsense": [{ text: "I would rather write a poem.", always: true }],
};

const kTurns: Table<(story: Story) => Promise<unknown>> = {
  "the model changes": [
    3,
    async ({ dice, models, steps }) => {
      const how = dice.pick(Object.keys(kModels));
      steps.push(`  it ${how}`);
      await models.play(kModels[how]!);
    },
  ],

  "the AI step is turned on again": [
    1,
    ({ firm, spaceId }) => firm.quorva.call("set_ai_step_config", { spaceId, config: kAiStep }),
  ],

  "the watcher catches up": [
    2,
    async ({ firm }) => {
      while (!(await isWatcherIdle(firm.quorva))) await sleep(20);
    },
  ],

  "a kill": [1, killAndStart],

  "a kill as something is filed": [
    1,
    async (story) => {
      const { quorva } = story.firm;
      const filed = () => heard(quorva, "watcher-automation-ran").length;
      const before = filed();
      while (filed() === before && !(await isWatcherIdle(quorva))) await sleep(20);
      await killAndStart(story);
    },
  ],
};

async function killAndStart({ firm, underWay }: Story) {
  await firm.startAgain();
  await Promise.all(underWay);
}

const some = (dice: Dice, files: string[]) => files.filter(() => dice.roll() < 0.3);

export async function takeStep(story: Story) {
  const { dice, steps } = story;
  const all = { ...kDeedsOfPerson, ...kCommands, ...kTurns };
  const name = dice.pick(Object.keys(all), (name) => all[name]![0]);
  if (name in kDeedsOfPerson) {
    const file = unlessGone(() => kDeedsOfPerson[name]![1](story));
    if (file) steps.push(`${name}: ${file}`);
    return;
  }
  steps.push(name);
  if (name in kTurns) return kTurns[name]![1](story);
  const end = begin(story, name, kCommands[name]![1]);
  if (dice.roll() < 0.5) await end;
}

// The program may take a file elsewhere right before the person opens it.
function unlessGone<Result>(deed: () => Result) {
  try {
    return deed();
  } catch (failure) {
    if ((failure as NodeJS.ErrnoException).code !== "ENOENT") throw failure;
    return undefined;
  }
}

// Ends with its answer, or with the program.
function begin(story: Story, name: string, command: (story: Story, quorva: Quorva) => Promise<unknown>) {
  const { steps, refusals, underWay, firm } = story;
  const answer = command(story, firm.quorva).catch((refusal) => {
    refusals.push(refusal.message ?? refusal);
    steps.push(`  ${name} was refused: ${refusals.at(-1)}`);
  });
  const end = Promise.race([answer, firm.quorva.ended]).then(() => void underWay.delete(end));
  underWay.add(end);
  return end;
}
