import type { Texts } from "../texts";

export default {
  restoreAll: { en: "Put everything back" },
} satisfies Texts;
