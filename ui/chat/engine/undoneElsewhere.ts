// What a chat offers to undo can also be put back in Activity, from a notice, or by the undo of an older sort. Then
// its cards must not go on saying that everything is in its new place, nor its list offer that again.
import { cardOf, statusOfList, type ChatBlock } from "../model/blocks";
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
  const undone = (id: string | undefined) => {
    const session = sessions.get(id ?? "");
    return session?.status === "undone" && !session.reappliedAfterUndo ? session : undefined;
  };

  for (const card of cards) {
    const session = undone(card.applied!.sessionId);
    if (card.status !== "applied" || !session) continue;
    const undoneLeft = Math.max(0, session.opsTotal - session.opsRestored);
    Object.assign(card, { status: "undone", undoneLeft });
    conversations.changed();
  }
  for (const block of blocks) {
    const items = openItems(block).filter(({ sessionId }) => undone(sessionId));
    if (block.kind !== "undoList" || items.length === 0) continue;
    for (const item of items) {
      const { opsTotal, opsRestored } = undone(item.sessionId)!;
      Object.assign(item, { status: "undone", undoneLeft: Math.max(0, opsTotal - opsRestored) });
    }
    block.undoList.status = statusOfList(block.undoList);
    conversations.changed();
  }
}
