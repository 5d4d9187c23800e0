// One short question after a sort: what happens to the files next? Nobody is asked twice within a month, nor again
// and again when they don't care to answer.
import type { TextKey } from "../../../text/tables";
import type { Engine } from "../../../state/ai.svelte";

const kAskedAt = "quorva_next_step_asked_at";
const kShown = "quorva_next_step_shown";
const kRest = 30 * 24 * 60 * 60 * 1_000;
const kMostShown = 3;

export const answers = ["done", "other_app", "send", "work", "lookup", "unsure"] as const;
export type Answer = (typeof answers)[number];

export const details: Partial<Record<Answer, { label: TextKey; choices: string[] }>> = {
  other_app: {
    label: "nextStep.whichApp",
    choices: ["google_drive", "onedrive", "dropbox", "box", "clio", "netdocuments", "quickbooks", "other"],
  },
  send: {
    label: "nextStep.whoGetsThem",
    choices: ["client", "accountant", "lawyer", "coworker", "family"],
  },
};

// People whose models run on their own computer are left alone.
export function mayAskNextStep(engine: Engine, storage: Storage = localStorage): boolean {
  if (engine === "ollama" || engine === "lmstudio") return false;
  const askedAt = Number(storage.getItem(kAskedAt));
  return !(askedAt > 0 && Date.now() - askedAt < kRest);
}

export function noteShown(storage: Storage = localStorage) {
  const shown = Number(storage.getItem(kShown)) + 1;
  if (shown >= kMostShown) noteAsked(storage);
  else storage.setItem(kShown, String(shown));
}

export function noteAsked(storage: Storage = localStorage) {
  storage.setItem(kAskedAt, String(Date.now()));
  storage.removeItem(kShown);
}
