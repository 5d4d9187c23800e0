// How a run comes before the person, and what they decide about it. One thing happens at a time.
import { analytics } from "../../../../analytics/analytics";
import { call } from "../../../../bridge/bridge";
import { codeOf } from "../../../../bridge/failure";
import { toast } from "../../../../components/toast.svelte";
import type { CombinedPreview } from "../../../../generated/commands";
import { dropNotice } from "../../../../spaces/aiStepNotices";
import { t } from "../../../../text/language.svelte";
import { sayFailure } from "../../../../text/say";
import { OpenRun } from "./openRun.svelte";
import type { Standing } from "./standing.svelte";

export type Work = "scanning" | "previewing" | "flushing" | "opening" | "applying" | "dismissing";

export class Review {
  work = $state<Work>();
  startedAt = $state(0);
  run = $state.raw<OpenRun>();
  error = $state("");

  readonly #standing: Standing;

  constructor(standing: Standing) {
    this.#standing = standing;
  }

  preview(scanFiles: () => Promise<string[] | null>, ruleCount: number) {
    return this.#do("scanning", async () => {
      this.run = undefined;
      const filePaths = await scanFiles();
      if (!filePaths) return; // The page has said why.
      if (filePaths.length === 0) throw new Error(t("aiStep.run.noFiles"));
      this.work = "previewing";
      analytics.track("ai_step_preview_started", { files: filePaths.length, rules: ruleCount });
      const preview = await call("preview_rules_then_ai", { spaceId: this.#standing.spaceId, filePaths });
      trackShown(preview);
      this.run = new OpenRun(preview);
    });
  }

  sortQueuedFiles() {
    return this.#do("flushing", async () => {
      const stored = await call("flush_ai_step_queue", { spaceId: this.#standing.spaceId });
      if (stored) await this.#show(stored.runId);
      else toast.info(t("aiStep.queue.empty"));
    });
  }

  async open(runId: string) {
    if (runId !== this.run?.preview.runId) await this.#do("opening", () => this.#show(runId));
  }

  apply(run: OpenRun) {
    return this.#do("applying", async () => {
      try {
        await run.apply();
      } catch (failure) {
        // The core has dismissed it. Without a run the panel offers a new preview.
        if (codeOf(failure) === "ai_step.rules_changed") this.run = undefined;
        throw failure;
      }
    });
  }

  dismiss({ preview: { runId, trigger, rows } }: OpenRun) {
    return this.#do("dismissing", async () => {
      try {
        await call("dismiss_rules_then_ai", { runId });
        analytics.track("ai_step_dismissed", { trigger, rows: rows.length });
      } catch (failure) {
        const isSettled = ["ai_step.run_settled", "ai_step.run_gone"].includes(codeOf(failure) ?? "");
        if (!isSettled) throw failure;
      }
      this.close();
    });
  }

  // A pending run stays in the inbox.
  close() {
    this.run = undefined;
    this.error = "";
  }

  async #show(runId: string) {
    const { preview, result } = await call("get_rules_then_ai_run", { runId });
    if (preview.spaceId !== this.#standing.spaceId) return;
    if (preview.trigger === "watcher") dropNotice("review", preview.spaceId);
    this.run = new OpenRun(preview, result);
  }

  async #do(work: Work, steps: () => Promise<void>) {
    if (this.work) return;
    this.work = work;
    this.startedAt = Date.now();
    this.error = "";
    try {
      await steps();
    } catch (failure) {
      this.error = sayFailure(failure);
    }
    this.work = undefined;
    await this.#standing.load();
  }
}

function trackShown({ counts, aiStep }: CombinedPreview) {
  analytics.track("ai_step_preview_shown", {
    rule_rows: counts.ruleRows,
    ai_rows: counts.aiRows,
    fallback_rows: counts.fallbackRows,
    skipped: aiStep.skippedReason ?? "none",
    engine: aiStep.engine ?? "none",
    ms: aiStep.ms,
  });
}
