// What can still be pressed: the plans behind the cards that wait, and the choices of questions and alternatives.
// They live in memory only, outside the reactive state: a plan may have ten thousand rows.
import { cardOf, type CardState, type Folder } from "../../model/blocks";
import { readyCards } from "../../model/conversation";
import { overlap } from "../../model/folders";
import type { TurnContext } from "../../model/turn";
import type { Consents, Plan } from "./plan";

export interface LivePlan {
  plan: Plan;
  readonly blockId: string;
  readonly introId: string; // The text above the card.
  readonly turn: TurnContext; // The way to its conversation.
  readonly isOverridden: boolean; // The person has passed the safety check.
  readonly ownSessions: Set<string>; // Entries of Activity that an apply left which was put back.
  consents: Consents;
  isBusy: boolean;
  question?: string | undefined; // The block that asks for a consent.
}

interface Choice {
  folder: Folder;
  isOfFiles?: boolean; // Made from where they lay.
  choose(turn: TurnContext, optionId: string): Promise<unknown>;
}

const kMost = 12; // Of plans, and of choices.

// All by the id of their block, the oldest first.
const plans = new Map<string, LivePlan>();
const choices = new Map<string, Choice>();

// Files that the person unticked, by conversation and folder: they stay out of the next plan too.
const unticked = new Map<string, Map<string, ReadonlySet<string>>>();

export function livePlan(blockId: string): LivePlan | undefined {
  return plans.get(blockId);
}

export function register(live: LivePlan) {
  plans.set(live.blockId, live);
  const oldest = plans.size > kMost && [...plans.values()].find(({ isBusy }) => !isBusy);
  if (oldest) retire(oldest, { status: "stale" });
}

export function retire(live: LivePlan, state: Partial<CardState>) {
  plans.delete(live.blockId);
  dropConsents(live);
  changeCard(live.turn, live.blockId, state);
}

export function dropConsents(live: LivePlan) {
  live.consents = {};
  if (!live.question) return;
  choices.delete(live.question);
  live.turn.update(live.question, "question", (question) => (question.answerId ??= "retired"));
  live.question = undefined;
}

export function changeCard(turn: TurnContext, blockId: string, state: Partial<CardState>) {
  for (const kind of ["plan", "rename"] as const)
    turn.update(blockId, kind, (card) => Object.assign(card, state));
}

export function cancelCard(turn: TurnContext, blockId: string, { replaced = true } = {}) {
  const live = plans.get(blockId);
  const state = { status: "cancelled", replaced } as const;
  if (live) retire(live, state);
  else changeCard(turn, blockId, state);
  // The newer card shows where things go, and a tree may hold hundreds of folders.
  if (replaced) turn.update(blockId, "plan", (card) => (card.tree = []));
}

// A newer plan takes the place of the conversation's cards that wait in or around its folder.
export function cancelWaiting(turn: TurnContext, path: string) {
  for (const block of readyCards(turn.conversation))
    if (overlap(cardOf(block)!.folder?.path ?? path, path)) cancelCard(turn, block.id);
}

// Files have moved there: whatever was planned in or around the path is out of date.
export function invalidate(path: string, except?: LivePlan) {
  for (const live of plans.values()) {
    const isMoving = cardOf(live.turn.get(live.blockId))?.status === "applying";
    if (live !== except && !isMoving && overlap(live.plan.folder.path, path))
      retire(live, { status: "stale" });
  }
  for (const [blockId, { folder, isOfFiles }] of choices)
    if (isOfFiles && overlap(folder.path, path)) choices.delete(blockId);
  for (const byFolder of unticked.values()) {
    for (const folder of byFolder.keys()) if (overlap(folder, path)) byFolder.delete(folder);
  }
}

export function offerChoice(blockId: string, choice: Choice) {
  choices.set(blockId, choice);
  if (choices.size > kMost) choices.delete(choices.keys().next().value!);
}

export function choiceOf(blockId: string): Choice | undefined {
  return choices.get(blockId);
}

export function forgetChoice(blockId: string) {
  choices.delete(blockId);
}

export function untickedIn(conversationId: string, folder: string): ReadonlySet<string> {
  return unticked.get(conversationId)?.get(folder) ?? new Set();
}

export function rememberUnticked(conversationId: string, folder: string, keys: ReadonlySet<string>) {
  unticked.set(conversationId, (unticked.get(conversationId) ?? new Map()).set(folder, keys));
}
