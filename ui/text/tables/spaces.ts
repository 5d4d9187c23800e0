import type { Texts } from "../texts";

export default {
  autoRunUndone: { en: "Undone — {count} file(s) restored" },
  autoRunUndoFailed: { en: "Undo failed: {error}" },
} satisfies Texts;
