import type { Texts } from "../texts";

export default {
  localModel: { en: "Offline Mode" },
  byok: { en: "Bring Your Own Key" },
} satisfies Texts;
