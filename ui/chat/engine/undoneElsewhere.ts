// What a chat offers to undo can also be put back in Activity, from a notice, or by the undo of an older sort. Then
// its cards must not go on saying that everything is in its new place, nor its list offer that again. Nor must they
// miss what came home after their undo. When the program ended before the end of a plan was stored, only Activity
// knows what has moved: its card takes that over, and can be undone as any other.
import type { HistoryEntry } from "../../generated/commands";
import { kDefaultPrompt } from "../../plan/sortPrompt";
import { keepLeftovers } from "../answers/undoResult";
import { cardOf, planKindOf, statusOfList, type Back, type ChatBlock, type Leftover } from "../model/blocks";
import { blocksOf } from "../model/conversation";
import { endOf, readSessions, sessionKind, timeOf } from "../model/sessions";
import type { Conversations } from "./conversations.svelte";

const isPartlyUndone = ({ status, undoneLeft }: Back & { status: string }) =>
  status === "undone" && Boolean(undoneLeft);

const openItems = (block: ChatBlock) =>
  block.kind === "undoList"
    ? block.undoList.items.filter(
        (item) => item.status === "ready" || item.status === "failed" || isPartlyUndone(item),
      )
    : [];

type Card = NonNullable<ReturnType<typeof cardOf>>;

const hasEntry = (card: Card) =>
  (card.status === "applied" || isPartlyUndone(card)) && Boolean(card.applied?.sessionId);

const isCutOff = ({ status, mayHaveMoved, begunAt, wasReadyAt }: Card) =>
  status === "failed" ? mayHaveMoved && begunAt : status === "stale" && wasReadyAt;
const endOfWaiting = ({ status, begunAt, wasReadyAt }: Card) =>
  (status === "failed" ? begunAt : wasReadyAt) ?? 0;

// A run of the folder, from before the restart.
function canBeRunOf(card: Card, session: HistoryEntry): boolean {
  const { folder, restartedAt = 0, request, status } = card;
  const [begunAt, kind] = [timeOf(session.createdAt), sessionKind(session)];
  if (session.folderPath !== folder?.path || kind === "undo" || kind === "rule") return false;
  if (begunAt < endOfWaiting(card) || begunAt > restartedAt) return false;
  if (status === "failed") return true;
  // It isn't known that "Apply" was pressed, and other pages sort that folder, too.
  const own = "tree" in card ? planKindOf(card) : "rename";
  const wish = request.instruction || (own === "sort" ? kDefaultPrompt : "");
  if (!wish) return kind === (own === "setAside" ? "moves" : own);
  return Boolean(session.prompt?.includes(wish.split("\n")[0]!)); // Later lines are changes of the plan.
}

export async function markUndone(conversations: Conversations) {
  const blocks = conversations.all.flatMap((conversation) => [...blocksOf(conversation)]);
  const all = blocks.map(cardOf).filter((card) => card !== undefined);
  const results = blocks.flatMap((block) =>
    block.kind === "undoResult" && block.undoResult.leftovers ? block.undoResult : [],
  );
  const cards = all.filter((card) => isCutOff(card) || hasEntry(card));
  const isAnyOpen = blocks.some((block) => openItems(block).length > 0);
  if (cards.length + results.length === 0 && !isAnyOpen) return;
  const sessions = new Map((await readSessions(100)).map((session) => [session.id, session]));

  if (takeOverCutOff(all, [...sessions.values()])) conversations.changed();
  for (const card of cards)
    if (hasEntry(card) && mark(card, sessions.get(card.applied!.sessionId))) conversations.changed();
  for (const block of blocks) {
    const changed = openItems(block).filter((item) => mark(item, sessions.get(item.sessionId)));
    if (block.kind !== "undoList" || changed.length === 0) continue;
    block.undoList.status = statusOfList(block.undoList);
    conversations.changed();
  }
  for (const result of results) {
    const { items } = result.leftovers!;
    const left = items.filter(isAway(sessions));
    if (left.length === items.length) continue;
    keepLeftovers(result, left);
    conversations.changed();
  }
}

// Of what an undo had left, as far as Activity tells.
const isAway =
  (sessions: ReadonlyMap<string, HistoryEntry>) =>
  ({ row }: Leftover): boolean => {
    const session = sessions.get(row?.sessionId ?? "");
    return !session || session.opsRestored + (session.copiesDeleted ?? 0) < session.opsTotal;
  };

// The newest first: one that has moved nothing has no entry, and must not take that of the next. Answers whether any
// has found its own.
function takeOverCutOff(cards: Card[], sessions: HistoryEntry[]): boolean {
  const taken = new Set(cards.map(({ applied }) => applied?.sessionId));
  const found = cards
    .filter(isCutOff)
    .sort((a, b) => endOfWaiting(b) - endOfWaiting(a))
    .filter((card) => {
      const session = sessions.findLast((session) => canBeRunOf(card, session) && !taken.has(session.id));
      if (!session) return false;
      taken.add(session.id);
      const { id: sessionId, fileCount, duplicatesSetAside, onlyRenamed } = session;
      const count = fileCount - ("duplicates" in card.request ? 0 : duplicatesSetAside);
      const applied = { sessionId, at: endOf(session), failed: 0, filesMoved: onlyRenamed ? 0 : count };
      Object.assign(card, { status: "applied", applied: { ...applied, renamed: onlyRenamed ? count : 0 } });
      delete card.mayHaveMoved;
      delete card.error;
      return true;
    });
  return found.length > 0;
}

// Answers whether that was news.
function mark(thing: Back & { status: string }, session: HistoryEntry | undefined): boolean {
  if (!session || session.reappliedAfterUndo) return false;
  const { status, opsTotal, opsRestored: restored, copiesDeleted = 0, namesKept } = session;
  const isUndone = status === "undone";
  const isKnown = restored + copiesDeleted === (thing.restored ?? 0) + (thing.copiesDeleted ?? 0);
  if (isKnown && (!isUndone || thing.status === "undone")) return false;
  const undoneLeft = Math.max(0, opsTotal - restored - copiesDeleted);
  // Then an undo that was cut off has been finished, as far as that was possible.
  const isFinished = isUndone || thing.restored !== undefined;
  Object.assign(
    thing,
    { restored, copiesDeleted, namesKept, undoneLeft },
    isUndone && { status: "undone" },
    isFinished && { error: undefined },
  );
  return true;
}
