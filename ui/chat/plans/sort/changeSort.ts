// The card of a sort waits, and the person wants some of it different: the plan that they see is changed, not made
// anew. What they tick or untick meanwhile stays so.
import { analytics } from "../../../analytics/analytics";
import { codeOf, lacksModel } from "../../../bridge/failure";
import { askForChange, changedRows, tellChange, withRows, type ShownPlan } from "../../../plan/planChange";
import type { ReviewRow, ScannedFile } from "../../../plan/planReview";
import { rowKey } from "../../../plan/planTree";
import { modelTrouble } from "../../../plan/recovery";
import { ai } from "../../../state/ai.svelte";
import { sentences } from "../../../text/language.svelte";
import { follow, say, Stopped, type TurnContext } from "../../model/turn";
import { t } from "../../words/words";
import { showCard } from "../live/cards";
import { Refusal } from "../live/plan";
import { livePlan } from "../live/registry";
import { withSteps } from "../live/steps";
import { readContents } from "./contents";
import { planFor, stopForSafety } from "./sortFlow";
import type { RowChange, SortPlan } from "./sortPlan";

const kNoEdits = { excluded: new Set<string>(), included: new Map<string, string>() };

// Answers false when it takes a new plan. `ownWords`: what the person wrote, when a model has retold it.
export async function changeSort(
  turn: TurnContext,
  blockId: string,
  wish: string,
  ownWords = wish,
): Promise<boolean> {
  const shown = sortAt(blockId);
  if (!shown || ai.lacksModel) return false;
  const { folder, sort, edits } = shown;
  const toChange: ShownPlan = {
    folder: folder.path,
    prompt: sort.instruction,
    files: sort.scan.files,
    byNames: sort.namesOnly,
    rows: shown.rows as SortPlan["kept"],
    skipped: shown.skipped,
    allowedFolders: sort.allowedFolders,
    strictFolders: true,
    lastChange: edits.lastChange?.wish,
  };
  let needsNewPlan = false;
  const again = (turn: TurnContext) => changeSort(turn, blockId, wish, ownWords);
  await withSteps(turn, folder, again, async (steps) => {
    const begin = () => steps.start("plan", t("sort.change.asking"));
    const read = (files: readonly ScannedFile[]) => {
      steps.drop("plan");
      return readContents(turn, steps, files).finally(begin);
    };
    begin();
    const words = [...new Set([wish, ownWords])].join("\n");
    const change = await follow(turn, askForChange(toChange, words, read)).catch((failure: unknown) => {
      if (failure instanceof Stopped) throw failure;
      if (!lacksModel(failure)) throw whyUnchanged(failure);
    });
    if (!change || change.newPlan) {
      needsNewPlan = true;
      steps.end("plan", t(change ? "sort.change.newPlan" : "aiSettings.noModel.title"));
      return steps.finish();
    }
    const live = livePlan(blockId);
    let now = sortAt(blockId);
    if (!live || !now) throw new Refusal(t("chatHome.sort.text.choiceStale"), "answer");
    const unticked = now.skipped;
    const isUntouched = (row: ReviewRow) => shown.skipped.has(rowKey(row)) === unticked.has(rowKey(row));

    const undone = change.undo ? edits.lastChange : undefined;
    if (undone) now = withoutChange(turn, now, undone);
    const { rows, leftOut } = changedRows(change, toChange);
    const changed = rows.filter(isUntouched);
    const told = (!undone || changed.length > 0) && tellChange(change, changed, toChange);
    const text = sentences([undone && t("sort.change.undone"), told]);
    const facts = { changed: changed.length, refused: change.refused.length, untold: change.untold };
    analytics.trackSort("plan_changed", { ...facts, undo: change.undo, source: "chat_home" });
    if (!undone && changed.length === 0) {
      steps.end("plan", t("sort.change.nothing"));
      steps.finish();
      return say(turn, text);
    }
    if (changed.length) {
      const instruction = [now.sort.instruction, wish].filter(Boolean).join("\n");
      now = withChange(turn, now, { wish, instruction, rows: changed, leftOut, edits: kNoEdits });
    }
    steps.end("plan", t("sort.change.done"));
    steps.check(now.verdict);
    const isTripped = now.safety.tripped && !live.isOverridden;
    steps.finish(isTripped);
    if (isTripped) await stopForSafety(turn, now);
    else showCard(turn, now, sentences([text, now.intro()]), live.isOverridden);
  });
  return !needsNewPlan;
}

// "Undo that", said right after a change. Answers false when there was none.
export function takeBackChange(turn: TurnContext, blockId: string): boolean {
  const live = livePlan(blockId);
  const now = sortAt(blockId);
  if (!live || !now?.edits.lastChange) return false;
  const plan = withoutChange(turn, now, now.edits.lastChange);
  showCard(turn, plan, sentences([t("sort.change.undone"), plan.intro()]), live.isOverridden);
  return true;
}

function sortAt(blockId: string): SortPlan | undefined {
  const plan = livePlan(blockId)?.plan;
  return plan?.kind === "sort" ? (plan as SortPlan) : undefined;
}

// What is taken back next is the change before it, and after the first one what has moved.
function withoutChange(turn: TurnContext, now: SortPlan, last: RowChange): SortPlan {
  const { sort, edits } = withChange(turn, now, last);
  return planFor(turn, sort, { ...edits, lastChange: last.earlier });
}

function withChange(turn: TurnContext, { sort, edits }: SortPlan, change: RowChange): SortPlan {
  const keys = new Set(change.rows.map(rowKey));
  const own = (key: string) => keys.has(key);
  const others = (key: string) => !keys.has(key);
  const lastChange = {
    wish: change.wish,
    instruction: sort.instruction,
    rows: sort.rows.filter((row) => own(rowKey(row))),
    leftOut: sort.leftOut,
    edits,
    earlier: edits.lastChange,
  };
  const changed = {
    ...sort,
    instruction: change.instruction,
    rows: withRows(sort.rows, change.rows),
    leftOut: new Set([...[...sort.leftOut].filter(others), ...[...change.leftOut].filter(own)]),
  };
  const { excluded, included } = change.edits;
  return planFor(turn, changed, {
    ...edits,
    excluded: new Set([...[...edits.excluded].filter(others), ...[...excluded].filter(own)]),
    included: new Map([
      ...[...edits.included].filter(([key]) => others(key)),
      ...[...included].filter(([key]) => own(key)),
    ]),
    lastChange,
  });
}

function whyUnchanged(failure: unknown): Refusal {
  const error = codeOf(failure) === "llm.unreadable" ? t("sort.change.unreadable") : modelTrouble(failure);
  return new Refusal(t("sort.change.failed", { error }));
}
