// What a pressed button of a card tells the engine. Nothing else can move a file.
import type { DateFormat, OptionId } from "./blocks";

type Plain =
  | `plan.${"apply" | "undo" | "reveal" | "cancel" | "rebuild"}`
  | `rename.${"apply" | "undo"}`
  | `rule.${"enable" | "edit"}`
  | "question.extra"
  | "alternative.anyway"
  | "undo.all"
  | "file.moveAllBack"
  | "error.retry";

export type CardPress =
  | { type: Plain }
  | { type: "plan.toggle"; option: OptionId; on: boolean }
  | { type: "rename.setDateFormat"; value: DateFormat }
  | { type: "question.answer" | "alternative.choose"; optionId: string }
  | { type: "undo.one"; sessionId: string }
  | { type: "undoResult.action"; id: "revealLeftovers" | "moveLeftoversBack" }
  | { type: "file.open" | "file.reveal" | "file.moveBack"; path: string };

export type CardAction = CardPress & { blockId: string };

export interface SinceAction {
  type: "since.sortNew" | "since.seeChanges" | "since.undo";
  itemId: string;
}

// It is over at once: the chat is not busy with it, and Stop does not end it.
export function isInstant(action: CardPress): boolean {
  if (action.type === "undoResult.action") return action.id === "revealLeftovers";
  return /^(?:file\.(?:open|reveal)|plan\.reveal|rule\.\w+)$/.test(action.type);
}

export function movesFiles(action: CardPress): boolean {
  if (action.type === "undoResult.action") return action.id === "moveLeftoversBack";
  return /^(?:(?:plan|rename)\.(?:apply|undo)|undo\.\w+|file\.move(?:All)?Back)$/.test(action.type);
}
