// Long work of the core, seen from a page: it has an id of its own, tells its progress and can be stopped.
//
//   const scan = runTask("scan_duplicates", { basePath }, { "duplicates-progress": (now) => (progress = now) });
//   onDestroy(() => scan.stop("teardown"));
//   duplicates = await scan.result;
import { call, listen, type ArgsOf, type CommandName, type EventName, type ResultOf } from "./bridge";
import type { Events } from "../generated/commands";

export type TaskName = {
  [Name in CommandName]: "taskId" extends keyof ArgsOf<Name> ? Name : never;
}[CommandName];

export interface Task<Result> {
  id: string;
  result: Promise<Result>;
  // Asks the core to end the work early. It then answers, or fails, in its own time.
  stop(reason?: string): Promise<void>;
}

type ProgressOf = { [Name in EventName]?: (progress: Events[Name]) => void };

// Whoever shows the running work hears of each task here: ui/state/atWork.svelte.ts.
export interface TaskHearer {
  begins(id: string, name: TaskName): () => void; // The answer is called at its end.
  stops(id: string, isStopping: boolean): void; // Somebody has asked it to. False: that didn't arrive.
}

let hearer: TaskHearer | undefined;

export function hearTasks(next: TaskHearer) {
  hearer = next;
}

// Several commands can share one id: give it as `taskId`.
export function runTask<Name extends TaskName>(
  name: Name,
  args: Omit<ArgsOf<Name>, "taskId"> & { taskId?: string },
  progress: ProgressOf = {},
): Task<ResultOf<Name>> {
  const id = args.taskId ?? crypto.randomUUID();
  let isOver = false;
  const tellEnd = hearer?.begins(id, name);
  const result = run(name, { ...args, taskId: id } as ArgsOf<Name>, progress).finally(() => {
    isOver = true;
    tellEnd?.();
  });
  return {
    id,
    result,
    async stop(reason = "stop") {
      if (!isOver) await stopTask(id, reason);
    },
  };
}

// For work of several steps under one id.
export async function stopTask(taskId: string, reason = "stop") {
  hearer?.stops(taskId, true);
  try {
    await call("cancel_sort_task", { taskId, reason });
  } catch (failure) {
    hearer?.stops(taskId, false);
    throw failure;
  }
}

async function run<Name extends TaskName>(name: Name, args: ArgsOf<Name>, progress: ProgressOf) {
  const { taskId } = args as { taskId: string };
  const releases = await Promise.all(
    Object.entries(progress).map(([event, show]) =>
      listenToOwn(event as EventName, taskId, show as (progress: unknown) => void),
    ),
  );
  try {
    return await (call as (name: Name, args: ArgsOf<Name>) => Promise<ResultOf<Name>>)(name, args);
  } finally {
    for (const release of releases) release();
  }
}

// Without its progress the work is still worth doing.
async function listenToOwn(event: EventName, taskId: string, show: (progress: unknown) => void) {
  try {
    return await listen(event, ({ payload }) => {
      const from = (payload as { taskId?: string | null } | null)?.taskId ?? taskId;
      if (from === taskId) show(payload);
    });
  } catch (failure) {
    console.warn(`[tasks] no progress of ${event}:`, failure);
    return () => {};
  }
}
