// The presses of one card, one at a time.
import type { CardPress } from "../../../chat/model/actions";
import { getChat, logFailure } from "./chat";

// Make it while the card starts.
export function senderFor(blockId: () => string) {
  const chat = getChat();
  let running = $state.raw<CardPress>();
  return {
    get running() {
      return running;
    },
    get isSending() {
      return running !== undefined;
    },
    async send(press: CardPress) {
      if (running) return;
      running = press;
      await logFailure(`action ${press.type}`, chat.act({ ...press, blockId: blockId() }));
      running = undefined;
    },
  };
}

export type Sender = ReturnType<typeof senderFor>;
