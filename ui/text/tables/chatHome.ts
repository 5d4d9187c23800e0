// The chat of the home page.
import type { Texts } from "../form/texts";

export default {
  "shell.advanced": { en: "Advanced" },
} satisfies Texts;
