// What a chat offers to undo can also be put back in Activity, from a notice, or by the undo of an older sort. Then
// its cards must not go on saying that everything is in its new place, nor its list offer that again. Nor must they
// miss what came home after their undo. Of a plan that ended with the program only Activity knows what has moved: its
// card takes that over, and can be undone as any other.
import type { HistoryEntry } from "../../generated/commands";
import { cardOf, statusOfList, type Back, type ChatBlock, type Folder } from "../model/blocks";
import { blocksOf } from "../model/conversation";
import { endOf, readSessions, timeOf } from "../model/sessions";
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
const endOfWaiting = ({ begunAt, wasReadyAt }: Card) => begunAt ?? wasReadyAt ?? 0;

export async function markUndone(conversations: Conversations) {
  const blocks = conversations.all.flatMap((conversation) => [...blocksOf(conversation)]);
  const cards = blocks
    .map(cardOf)
    .filter((card) => card !== undefined)
    .filter((card) => isCutOff(card) || hasEntry(card));
  if (cards.length === 0 && !blocks.some((block) => openItems(block).length > 0)) return;
  const sessions = new Map((await readSessions(100)).map((session) => [session.id, session]));

  if (takeOverCutOff(cards, [...sessions.values()])) conversations.changed();
  for (const card of cards)
    if (hasEntry(card) && mark(card, sessions.get(card.applied!.sessionId))) conversations.changed();
  for (const block of blocks) {
    const changed = openItems(block).filter((item) => mark(item, sessions.get(item.sessionId)));
    if (block.kind !== "undoList" || changed.length === 0) continue;
    block.undoList.status = statusOfList(block.undoList);
    conversations.changed();
  }
}

// The newest first: one that has moved nothing has no entry, and must not take that of the next. Answers whether any
// has found its own.
function takeOverCutOff(cards: Card[], sessions: HistoryEntry[]): boolean {
  const taken = new Set(cards.map(({ applied }) => applied?.sessionId));
  const found = cards
    .filter(isCutOff)
    .sort((a, b) => endOfWaiting(b) - endOfWaiting(a))
    .filter((card) => {
      const folder: Folder | undefined = card.folder;
      const session = sessions.findLast(
        (session) =>
          session.wasCutOff &&
          session.folderPath === folder?.path &&
          timeOf(session.createdAt) >= endOfWaiting(card) &&
          (card.status === "failed" || session.prompt?.includes(card.request.instruction)) &&
          !taken.has(session.id),
      );
      if (!session) return false;
      taken.add(session.id);
      const { id: sessionId, fileCount, duplicatesSetAside, onlyRenamed } = session;
      const count = fileCount - duplicatesSetAside;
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
  // Then an undo that was cut off has been finished.
  const settled = isUndone && { status: "undone", error: undefined };
  Object.assign(thing, { restored, copiesDeleted, namesKept, undoneLeft }, settled);
  return true;
}
