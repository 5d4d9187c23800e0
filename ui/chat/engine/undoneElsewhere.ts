// What a chat offers to undo can also be put back in Activity, from a notice, or by the undo of an older sort. Then
// its cards must not go on saying that everything is in its new place, nor its list offer that again.
import type { HistoryEntry } from "../../generated/commands";
import { cardOf, statusOfList, type Back, type ChatBlock } from "../model/blocks";
import { blocksOf } from "../model/conversation";
import { readSessions } from "../model/sessions";
import type { Conversations } from "./conversations.svelte";

const openItems = (block: ChatBlock) =>
  block.kind === "undoList"
    ? block.undoList.items.filter(({ status }) => status === "ready" || status === "failed")
    : [];

export async function markUndone(conversations: Conversations) {
  const blocks = conversations.all.flatMap((conversation) => [...blocksOf(conversation)]);
  const cards = blocks
    .map(cardOf)
    .filter((card) => card?.status === "applied" && card.applied?.sessionId)
    .map((card) => card!);
  if (cards.length === 0 && !blocks.some((block) => openItems(block).length > 0)) return;
  const sessions = new Map((await readSessions(100)).map((session) => [session.id, session]));

  for (const card of cards)
    if (card.status === "applied" && mark(card, sessions.get(card.applied!.sessionId)))
      conversations.changed();
  for (const block of blocks) {
    const changed = openItems(block).filter((item) => mark(item, sessions.get(item.sessionId)));
    if (block.kind !== "undoList" || changed.length === 0) continue;
    block.undoList.status = statusOfList(block.undoList);
    conversations.changed();
  }
}

// Answers whether that was news.
function mark(thing: Back & { status: string }, session: HistoryEntry | undefined): boolean {
  if (!session || session.reappliedAfterUndo) return false;
  const { status, opsTotal, opsRestored: restored, copiesDeleted = 0 } = session;
  const isUndone = status === "undone";
  if (!isUndone && restored + copiesDeleted === (thing.restored ?? 0) + (thing.copiesDeleted ?? 0))
    return false;
  const undoneLeft = Math.max(0, opsTotal - restored - copiesDeleted);
  Object.assign(thing, { restored, copiesDeleted, undoneLeft }, isUndone && { status: "undone" });
  return true;
}
