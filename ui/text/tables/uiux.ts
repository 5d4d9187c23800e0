import type { Texts } from "../texts";

export default {
  "nav.activity": { en: "Activity" },
  "sort.undoPartial": { en: "Undo finished with errors" },
} satisfies Texts;
