import type { Texts } from "../form/texts";

export default {
  tooltip: { en: "Where AI runs. Click to change." },
  cloudHint: { en: "Quorva's own service. Nothing to set up." },
  serviceHint: { en: "Quorva's own service, running on this computer." },
  noModelHint: { en: "No language model yet. Sorts by file type and date only." },
  "down.noModel": { en: "no model" },
  "down.unreachable": { en: "unavailable" },
  "down.keyMissing": { en: "no key" },
  offlineHint: { en: "Runs on this computer. Nothing leaves it." },
  byokHint: { en: "Uses your own account with an AI provider." },
} satisfies Texts;
