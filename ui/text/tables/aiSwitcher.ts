import type { Texts } from "../form/texts";

export default {
  tooltip: { en: "Where AI runs. Click to change." },
  cloudHint: { en: "Quorva's own service. Nothing to set up." },
  offlineHint: { en: "Runs on this computer. Nothing leaves it." },
  byokHint: { en: "Runs at a provider where you have an account." },
} satisfies Texts;
