// Waits until nothing happens any more.
import { expect } from "vitest";
import { waitForQueue } from "../../faults/uploading";
import type { Quorva } from "../quorva";
import { byLetter } from "../sorting";
import { settle } from "../watchedFolder";
import { kAiStep, type Story } from "./story";

export async function isWatcherIdle({ call }: Quorva) {
  const { queue_depth, currently_indexing } = await call("get_watcher_status", {});
  return queue_depth === 0 && currently_indexing === null;
}

// The model is well again, so whatever waits can be filed. What is filed may give others work, so that each has a
// turn until History stays as it is.
export async function untilQuiet({ underWay, firm, folder, models, spaceId }: Story) {
  const { quorva } = firm;
  await Promise.all(underWay);
  await models.play([byLetter]);
  const countRuns = async () => (await quorva.call("get_sort_history", { limit: 1 })).total;
  for (let runs = -1; runs !== (await countRuns());) {
    runs = await countRuns();
    await waitForQueue(quorva);
    await settle(quorva, folder);
    await quorva.call("set_ai_step_config", { spaceId, config: kAiStep });
    while ((await quorva.call("get_ai_step_status", { spaceId })).queued > 0) {
      await quorva.call("flush_ai_step_queue", { spaceId }).catch(expectNothingToDo);
    }
  }
}

// None of those that wait needs the model, or it is at work already.
function expectNothingToDo(refusal: unknown) {
  expect(refusal).toMatch(/^AI_STEP_NOT_RUN: (nothing_left|busy)$/);
}
