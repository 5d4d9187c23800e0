// AI assistants from outside, on the Integrations page.
import type { Texts } from "../form/texts";

export default {
  description: {
    en: "Let {name} search this device's Quorva knowledge graph, read-only. It can find files and the people, organizations, and amounts in them, and never move, rename, or read full file contents.",
  },
  comingSoon: {
    en: "Connect {name} to search your Quorva knowledge graph. Support for a {name} connector is coming soon.",
  },
  thisDevice: { en: "This device" },

  title: { en: "Connect {name}" },
  intro: {
    en: "{name} will search this device's Quorva knowledge graph, read-only. It can find your files and the people, organizations, and amounts in them, and can never move, rename, delete, or read the full contents of your files.",
  },
  onlyHere: {
    en: "ChatGPT and Claude call from the internet and cannot reach a service that runs only on this computer. Assistants that run here can use this address.",
  },
  connectDevice: { en: "Connect this device" },
  connecting: { en: "Connecting…" },
  deviceConnected: { en: "This device is connected" },
  couldNotConnect: { en: "Could not connect this device." },
  addConnector: { en: "Add the connector in {name}" },
  howToAdd: {
    en: "In {name}, add a custom connector with this URL, then sign in. See the guide for the exact menu (it differs a bit per assistant and moves occasionally).",
  },
  copy: { en: "Copy" },
  copied: { en: "Copied" },
  open: { en: "Open {name}" },
  guide: { en: "Setup guide" },
  onlyWhileRunning: {
    en: "Queries only work while Quorva is running on this machine. You can exclude individual entities from AI in the entity editor.",
  },
  close: { en: "Close" },
  done: { en: "Done" },
} satisfies Texts;
