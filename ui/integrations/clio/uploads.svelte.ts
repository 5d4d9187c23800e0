// The jobs of Clio's upload queue, heard for as long as their person is signed in: they run on when the drawer is
// closed, and after a restart.
import { SvelteMap } from "svelte/reactivity";
import { analytics } from "../../analytics/analytics";
import { call, listen } from "../../bridge/bridge";
import { toast } from "../../components/toast.svelte";
import type { ClioQueueProgress } from "../../generated/commands";
import { enterWork, type Work } from "../../state/atWork.svelte";
import { number, t } from "../../text/language.svelte";
import { say } from "../../text/say";
import type { TextKey } from "../../text/tables";
import { matterCalled, type Matter } from "./matters";
import type { Row } from "./rows";

export type Outcome = Pick<ClioQueueProgress, "status" | "error" | "errorPhrase">;
type Counts = Pick<ClioQueueProgress, "state" | "total" | "done" | "failed" | "skipped">;

// The jobs whose end nobody was told yet. One may end at the next start, before a page listens.
const kUntold = "quorva_clio_untold_jobs";
const untold = () => localStorage.getItem(kUntold)?.match(/\S+/g) ?? [];
function setUntold(id: string, isUntold: boolean) {
  const others = untold().filter((other) => other !== id);
  localStorage.setItem(kUntold, (isUntold ? [...others, id] : others).join(" "));
}

// Clio may have the document all the same.
export const isUnconfirmed = ({ errorPhrase }: Outcome) => errorPhrase?.code === "clio.not_confirmed";

const endedOf = ({ done, failed, skipped }: Counts) => done + failed + skipped;

export class Job {
  counts = $state.raw<Counts>({ state: "running", total: 0, done: 0, failed: 0, skipped: 0 });
  folder = $state("");
  rows = $state.raw<readonly Row[]>([]);
  readonly outcomes = new SvelteMap<string, Outcome>(); // By path.
  restsBecause = $state(""); // There is no way to Clio. The core goes on by itself.
  readonly began = Date.now();
  notice: number | undefined; // That tells of its end, and leads to its files.
  #leaveList: (() => void) | undefined;

  constructor(readonly id: string) {}

  // What the core counts as failed is told apart here: Clio may have those that it has not confirmed.
  readonly tally = $derived.by(() => {
    const unconfirmed = [...this.outcomes.values()].filter(isUnconfirmed).length;
    const { done, skipped, failed } = this.counts;
    return { done, skipped, failed: failed - unconfirmed, unconfirmed };
  });

  get summary(): string {
    return t(`clio.sort.doneSummary${this.tally.unconfirmed ? "Unconfirmed" : ""}`, this.tally);
  }

  get hasTrouble(): boolean {
    return this.counts.failed > 0 || [...this.outcomes.values()].some(({ error }) => error);
  }

  // Its first events may have come already.
  begin(folder: string, rows: readonly Row[]) {
    [this.folder, this.rows] = [folder, rows];
    this.counts = { ...this.counts, total: rows.length };
    setUntold(this.id, this.counts.state !== "done");
    this.#list();
  }

  // Of a job that an earlier page has queued: its files, and what happened while nobody listened.
  async catchUp() {
    const report = await call("clio_get_job", { jobId: this.id });
    if (!report) return; // Somebody else's. They are told when they are back.
    const { items, source_root, ...counts } = report;
    const ids = new Set(items.map(({ matter_id }) => matter_id));
    const matters = new Map((await Promise.all([...ids].map(matterCalled))).map((each) => [each.id, each]));
    this.folder = source_root;
    this.rows = items.map(({ file_path: path, matter_id, document_name: suggestedName }) => ({
      path,
      action: "upload",
      matter: matters.get(matter_id),
      suggestedName,
    }));
    for (const item of items) {
      if (item.status) this.outcomes.set(item.file_path, item);
    }
    this.hear(counts);
  }

  // Events and answers overtake each other: older counts are dropped.
  hear(counts: Counts) {
    if (this.counts.state === "done" || endedOf(counts) < endedOf(this.counts)) return;
    this.counts = counts;
    this.#list();
    if (counts.state === "done") tellEnd(this);
  }

