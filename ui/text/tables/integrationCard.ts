import type { Texts } from "../form/texts";

export default {
  beta: { en: "Beta" },
  comingSoon: { en: "Coming soon" },
  connect: { en: "Connect" },
  reconnect: { en: "Reconnect" },
  sortAFolder: { en: "Sort a folder" },
  updateRequired: { en: "Update required" },
  updateToUse: { en: "Update Quorva to use this integration." },
} satisfies Texts;
