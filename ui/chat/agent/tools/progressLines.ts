// The lines in which the person sees what the tools do. Those that follow each other share one card.
import type { Steps } from "../../model/blocks";
import type { TurnContext } from "../../model/turn";

const kLineEnds = { done: "done", failed: "failed", stopped: "warn" } as const;

export type EndLine = (status: "done" | "failed", text: string) => void;

export class ProgressLines {
  readonly #turn: TurnContext;
  readonly #cards: string[] = [];

  constructor(turn: TurnContext) {
    this.#turn = turn;
  }

  add(text: string): EndLine {
    const id = this.#openCard();
    let place = 0;
    this.#turn.update(id, "steps", (card) => {
      place = card.steps.push({ text, status: "running" }) - 1;
      card.status = "running";
    });
    return (status, text) =>
      this.#turn.update(id, "steps", (card) => {
        card.steps[place] = { text, status };
        if (card.steps.every((step) => step.status !== "running")) finish(card, "done");
      });
  }

  close(end: keyof typeof kLineEnds) {
    for (const id of this.#cards) {
      const isCutOff = end !== "done" && id === this.#turn.addedIds.at(-1);
      this.#turn.update(id, "steps", (card) => {
        if (card.status === "running" || isCutOff) finish(card, end);
      });
    }
  }

  #openCard(): string {
    const last = this.#cards.at(-1);
    if (last && last === this.#turn.addedIds.at(-1)) return last;
    const id = this.#turn.add({
      kind: "steps",
      steps: { status: "running", startedAt: Date.now(), steps: [] },
    });
    this.#cards.push(id);
    return id;
  }
}

function finish(card: Steps, status: keyof typeof kLineEnds) {
  Object.assign(card, { status, finishedAt: Date.now() }, status === "stopped" && { stopReason: "user" });
  for (const step of card.steps) if (step.status === "running") step.status = kLineEnds[status];
}
