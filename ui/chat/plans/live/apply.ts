// From a pressed "Apply" to the outcome on the card: the one chain of guards and questions that all five kinds of
// plan go through. After each answer it runs again from its beginning.
import { call } from "../../../bridge/bridge";
import { rowKey } from "../../../plan/planTree";
import { sayFailure } from "../../../text/say";
import type { HistoryEntry } from "../../../generated/commands";
import { cardOf, type PlanKind } from "../../model/blocks";
import { overlap } from "../../model/folders";
import { endOf, readSessions, timeOf } from "../../model/sessions";
import { say, untilStopped, type TurnContext } from "../../model/turn";
import { t } from "../../words/words";
import { ask, askToGoOn, trackSafety } from "./cards";
import { keptRows, type ApplyRun, type Confirmation, type Outcome, type Plan } from "./plan";
import {
  changeCard,
  dropConsents,
  invalidate,
  livePlan,
  rememberUnticked,
  retire,
  untickedIn,
  type LivePlan,
} from "./registry";
import { saysBusy } from "./steps";

export async function applyCard(turn: TurnContext, live: LivePlan) {
  const { plan, blockId } = live;
  const status = cardOf(turn.get(blockId))?.status;
  if (live.isBusy || (status !== "ready" && status !== "failed")) return;
  if (live.question) dropConsents(live); // Pressed again in place of an answer: then it is asked again.
  if (saysBusy(turn, plan.folder.path)) return;
  if (keptRows(plan.rows, plan.skipped).length === 0)
    return say(turn, t("chatHome.sort.error.noFilesSelected"));

  live.isBusy = true; // No tick and no option changes the plan from here on.
  try {
    const objection = await untilStopped(turn, findObjection(live));
    // A newer message or another apply may have come meanwhile.
    if (livePlan(blockId) !== live || saysBusy(turn, plan.folder.path)) return;
    if (objection === "changed") return await show(turn, live, changedSince(plan));
    if (objection) return confirm(turn, live, objection);
    await show(turn, live, await carryOut(turn, live));
  } finally {
    live.isBusy = false;
  }
}

export function changedSince({ folder }: Pick<Plan, "folder">): Outcome {
  return { status: "stale", text: t("chatHome.sort.text.changedSince", { folder: folder.name }) };
}

async function findObjection({ plan, consents, ownSessions }: LivePlan) {
  if ((await changesSinceScan(plan)).some(({ id }) => !ownSessions.has(id))) return "changed";
  if (plan.verdict.problem && !consents.anyway) return overrideQuestion(plan);
  return plan.nextQuestion?.(consents);
}

const kPage = 100; // Entries of Activity.

// When Activity cannot be read, nothing counts as changed: the core checks each file as it moves it.
async function changesSinceScan({ folder, scannedAt }: Plan): Promise<HistoryEntry[]> {
  const sessions: HistoryEntry[] = [];
  while (sessions.length < 3 * kPage) {
    const page = await readSessions(kPage, sessions.length).catch(() => []);
    sessions.push(...page);
    if (page.length < kPage || timeOf(page.at(-1)!.createdAt) < scannedAt) break;
  }
  const isLater = (session: HistoryEntry) => Math.max(endOf(session), timeOf(session.undoneAt)) >= scannedAt;
  return sessions.filter((session) => overlap(session.folderPath, folder.path) && isLater(session));
}

const kOverrides = {
  sort: { wording: "", apply: "apply" },
  rename: { wording: "Rename", apply: "rename" },
  moves: { wording: "Moves", apply: "moves" },
  duplicates: { wording: "Cleanup", apply: "cleanup" },
  setAside: { wording: "Cleanup", apply: "cleanup" },
} as const satisfies Record<PlanKind, object>;

function overrideQuestion(plan: Plan): Confirmation {
  const { wording, apply } = kOverrides[plan.kind];
  return {
    prompt: t(`chatHome.sort.confirm.prompt${wording}`, { problem: plan.verdict.problem!.title }),
    options: [
      { id: "apply", label: t(`chatHome.sort.confirm.${apply}`), gives: { anyway: true } },
      { id: "cancel", label: t(`chatHome.sort.confirm.cancel${wording}`) },
    ],
    track: (choice) => trackSafety(plan, "confirm_choice", { choice }),
  };
}