  leaveScreen() {
    this.#leaveList?.();
    if (this.notice !== undefined) toast.remove(this.notice);
  }

  // A file that is on its way still arrives.
  async pause(isPaused: boolean) {
    await call(isPaused ? "clio_pause_queue" : "clio_resume_queue", { jobId: this.id });
    if (this.counts.state !== "done")
      this.counts = { ...this.counts, state: isPaused ? "paused" : "running" };
  }

  #list() {
    if (this.counts.state !== "done") return void (this.#leaveList ??= enterWork(new Upload(this)));
    this.#leaveList?.();
  }
}

// A job as the frame shows it while the drawer is closed.
class Upload implements Work {
  readonly id: string;

  constructor(readonly job: Job) {
    this.id = job.id;
  }

  get processed() {
    return endedOf(this.job.counts);
  }

  get total() {
    return this.job.counts.total;
  }

  get isWaiting() {
    return this.job.counts.state === "paused";
  }

  get text() {
    const counts = { done: number(this.processed), total: number(this.total) };
    return t(this.isWaiting ? "atWork.uploadPaused" : "atWork.uploading", counts);
  }

  get place() {
    const { job } = this;
    return {
      get isOpen() {
        return clioDrawer.shows(job);
      },
      open: () => clioDrawer.showSoon(job),
    };
  }

  get stopButton() {
    const { job, isWaiting } = this;
    return {
      text: t(isWaiting ? "clio.sort.resume" : "clio.sort.pause"),
      press: () => job.pause(!isWaiting),
    };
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
  shows = $state.raw<(job: Job) => boolean>(() => false); // The drawer that is open answers this.

  #next: DrawerWish | undefined;

  open(wish: DrawerWish = {}) {
    this.wish ??= wish;
  }

  // A drawer that is in use stays as it is.
  showSoon(job: Job) {
    if (!this.wish) return this.open({ job });
    this.#next = { job };
    toast.info(t("clio.sort.filesWait"));
  }

  closed() {
    const next = this.#next;
    [this.wish, this.#next, this.shows] = [undefined, undefined, () => false];
    if (next) queueMicrotask(() => this.open(next));
  }
})();

let jobs = new Map<string, Job>(); // Of whoever is signed in.

export function jobCalled(id: string): Job {
  if (!jobs.has(id)) jobs.set(id, new Job(id));
  return jobs.get(id)!;
}

// The answer ends it, and takes their jobs from the screen: the next to sign in may be somebody else.
export function watchClioUploads(): () => void {
  const ours = (jobs = new Map());
  const listening = listen(
    "clio-queue-progress",
    ({ payload: { job_id, file_path, status, error, errorPhrase, ...counts } }) => {
      const job = jobCalled(job_id);
      const isWaiting = status === "pending";
      job.restsBecause = isWaiting ? say(error ?? "", errorPhrase) : "";
      if (file_path && !isWaiting) job.outcomes.set(file_path, { status, error, errorPhrase });
      job.hear(counts);
    },
  );
  void listening.then(tellMissed);
  return () => {
    void listening.then((stop) => stop());
    for (const job of ours.values()) job.leaveScreen();
  };
}

async function tellMissed() {
  for (const id of untold()) {
    await jobCalled(id)
      .catchUp()
      .catch((failure) => console.warn("[clio] a job was not looked up:", failure));
  }
}

function tellEnd(job: Job) {
  setUntold(job.id, false);
  const { total, done, failed, skipped } = job.counts;
  analytics.track("clio_upload_completed", {
    file_count: total,
    success_count: done,
    fail_count: failed,
    skipped_count: skipped,
    duration_s: Math.round((Date.now() - job.began) / 1_000),
  });
  if (clioDrawer.shows(job)) return; // It tells, when a toast no longer covers its buttons.
  if (job.hasTrouble) {
    const show = { label: t("clio.sort.showFiles"), run: () => clioDrawer.showSoon(job) };
    job.notice = toast.withAction(`Clio: ${job.summary}`, show, "warning", 0);
  } else if (done > 0) {
    toast.success(t("integrations.uploadedFilesToClio", { count: done }));
  }
}
