// The jobs of Clio's upload queue, heard from the start of the window: they run on when the drawer is closed, and
// after a restart.
import { SvelteMap } from "svelte/reactivity";
import { analytics } from "../../analytics/analytics";
import { listen } from "../../bridge/bridge";
import { toast } from "../../components/toast.svelte";
import type { ClioQueueProgress } from "../../generated/commands";
import { t } from "../../text/language.svelte";
import type { TextKey } from "../../text/tables";
import type { Matter } from "./matters";
import type { Row } from "./rows";

export type Outcome = Pick<ClioQueueProgress, "status" | "error">;
type Counts = Pick<ClioQueueProgress, "state" | "total" | "done" | "failed" | "skipped">;

export class Job {
  counts = $state.raw<Counts>({ state: "running", total: 0, done: 0, failed: 0, skipped: 0 });
  rows = $state.raw<readonly Row[]>([]); // None of one that an earlier start has queued.
  readonly outcomes = new SvelteMap<string, Outcome>(); // By path.
  readonly began = Date.now();

  constructor(readonly id: string) {}

  get hasTrouble(): boolean {
    return this.counts.failed > 0 || [...this.outcomes.values()].some(({ error }) => error);
  }
}

export interface DrawerWish {
  folder?: string | undefined;
  matter?: Matter | undefined; // For all files.
  job?: Job;
  uploadedText?: TextKey;
}

// The frame shows the drawer, so that every page and every toast can ask for it.
export const clioDrawer = new (class {
  wish = $state.raw<DrawerWish>();
  isUploading = false; // It shows the job that is running, or is just queueing one.

  open(wish: DrawerWish = {}) {
    this.wish ??= wish;
  }
})();

const jobs = new Map<string, Job>();

export function jobCalled(id: string): Job {
  if (!jobs.has(id)) jobs.set(id, new Job(id));
  return jobs.get(id)!;
}

export function watchClioUploads() {
  return listen("clio-queue-progress", ({ payload: { job_id, file_path, status, error, ...counts } }) => {
    const job = jobCalled(job_id);
    if (file_path) job.outcomes.set(file_path, { status, error });
    if (job.counts.state === "done") return;
    job.counts = counts;
    if (counts.state === "done") tellEnd(job);
  });
}

function tellEnd(job: Job) {
  const { total, done, failed, skipped } = job.counts;
  analytics.track("clio_upload_completed", {
    file_count: total,
    success_count: done,
    fail_count: failed,
    skipped_count: skipped,
    duration_s: Math.round((Date.now() - job.began) / 1_000),
  });
  if (clioDrawer.isUploading) return; // It tells, when a toast no longer covers its buttons.
  if (job.hasTrouble) {
    const show = { label: t("clio.sort.showFiles"), run: () => clioDrawer.open({ job }) };
    toast.withAction(`Clio: ${t("clio.sort.doneSummary", { done, skipped, failed })}`, show, "warning", 0);
  } else if (done > 0) {
    toast.success(t("integrations.uploadedFilesToClio", { count: done }));
  }
}
