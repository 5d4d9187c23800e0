import type { Texts } from "../texts";

export default {
  "preview.nameOnly.badge": { en: "name only" },
  "preview.leftInPlace.badge": { en: "stays put" },
} satisfies Texts;
