// A card on the Integrations page.
export default {
  beta: "Beta",
  comingSoon: "Coming soon",
  connect: "Connect",
  notConnectedOnThisMac:
    "Connected to your Quorva account, but this computer hasn't finished the Clio sign-in yet.",
  finishConnecting: "Finish connecting on this computer",
  "mattersIndexed.one": "{count} matter indexed locally",
  "mattersIndexed.other": "{count} matters indexed locally",
  reconnect: "Reconnect",
  sortAFolder: "Sort a folder",
  updateRequired: "Update required",
  updateToUse: "Update Quorva to use this integration.",
  setUp: "How to set this up",
  allSteps: "Read all steps",
};
