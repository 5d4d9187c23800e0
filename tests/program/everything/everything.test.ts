// One folder, and all that Quorva does with folders, at once. Files arrive and are edited in a watched Space; its
// rules and its AI step file them; somebody sorts, runs rules, sets copies aside, uploads to Clio, reads and undoes,
// often before the last thing has ended. The model is slow or fails, and the program is killed. When all is quiet
// again, the laws of laws.ts hold. Then History undoes everything, and they still do.
//
// What may happen is a table in actions.ts. A failure tells its seed and its steps:
//
//   SEED=17 RUNS=1 npm run test:everything   that story again; timing may still lead it elsewhere
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import { Dice } from "../walk/dice";
import { takeStep } from "./actions";
import { tellHistory } from "./history";
import * as laws from "./laws";
import { untilQuiet } from "./quiet";
import { startStory, type Story } from "./story";

const { SEED = 1, RUNS = 3, STEPS = 50 } = process.env;
const seeds = Array.from({ length: Number(RUNS) }, (_, place) => Number(SEED) + place);

async function live(story: Story) {
  while (story.steps.length < Number(STEPS)) {
    await takeStep(story);
    laws.nothingPanics(story);
    laws.everyRefusalHasItsReason(story);
    laws.nothingMovesInCircles(story);
  }
  await untilQuiet(story);
  laws.everyContentIsThereOnce(story);
  laws.whatIsArchivedIsInClioOnce(story);
  await laws.searchFindsEachFileWhereItLies(story);

  await laws.historyUndoesAllThatItLists(story);
  laws.everyContentIsThereOnce(story);
  await laws.everyFileIsWhereThePersonPutIt(story);
  const places = story.person.files();
  await untilQuiet(story);
  expect(story.person.files(), "what was undone stays").toEqual(places);
  await laws.searchFindsEachFileWhereItLies(story);
  laws.nothingPanics(story);
  laws.nothingMovesInCircles(story);
}

async function hangs() {
  await sleep(600_000, undefined, { ref: false });
  throw new Error("Something never ends.");
}

test.each(seeds)("everything at once, seed %i", { timeout: 0 }, async (seed) => {
  const story = await startStory(new Dice(seed));
  try {
    await Promise.race([live(story), hangs()]);
  } catch (failure) {
    const { quorva } = story.firm;
    const moves = await Promise.race([tellHistory(quorva, story.folder), quorva.ended]);
    const told = `SEED=${seed}\n${story.steps.join("\n")}\n\nHistory:\n${moves}`;
    throw new Error(`${told}\n\n${failure}`, { cause: failure });
  }
});