function confirm(turn: TurnContext, live: LivePlan, confirmation: Confirmation) {
  live.question = ask(turn, live.plan.folder, confirmation, async (turn, choice) => {
    live.question = undefined;
    confirmation.track(choice);
    const consent = confirmation.options.find(({ id }) => id === choice)?.gives;
    // A "no" takes back what was agreed before it, so that the next Apply asks everything again.
    live.consents = consent ? { ...live.consents, ...consent } : {};
    if (consent) await applyCard(turn, live);
  });
}

async function carryOut(turn: TurnContext, live: LivePlan): Promise<Outcome> {
  const { plan, blockId, consents } = live;
  const total = keptRows(plan.rows, plan.skipped).length;
  const showProgress: ApplyRun["showProgress"] = (progress) => {
    if (!turn.signal.aborted) changeCard(turn, blockId, { progress });
  };
  const showStop = () => changeCard(turn, blockId, { progress: { phase: "putBack", done: 0, total } });
  turn.signal.addEventListener("abort", showStop, { once: true });
  const unticked = untickedIn(turn.conversation.id, plan.folder.path);
  changeCard(turn, blockId, {
    status: "applying",
    begunAt: Date.now(),
    error: undefined,
    progress: { phase: "move", done: 0, total },
  });
  invalidate(plan.folder.path, live);
  turn.noteMoving(plan.folder.path);
  const outcome = await plan.apply({ turn, consents, showProgress }).catch(
    // Whatever it was, the card does not stay at "Working".
    (failure): Outcome => ({
      status: "stale",
      mayHaveMoved: true,
      text: t("chatHome.sort.error.applyFailed", { error: sayFailure(failure) }),
    }),
  );
  turn.signal.removeEventListener("abort", showStop);
  invalidate(plan.folder.path, live);
  if (outcome.status === "ready" || outcome.status === "failed") {
    // Every file is back where the person unticked it.
    rememberUnticked(turn.conversation.id, plan.folder.path, unticked);
    for (const { id } of await changesSinceScan(plan)) live.ownSessions.add(id);
  }
  return outcome;
}

// What the card lists once its plan is applied: only what has moved. When it can't be told for sure which files those
// are, all of the plan.
async function contentAfter(plan: Plan, outcome: Outcome) {
  if (outcome.status !== "applied" || !outcome.stayed || !outcome.applied.sessionId) return undefined;
  try {
    const { operations } = await call("get_session_details", { sessionId: outcome.applied.sessionId });
    const moved = new Set(operations.map(({ sourcePath }) => sourcePath));
    const staying = keptRows(plan.rows, plan.skipped)
      .map(rowKey)
      .filter((key) => !moved.has(key));
    if (staying.length !== outcome.stayed) return undefined;
    return (plan.without?.(staying) ?? plan.withSkipped(new Set([...plan.skipped, ...staying]))).content();
  } catch (failure) {
    console.warn("[chat-home] the card shows the plan, not what has moved:", failure);
    return undefined;
  }
}

async function show(turn: TurnContext, live: LivePlan, outcome: Outcome) {
  const content = await contentAfter(live.plan, outcome);
  const { status } = outcome;
  changeCard(turn, live.blockId, { status, progress: undefined });
  if (outcome.status === "failed") return changeCard(turn, live.blockId, { error: outcome.error });
  if (outcome.status === "stale") retire(live, { mayHaveMoved: outcome.mayHaveMoved ?? false });
  if (outcome.status === "applied")
    retire(live, {
      ...content,
      applied: { ...outcome.applied, at: Date.now() },
      reveal: outcome.reveal,
    });
  const isUndoElsewhere = outcome.status === "applied" && !outcome.applied.sessionId;
  say(turn, outcome.text, isUndoElsewhere && t("chatHome.sort.applied.undoInActivity"));
  if (outcome.status === "ready" && outcome.question) confirm(turn, live, outcome.question);
  const next = outcome.status === "applied" && cardOf(turn.get(live.blockId))?.next;
  if (next) askToGoOn(turn, next);
}
