// Shows a plan as a card, or the safety stop in its place, and carries the person's changes into the card.
import { analytics } from "../../../analytics/analytics";
import type { TextKey } from "../../../text/tables";
import {
  cardOf,
  type Alternatives,
  type DateFormat,
  type Folder,
  type NewBlock,
  type Question,
  type SafetyLine,
  type OptionId,
} from "../../model/blocks";
import { kAgentQuestion } from "../../model/conversation";
import { say, Stopped, type Flow, type TurnContext } from "../../model/turn";
import { t } from "../../words/words";
import { Refusal, type Plan } from "./plan";
import {
  cancelWaiting,
  changeCard,
  dropConsents,
  livePlan,
  offerChoice,
  register,
  type LivePlan,
} from "./registry";
import { saysBusy } from "./steps";

// It takes the place of the conversation's cards that wait in or around its folder.
export function showCard(turn: TurnContext, plan: Plan, intro: string, isOverridden = false) {
  if (isOverridden) trackSafety(plan, "overridden");
  cancelWaiting(turn, plan.folder.path);
  const introId = turn.add({ kind: "text", text: intro });
  const card = {
    planId: crypto.randomUUID(),
    revision: 1,
    status: "ready",
    ...contentOf(plan, isOverridden),
  } as const;
  // Reactive state holds on to its first value for ever, so the tree comes second: it can be let go later.
  const block =
    plan.kind === "rename" ? { kind: "rename", rename: card } : { kind: "plan", plan: { ...card, tree: [] } };
  const blockId = turn.add(block as NewBlock);
  changeCard(turn, blockId, card);
  register({
    plan,
    blockId,
    introId,
    turn,
    isOverridden,
    ownSessions: new Set(),
    consents: {},
    isBusy: false,
  });
}

export type Alternative = Alternatives["options"][number] & { run: Flow };

export function showAlternatives(
  turn: TurnContext,
  folder: Folder,
  ways: Alternative[],
  anyway?: { label: string; run: Flow },
) {
  const options = ways.map(({ run: _, ...option }) => option);
  const override = anyway && { anyway: { label: anyway.label, hint: t("chatHome.sort.alt.anyway.hint") } };
  const blockId = turn.add({ kind: "alternatives", alternatives: { options, ...override } });
  const choose = async (turn: TurnContext, chosen: string) =>
    (chosen === "anyway" ? anyway : ways.find(({ id }) => id === chosen))?.run(turn);
  offerChoice(blockId, { folder, choose, isOfFiles: true });
}

// `after`: what is said below the safety card, in place of the usual words about the ways on.
export function showSafetyStop(
  turn: TurnContext,
  plan: Plan,
  ways: Alternative[],
  anyway: { label: string; run: Flow },
  after?: TextKey,
) {
  const { verdict, folder } = plan;
  trackSafety(plan, "tripped", { moving: plan.rows.length - plan.skipped.size });
  turn.add({ kind: "safety", safety: verdict.problem! });
  const lead = verdict.reasons[0] === "programFiles" ? "leadProgram" : "lead";
  const count = (["ways1", "ways2", "ways3"] as const)[Math.min(ways.length, 3) - 1];
  say(
    turn,
    t(after ?? `chatHome.sort.safety.after.${lead}`),
    count && t(`chatHome.sort.safety.after.${count}`),
  );
  showAlternatives(turn, folder, ways, anyway);
}

export function trackSafety(
  { kind, verdict }: Plan,
  what: "tripped" | "overridden" | "confirm_choice",
  facts = {},
) {
  const family = {
    sort: "",
    rename: "rename_",
    moves: "moves_",
    duplicates: "cleanup_",
    setAside: "cleanup_",
  }[kind];
  analytics.trackSort(`${family}safety_${what}`, {
    source: "chat_home",
    kind,
    reasons: verdict.reasons.join(","),
    ...facts,
  });
}

