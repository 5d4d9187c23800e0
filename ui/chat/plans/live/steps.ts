// The card that shows what a flow is doing, and the frame in which every flow that makes a plan runs.
import { nameOf } from "../../../lib/paths";
import { say as sayPhrase } from "../../../text/say";
import type { Folder, Steps, StepStatus } from "../../model/blocks";
import { say, sayError, Stopped, type Flow, type TurnContext } from "../../model/turn";
import { protectionOf } from "../../safety/protectedFolders";
import type { Verdict } from "../../safety/verdicts";
import { t } from "../../words/words";
import { Refusal } from "./plan";

type StepKey = "scan" | "wish" | "dups" | "read" | "dates" | "plan" | "check" | "stopped";

const kAskModels: readonly StepKey[] = ["wish", "plan"];
const kPause = 300; // Milliseconds between two texts of a step's progress.

export class StepsCard {
  readonly notes: string[] = []; // They are said when the steps end.

  readonly #turn: TurnContext | undefined;
  readonly #steps = new Map<StepKey, Steps["steps"][number]>();
  #blockId: string | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #isOver = false;

  // Without a turn it shows nothing.
  constructor(turn?: TurnContext) {
    this.#turn = turn;
  }

  start(key: StepKey, text: string) {
    this.end(key, text, "running");
  }

  progress(key: StepKey, text: string) {
    if (this.#steps.get(key)?.status !== "running") return;
    this.#steps.set(key, { text, status: "running" });
    this.#timer ??= setTimeout(() => this.#write(), kPause);
  }

  end(key: StepKey, text: string, status: StepStatus = "done") {
    this.#steps.set(key, { text, status });
    this.#write();
  }

  drop(key: StepKey) {
    this.#steps.delete(key);
    this.#write();
  }

  // The last step of every flow.
  check({ reasons }: Verdict, whenFine = t("chatHome.sort.step.check.none")) {
    if (reasons.length === 0) return this.end("check", whenFine);
    this.end("check", t("chatHome.sort.step.check.found", { count: reasons.length }), "warn");
  }

  // `isTripped`: the safety check stopped the flow.
  finish(isTripped = false) {
    this.#close(isTripped ? { status: "stopped", stopReason: "safety" } : { status: "done" }, {
      status: "done",
    });
    for (const note of this.notes.splice(0)) if (this.#turn) say(this.#turn, note);
  }

  // An answer took the place of the plan. The step that was running for it is not told as done.
  leave() {
    const begun = [...this.#steps].filter(([, { status }]) => status === "running");
    if (begun.length < this.#steps.size) for (const [key] of begun) this.#steps.delete(key);
    this.finish();
  }

  stop() {
    const stopped = { text: t("chatHome.sort.step.stopped"), status: "warn" } as const;
    if (![...this.#steps.values()].some(({ status }) => status === "running"))
      this.#steps.set("stopped", stopped);
    this.#close({ status: "stopped", stopReason: "user" }, stopped);
  }

  fail() {
    this.#close({ status: "failed" }, { status: "failed" });
  }

  #close(end: Partial<Steps>, running: Partial<Steps["steps"][number]>) {
    for (const step of this.#steps.values()) if (step.status === "running") Object.assign(step, running);
    this.#write({ ...end, finishedAt: Date.now() });
    this.#isOver = true;
  }

  #write(end: Partial<Steps> = {}) {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    if (!this.#turn || this.#isOver || (!this.#blockId && this.#steps.size === 0)) return;
    const steps = [...this.#steps].map(([key, step]) => ({ ...step, asksModel: kAskModels.includes(key) }));
    this.#blockId ??= this.#turn.add({
      kind: "steps",
      steps: { status: "running", startedAt: Date.now(), steps },
    });
    this.#turn.update(this.#blockId, "steps", (card) => Object.assign(card, end, { steps }));
  }
}

// Runs the steps in a folder that may be worked in. A Refusal and a stop end the card, and are told.
export async function withSteps(
  turn: TurnContext,
  folder: Folder,
  again: Flow,
  run: (steps: StepsCard) => Promise<void>,
) {
  const protection = protectionOf(folder.path, turn.home);
  if (protection) {
    const reason = sayPhrase("", { code: protection, facts: {} });
    return sayError(turn, t("core.set_aside.protected", { folder: folder.name, reason }));
  }
  if (saysBusy(turn, folder.path)) return;
  const steps = new StepsCard(turn);
  try {
    await run(steps);
  } catch (failure) {
    if (failure instanceof Stopped || turn.signal.aborted) return steps.stop();
    if (failure instanceof Refusal && failure.kind === "answer") {
      steps.leave();
      return say(turn, failure.message);
    }
    steps.fail();
    if (!(failure instanceof Refusal)) throw failure;
    sayError(turn, failure.message, failure.kind === "retry" ? again : undefined);
  }
}

// Whether another turn is moving files there; the person is told then.
export function saysBusy(turn: TurnContext, path: string): boolean {
  const busy = turn.movingIn(path);
  if (busy) say(turn, t("chatHome.engine.sort.busyFolder", { folder: nameOf(busy) }));
  return busy !== undefined;
}
