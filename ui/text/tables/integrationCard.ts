import type { Texts } from "../form/texts";

export default {
  beta: { en: "Beta" },
  comingSoon: { en: "Coming soon" },
  connect: { en: "Connect" },
  notConnectedOnThisMac: {
    en: "Connected to your Quorva account, but this computer hasn't finished the Clio sign-in yet.",
  },
  finishConnecting: { en: "Finish connecting on this computer" },
  "mattersIndexed.one": { en: "{count} matter indexed locally" },
  "mattersIndexed.other": { en: "{count} matters indexed locally" },
  reconnect: { en: "Reconnect" },
  sortAFolder: { en: "Sort a folder" },
  updateRequired: { en: "Update required" },
  updateToUse: { en: "Update Quorva to use this integration." },
} satisfies Texts;
