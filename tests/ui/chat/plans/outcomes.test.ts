import { expect, test } from "vitest";
import { Failure } from "../../../../ui/bridge/failure";
import { failureOf } from "../../../../ui/chat/plans/live/outcomes";
import { applyPlan } from "../../../../ui/plan/applyPlan";
import { startCore } from "../../core";

const kWording = {
  failed: "chatHome.sort.error.applyFailed",
  forbidden: "chatHome.sort.error.permission",
} as const;

test("when the program goes away midway, files may have moved: nothing says that none has", async () => {
  const lost = new Failure({ error: "The connection to Quorva was lost.", isLost: true });
  expect(failureOf(lost, kWording)).toMatchObject({ status: "stale", mayHaveMoved: true });
  expect(failureOf(new Failure({ error: "Disk full" }), kWording)).toMatchObject({ status: "failed" });

  startCore();
  const loseAnswer = ({ id }: { id: string }) =>
    window.quorvaReceive!(JSON.stringify([{ id, error: lost.message, isLost: true }]));
  window.webkit = { messageHandlers: { quorva: { postMessage: loseAnswer } } };
  const sort = applyPlan({ folder: "/home/ann/In", prompt: "", plan: [], backupMode: "auto" });
  expect(await sort.result).toMatchObject({ kind: "failed", isPutBack: false });
});
