// What the sort page waits for, how far that is, and its Stop button.
//
//   const isDone = await work.run(async () => {
//     const verdict = await work.ask(call("validate_sort_prompt", { prompt }));  // Stop drops the answer.
//     const plan = await work.follow(runTask("preview_sort", { prompt, files }));  // Stop ends it in the core.
//   });
import type { DuplicatesProgress, PlannedFile, SortProgress } from "../../../generated/commands";

interface Stoppable {
  stop(reason?: string): Promise<void>;
}

interface Task<Result> extends Stoppable {
  result: Promise<Result>;
}

export type StopReason = "stop" | "navigate" | "teardown";

class Stopped extends Error {}

export class Work {
  isRunning = $state(false);
  isStopping = $state(false);
  progress = $state.raw<SortProgress>();
  percent = $state(0); // Within a phase it never falls, and only the end is a hundred.
  feed = $state.raw<readonly PlannedFile[]>([]);
  copies = $state.raw<DuplicatesProgress | "starting" | "moving">(); // While exact copies are looked for or moved.

  resumed = $state(0); // Files that an earlier try has planned.

  #stop = new AbortController();
  #task: Stoppable | undefined;
  #newest: SortProgress | undefined;
  #frame = 0;

  // Answers false when Stop has ended it.
  async run(steps: () => Promise<void>): Promise<boolean> {
    this.#stop = new AbortController();
    this.clear();
    this.isRunning = true;
    try {
      await steps();
      return true;
    } catch (failure) {
      if (failure instanceof Stopped) return false;
      throw failure;
    } finally {
      this.isRunning = this.isStopping = false;
      this.clear();
    }
  }

  get signal(): AbortSignal {
    return this.#stop.signal;
  }

  ask<Answer>(question: Promise<Answer>): Promise<Answer> {
    const { signal } = this;
    return new Promise((resolve, reject) => {
      const drop = () => reject(new Stopped());
      if (signal.aborted) drop();
      signal.addEventListener("abort", drop, { once: true });
      question.then(resolve, reject).finally(() => signal.removeEventListener("abort", drop));
    });
  }

  async follow<Result>(task: Task<Result>): Promise<Result> {
    const { signal } = this;
    try {
      const result = await this.finish(task);
      if (!signal.aborted) return result;
    } catch (failure) {
      if (!signal.aborted) throw failure;
    }
    throw new Stopped();
  }

  // For work whose answer counts also when it was stopped.
  async finish<Result>(task: Task<Result>): Promise<Result> {
    this.#task = task;
    if (this.signal.aborted) void task.stop().catch(() => {});
    try {
      return await task.result;
    } finally {
      if (this.#task === task) this.#task = undefined;
    }
  }

  async stop(reason: StopReason = "stop") {
    if (!this.isRunning || this.isStopping) return;
    this.isStopping = true;
    this.#stop.abort();
    await this.#task?.stop(reason).catch((failure) => console.warn("[sort] stop:", failure));
  }

  // However often the core tells, it is drawn once a frame.
  show(progress: SortProgress) {
    this.#newest = progress;
    this.resumed = progress.resumed ?? this.resumed;
    this.#frame ||= requestAnimationFrame(() => {
      this.#frame = 0;
      if (this.#newest) this.#draw(this.#newest);
    });
  }

  clear() {
    cancelAnimationFrame(this.#frame);
    this.#frame = 0;
    this.progress = this.copies = undefined;
    this.percent = this.resumed = 0;
    this.feed = [];
  }

  #draw(progress: SortProgress) {
    const isNewPhase = progress.phase !== this.progress?.phase;
    this.percent = Math.max(isNewPhase ? 0 : this.percent, percentOf(progress));
    this.progress = progress;
    if (progress.feed && progress.feed.length > this.feed.length) this.feed = progress.feed;
  }
}

function percentOf({ phase, filesProcessed, totalFiles, bytesProcessed = 0, totalBytes = 0 }: SortProgress) {
  const isByBytes = phase === "backup" && totalBytes > 0;
  const share = isByBytes ? bytesProcessed / totalBytes : totalFiles > 0 ? filesProcessed / totalFiles : 0;
  return Math.min(Math.floor(share * 100), 99);
}
