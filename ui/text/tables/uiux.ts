import type { Texts } from "../texts";

export default {
  "nav.activity": { en: "Activity" },
  "nav.help": { en: "Help & getting started" },
  "help.title": { en: "Your files, your next step" },
  "help.description": { en: "Pick what you want to do. Nothing moves before you have seen the plan." },
  "help.sortTitle": { en: "Organize files" },
  "help.sortBody": { en: "Choose a folder, say how you want it, and look at the plan." },
  "help.done": { en: "Got it" },
  "sort.undoPartial": { en: "Undo finished with errors" },
  "sort.undoStopped": { en: "Undo stopped" },
  "sort.activityTitle": { en: "Activity" },
  "sort.activityDetails": { en: "Show or hide activity details" },
  "sort.activityDetailsFailed": { en: "Could not load the recorded changes." },
  "sort.retry": { en: "Try again" },
} satisfies Texts;
