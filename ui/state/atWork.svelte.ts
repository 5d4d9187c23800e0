// All that is at work on people's files, whichever page began it. `runTask` enters what moves files or looks at what
// rules would do; the undo and Clio's uploads stand beside it. The frame shows each while its own page isn't open.
//
//   $effect(() => {
//     void atWork.ended;      // Something has ended, however: lists of files and of Activity are read anew.
//     untrack(reload);
//   });
import { listen } from "../bridge/bridge";
import { hearTasks, stopTask, type TaskName } from "../bridge/runTask";
import { number, sentences, t } from "../text/language.svelte";
import { navigate, route } from "./router.svelte";
import { stopUndo, undo, undoCounts } from "./undo.svelte";

// Where work is shown, with its Stop button.
export interface Place {
  readonly isOpen: boolean;
  open(): void;
  stop?(): unknown; // For a page that has more to end than this work.
}

export interface Work {
  readonly id: string;
  readonly text: string;
  readonly processed?: number;
  readonly total?: number; // None, or zero, while nobody knows it.
  readonly isWaiting?: boolean; // It was paused.
  readonly place?: Place; // Without one it is shown on every page.
  readonly stopButton: {
    readonly text?: string; // Where it pauses, or goes on.
    readonly isPressed?: boolean; // Until it has stopped.
    readonly pressedText?: string;
    readonly hint?: string;
    press(): Promise<unknown>;
  };
}

type Progress = { phase: string; processed: number; total: number };

const kKinds: { [Name in TaskName]?: "files" | "rules" | "back" } = {
  apply_sort: "files",
  apply_moves: "files",
  apply_renames: "files",
  move_duplicates: "files",
  apply_rules_then_ai: "rules", // What the rules have filed stays when it is stopped.
  execute_rule: "rules",
  execute_rule_confirmed: "rules",
  execute_rules: "rules",
  execute_rules_dry_run: "rules",
  execute_rule_drafts_dry_run: "rules",
  execute_file_revert: "back", // Stopped or not, what is back stays back.
  restore_from_backup: "back",
};

let entered = $state.raw<readonly Work[]>([]);
let ended = $state(0);

export const atWork = {
  get all(): readonly Work[] {
    const undoing = workOfUndo();
    return undoing ? [...entered.filter(({ id }) => rollbackOf(id) !== undoing.id), undoing] : entered;
  },
  // Grows each time.
  get ended(): number {
    return ended + undo.ended;
  },
};

// The id of the undo that puts back what some work has moved: it is shown in the place of that work. It needs one of
// its own, because a late Stop may still be meant for the work.
export const rollbackOf = (taskId: string) => `undo-${taskId}`;

// The answer takes it from the list.
export function enterWork(work: Work): () => void {
  entered = [...entered, work];
  return () => {
    if (!entered.includes(work)) return;
    entered = entered.filter((other) => other !== work);
    ++ended;
  };
}

class TaskWork implements Work {
  place = $state.raw<Place>(pageNow());
  isStopping = $state(false);
  progress = $state.raw<Progress>();
  steps = 0; // That run, or are still to come.
  leave = () => {};

  constructor(
    readonly id: string,
    readonly kind: "files" | "rules" | "back",
  ) {}

  get processed() {
    return this.progress?.processed ?? 0;
  }

  get total() {
    return this.progress?.total ?? 0;
  }

  get text(): string {
    if (this.kind === "back") return t("undoRun.starting");
    const { phase, total } = this.progress ?? { phase: "", total: 0 };
    const counts = { done: number(this.processed), total: number(total) };
    if (this.kind === "rules") {
      const progress = kRulePhases.find((known) => known === phase);
      return sentences([
        t("automations.stillRunning"),
        progress && t(`automations.progress.${progress}`, counts),
      ]);
    }
    if (phase === "backup") return t("sort.status.backingUp");
    if (this.isStopping) return t("atWork.puttingBack");
    return total > 0 ? t("atWork.moving", counts) : t("atWork.movingStart");
  }

  get stopButton() {
    return {
      isPressed: this.isStopping,
      press: async () => (this.place.stop ? this.place.stop() : stopTask(this.id)),
    };
  }
}

const kRulePhases = ["checking", "backup", "changing"] as const;

const tasks = new Map<string, TaskWork>();

// For work of several steps under one id: it stays in the list from the first to the last.
export function enterTask(id: string, name: TaskName): () => void {
  const kind = kKinds[name];
  if (!kind) return () => {};
  void followProgress();
  let work = tasks.get(id);
  if (!work) {
    work = new TaskWork(id, kind);
    tasks.set(id, work);
    work.leave = enterWork(work);
  }
  const { leave } = work;
  ++work.steps;
  return () => {
    if (--work.steps > 0) return;
    tasks.delete(id);
    leave();
  };
}

// For work that a part of its page shows. Otherwise its place is the page on which it began.
export function showWorkAt(id: string, place: Place) {
  const work = tasks.get(id);
  if (work) work.place = place;
}

export function pageNow(): Place {
  const { path } = route;
  const address = path + location.search;
  return {
    get isOpen() {
      return route.path === path;
    },
    open: () => navigate(address),
  };
}

hearTasks({
  begins: enterTask,
  stops(id, isStopping) {
    const work = tasks.get(id);
    if (work) work.isStopping = isStopping;
  },
});

let following: Promise<unknown> | undefined;

function followProgress() {
  const take = (id: string | undefined, progress: Progress) => {
    const work = tasks.get(id ?? "");
    if (work) work.progress = progress;
  };
  return (following ??= Promise.all([
    listen("rule-progress", ({ payload }) => take(payload.taskId, payload)),
    listen("duplicates-progress", ({ payload }) => take(payload.taskId, payload)),
    listen("sort-progress", ({ payload: { taskId, phase = "moving", filesProcessed, totalFiles } }) =>
      take(taskId, { phase, processed: filesProcessed, total: totalFiles }),
    ),
  ]).catch((failure) => console.warn("[work] no progress:", failure)));
}

function workOfUndo(): Work | undefined {
  const { running } = undo;
  if (!running) return undefined;
  const { taskId: id, processed, total, stopping } = running;
  return {
    id,
    text: total > 0 ? t("undoRun.progress", undoCounts(running)) : t("undoRun.starting"),
    processed,
    total,
    stopButton: {
      isPressed: stopping,
      pressedText: t("undoRun.stopping"),
      hint: t("undoRun.stopHint"),
      press: stopUndo,
    },
  };
}
