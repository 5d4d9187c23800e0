import type { Texts } from "../form/texts";

export default {
  autoRunUndone: { en: "Undone — {count} file(s) restored" },
  autoRunUndoFailed: { en: "Undo failed: {error}" },
} satisfies Texts;
