// AI assistants from outside, on the Integrations page.
export default {
  description:
    "Let {name} search this device's Quorva knowledge graph, read-only. It can find files and the people, organizations, and amounts in them, and never move, rename, or read full file contents.",
  comingSoon:
    "Connect {name} to search your Quorva knowledge graph. Support for a {name} connector is coming soon.",
  thisDevice: "This device",

  title: "Connect {name}",
  intro:
    "{name} will search this device's Quorva knowledge graph, read-only. It can find your files and the people, organizations, and amounts in them, and can never move, rename, delete, or read the full contents of your files.",
  connectDevice: "Connect this device",
  connecting: "Connecting…",
  deviceConnected: "This device is connected",
  couldNotConnect: "Could not connect this device.",
  addConnector: "Add the connector in {name}",
  howToAdd:
    "In {name}, add a custom connector with this URL, then sign in. See the guide for the exact menu (it differs a bit per assistant and moves occasionally).",
  copy: "Copy",
  copied: "Copied",
  open: "Open {name}",
  guide: "Setup guide",
  onlyWhileRunning:
    "Queries only work while Quorva is running on this machine. You can exclude individual entities from AI in the entity editor.",
  close: "Close",
  done: "Done",
};
