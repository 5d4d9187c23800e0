// Reads the files that are still unread before a sort by contents, pass after pass. A failure never stops the sort:
// it is told, and the sort goes on with what was read.
//
//   const preparation = new Preparation("sort_page");
//   const choice = await preparation.run(() => withSignals(files), signal);   // Shown by PreparationCard.
//   if (choice === "cancel") return;
import { analytics } from "../analytics/analytics";
import { call } from "../bridge/bridge";
import { runTask, type Task } from "../bridge/runTask";
import { toast } from "../components/toast.svelte";
import type { ContentReadSummary, SortPrepProgress } from "../generated/commands";
import { mayRead } from "../spaces/mayRead";
import { t } from "../text/language.svelte";
import { isPending } from "./contents";
import type { ScannedFile } from "./planReview";

// "sortNow": the person doesn't wait for the rest.
export type PreparationChoice = "proceed" | "sortNow" | "cancel";

// The files with their newest signals; nothing when the index cannot tell.
type Refresh = () => Promise<readonly ScannedFile[] | undefined>;

export interface PreparationProgress {
  processed: number;
  total: number;
  unreadable: number;
  currentFile: string;
}

// For files that another task is reading, such as a pass that was just stopped.
const kPause = 2_000; // Milliseconds between two tries.
const kMostPauses = 90;

export class Preparation {
  progress = $state.raw<PreparationProgress>(); // While files are read.

  readonly #attempted = new Set<string>();
  #pass: Task<ContentReadSummary> | undefined;
  #end: ((choice: PreparationChoice) => void) | undefined;

  // `source` is told with its usage events.
  constructor(readonly source: "sort_page" | "chat_home") {}

  // Both answer at once. The core finishes the few files that it has begun.
  sortNow = () => this.#answer("sortNow");
  cancel = () => this.#answer("cancel");

  // Files that were tried in vain get another chance.
  forget() {
    this.#attempted.clear();
  }

  // What was tried and still waits gives nothing. The index believes that only after another try.
  withTried(files: readonly ScannedFile[]): ScannedFile[] {
    const tried = { readiness: "unreadable", readinessReason: "read_failed" } as const;
    return files.map((file) =>
      isPending(file) && this.#attempted.has(file.path) ? { ...file, ...tried } : file,
    );
  }

  async run(refresh: Refresh, signal: AbortSignal): Promise<PreparationChoice> {
    if (signal.aborted) return "cancel";
    const over = new AbortController();
    const chosen = new Promise<PreparationChoice>((resolve) => (this.#end = resolve));
    signal.addEventListener("abort", () => this.#end?.("cancel"), { signal: over.signal });
    const choice = await Promise.race([chosen, this.#readAll(refresh, over.signal)]);
    over.abort();
    void this.#pass?.stop(choice === "cancel" ? "stop" : "sort_now").catch(() => {});
    if (this.progress) analytics.trackFunnel("sort", "prep_finished", { source: this.source });
    this.progress = this.#pass = this.#end = undefined;
    return choice;
  }

  #answer(choice: PreparationChoice) {
    if (!this.#end) return;
    analytics.trackSort(choice === "sortNow" ? "prep_sort_now" : "prep_canceled");
    this.#end(choice);
  }

  async #readAll(refresh: Refresh, over: AbortSignal): Promise<PreparationChoice> {
    let pending = await this.#pending(refresh);
    if (over.aborted) return "cancel";
    if (!pending) toast.warning(t("sort.prep.toast.signalsFailed"), 5_000);
    if (!pending?.length) return "proceed";
    if (!(await mayRead(pending.length))) return over.aborted ? "cancel" : "sortNow";
    this.progress = { processed: 0, total: pending.length, unreadable: 0, currentFile: "" };
    const { source } = this;
    const total = pending.length;
    analytics.trackFunnel("sort", "prep_shown", { source });
    analytics.trackSort("prep_started", { pending: total, source });

    for (let pass = 1, pauses = 0; ; ++pass) {
      const startedAt = Date.now();
      const summary = await this.#read(pending, over);
      if (summary) {
        analytics.trackSort("prep_completed", {
          source,
          pass,
          pending_total: pending.length,
          requested: summary.requested,
          read_ok: summary.readOk,
          unreadable: summary.unreadable,
          no_entities: summary.noEntities,
          capped: summary.cappedAt !== undefined,
          aborted_reason: summary.abortedReason,
          duration_ms: Date.now() - startedAt,
        });
      }
      if (over.aborted || summary?.abortedReason === "cancelled") return "cancel";
      if (!summary) toast.warning(t("sort.prep.toast.startFailed"), 5_000);
      if (summary?.abortedReason === "errors") toast.warning(t("sort.prep.toast.errors"), 6_000);
      if (!summary || summary.abortedReason) return "proceed";
      const mustWait = !summary.cappedAt && summary.skippedInFlight > 0 && ++pauses <= kMostPauses;
      if (!summary.cappedAt && !mustWait) return "proceed";
      if (mustWait) await new Promise((resolve) => setTimeout(resolve, kPause));

      const left = await this.#pending(refresh);
      if (over.aborted || !left?.length) return "proceed";
      if (!mustWait) {
        const hasAdvanced = left.length < pending.length;
        const facts = { source, pass, total, pending: left.length };
        analytics.trackSort(hasAdvanced ? "prep_batch_advanced" : "prep_stalled", facts);
        if (!hasAdvanced) return "proceed";
      }
      pending = left;
    }
  }

  async #pending(refresh: Refresh): Promise<string[] | undefined> {
    const files = await refresh();
    return files
      ?.filter((file) => isPending(file) && !this.#attempted.has(file.path))
      .map(({ path }) => path);
  }

  async #read(paths: string[], over: AbortSignal): Promise<ContentReadSummary | undefined> {
    const before = this.progress!;
    const show = ({ processed, unreadable, currentFile }: SortPrepProgress) => {
      if (over.aborted) return;
      this.progress = {
        processed: Math.min(before.processed + processed, before.total),
        total: before.total,
        unreadable: before.unreadable + unreadable,
        currentFile,
      };
    };
    try {
      const deviceId = await call("get_or_create_device_id");
      if (over.aborted) return undefined;
      this.#pass = runTask("prepare_files_for_sort", { paths, deviceId }, { "sort-prep-progress": show });
      const summary = await this.#pass.result;
      for (const path of summary.attemptedPaths) this.#attempted.add(path);
      if (!over.aborted && this.progress) {
        const processed = Math.max(0, this.progress.processed - summary.skippedInFlight);
        this.progress = { ...this.progress, processed };
      }
      return summary;
    } catch (failure) {
      console.warn("[sort] the files could not be read:", failure);
      return undefined;
    }
  }
}