// Answers the id of the question's block.
export function ask(
  turn: TurnContext,
  folder: Folder,
  { prompt, options }: Pick<Question, "prompt" | "options">,
  choose: (turn: TurnContext, optionId: string) => Promise<unknown>,
): string {
  const shown = options.map(({ id, label, hint }) => ({ id, label, hint }));
  const question: Question = { questionId: crypto.randomUUID(), prompt, variant: "radio", options: shown };
  const blockId = turn.add({ kind: "question", question });
  offerChoice(blockId, { folder, choose });
  return blockId;
}

// What is pressed goes to the agent.
export function askToGoOn(turn: TurnContext, wish: string) {
  const prompt = t("chatHome.engine.sort.goOn");
  const options = [{ id: "a1", label: wish }];
  turn.add({ kind: "question", question: { questionId: kAgentQuestion, variant: "radio", prompt, options } });
}

// The rows for the preview tree; nothing when the plan is no longer live.
export function review(blockId: string) {
  const plan = livePlan(blockId)?.plan;
  return (
    plan && {
      items: plan.rows,
      sourceRoot: plan.folder.path,
      skipped: plan.skipped,
      knownFolders: plan.knownFolders,
      leaving: plan.leaving,
    }
  );
}

// Answers whether the ticks were taken.
export function setSkipped(blockId: string, keys: ReadonlySet<string>): boolean {
  const live = livePlan(blockId);
  if (!live || !canChange(live) || live.question) return false;
  replacePlan(live, live.plan.withSkipped(keys), 0);
  return true;
}

export function setDateFormat(live: LivePlan, format: DateFormat) {
  const plan = canChange(live) && live.plan.withDateFormat?.(format);
  if (plan) replacePlan(live, plan);
}

export async function toggleOption(turn: TurnContext, live: LivePlan, id: OptionId, on: boolean) {
  const option = cardOf(turn.get(live.blockId))?.options.find((option) => option.id === id);
  if (!option || option.on === on || !canChange(live) || saysBusy(turn, live.plan.folder.path)) return;
  const showRebuilding = (busy: boolean) => {
    live.isBusy = option.busy = busy;
    changeCard(turn, live.blockId, { rebuilding: busy });
  };
  dropConsents(live);
  changeCard(turn, live.blockId, { error: undefined });
  showRebuilding(true);
  try {
    const plan = await live.plan.withOption?.(turn, id, on, live.isOverridden);
    if (!plan || !livePlan(live.blockId)) return;
    renewIntro(live, plan);
    replacePlan(live, plan);
  } catch (failure) {
    if (failure instanceof Refusal) changeCard(turn, live.blockId, { error: failure.message });
    else if (!(failure instanceof Stopped)) throw failure;
  } finally {
    showRebuilding(false);
  }
}

function canChange({ isBusy, turn, blockId }: LivePlan): boolean {
  return !isBusy && cardOf(turn.get(blockId))?.status === "ready";
}

// Not after a tick: a sentence that grows would move the rows under the pointer.
function renewIntro({ turn, introId, isOverridden }: LivePlan, plan: Plan) {
  const block = turn.get(introId);
  if (block?.kind === "text" && plan.intro && !isOverridden) block.text = plan.intro();
}

function replacePlan(live: LivePlan, plan: Plan, revisions = 1) {
  live.plan = plan;
  dropConsents(live);
  const revision = cardOf(live.turn.get(live.blockId))!.revision + revisions;
  changeCard(live.turn, live.blockId, { ...contentOf(plan, live.isOverridden), revision });
}

function contentOf(plan: Plan, isOverridden: boolean) {
  return { ...plan.content(), safety: safetyLine(plan, isOverridden) };
}

function safetyLine({ kind, verdict: { problem, passed } }: Plan, isOverridden: boolean): SafetyLine {
  if (!problem) return { status: "passed", lead: t("chatHome.sort.safetyLine.passedLead"), text: passed };
  return {
    status: "warning",
    lead: t(`chatHome.sort.safetyLine.${isOverridden ? "overriddenLead" : "trippedLead"}`),
    text: t(`chatHome.sort.safetyLine.confirmFirst${kind === "rename" ? "Rename" : ""}`, {
      problem: problem.title,
    }),
  };
}
