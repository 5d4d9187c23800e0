// What a card has moved can also be put back in Activity, or from a notice. Then the card must not go on saying that
// everything is in its new place.
import { cardOf } from "../model/blocks";
import { blocksOf } from "../model/conversation";
import { readSessions } from "../model/sessions";
import type { Conversations } from "./conversations.svelte";

export async function markUndone(conversations: Conversations) {
  const cards = conversations.all.flatMap((conversation) => [...blocksOf(conversation)].map(cardOf));
  const applied = cards.filter((card) => card?.status === "applied" && card.applied?.sessionId);
  if (applied.length === 0) return;
  const sessions = new Map((await readSessions(100)).map((session) => [session.id, session]));
  for (const card of applied) {
    const session = sessions.get(card!.applied!.sessionId);
    if (card!.status !== "applied" || session?.status !== "undone" || session.reappliedAfterUndo) continue;
    const undoneLeft = Math.max(0, session.opsTotal - session.opsRestored);
    Object.assign(card!, { status: "undone", undoneLeft });
    conversations.changed();
  }
}
