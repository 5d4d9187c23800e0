// How the AI step of a Space stands: its stored settings, today's usage, and what waits.
import { call, listen } from "../../../../bridge/bridge";
import type { AiStepConfig, AiStepRunSummary, AiStepStatus } from "../../../../generated/commands";
import { sayFailure } from "../../../../text/say";

const kMostPending = 50;
const kChanges = [
  "ai-step-queued",
  "ai-step-review-ready",
  "ai-step-applied",
  "ai-step-capped",
  "ai-step-disabled",
] as const;

export class Standing {
  status = $state.raw<AiStepStatus>();
  pending = $state.raw<AiStepRunSummary[]>([]);
  error = $state("");

  #isLoading = false;
  #isOutOfDate = false;

  constructor(readonly spaceId: string) {}

  // A run that found nothing to do asks for nothing. No $derived: that would end with the page that made it.
  get toReview(): AiStepRunSummary[] {
    return this.pending.filter((run) => filesIn(run) > 0);
  }

  // Keeps it up to date until what is returned is called.
  follow(): () => void {
    void this.load();
    const listening = kChanges.map((event) =>
      listen(event, ({ payload }) => (payload.spaceId === this.spaceId ? this.load() : undefined)),
    );
    return () => listening.forEach(async (release) => (await release)());
  }

  takeSaved(config: AiStepConfig) {
    if (this.status) this.status = { ...this.status, config };
    void this.load();
  }

  // One reading at a time, so that a burst of arrivals costs two.
  async load() {
    this.#isOutOfDate = true;
    if (this.#isLoading) return;
    this.#isLoading = true;
    while (this.#isOutOfDate) {
      this.#isOutOfDate = false;
      await this.#read();
    }
    this.#isLoading = false;
  }

  async #read() {
    const { spaceId } = this;
    try {
      [this.status, this.pending] = await Promise.all([
        call("get_ai_step_status", { spaceId }),
        call("list_rules_then_ai_runs", { spaceId, status: "pending", limit: kMostPending }),
      ]);
      this.error = "";
    } catch (failure) {
      this.pending = [];
      this.error = sayFailure(failure);
    }
  }
}

export function filesIn({ trigger, counts }: AiStepRunSummary): number {
  const ruleRows = trigger === "watcher" ? counts.refinedRows : counts.ruleRows;
  return ruleRows + counts.aiRows + counts.fallbackRows;
}
