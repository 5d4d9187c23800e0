// Lets a person end a preview or a run of a rule while the core is at it. StopButton.svelte draws it.
import { errorText } from "../bridge/failure";
import type { Task } from "../bridge/runTask";
import { toast } from "../components/toast.svelte";
import { t } from "../text/language.svelte";

const kStopped = "Stopped"; // What the core refuses with when it has stopped before it changed anything.

export class RunStop {
  isAsked = $state(false);
  #task = $state.raw<Task<unknown> | null>(null);

  get isPossible(): boolean {
    return !!this.#task;
  }

  async ask() {
    if (!this.#task || this.isAsked) return;
    this.isAsked = true;
    await this.#task.stop().catch((failure) => console.warn("[rules] stop:", failure));
  }

  // Answers null when it was stopped, and says so. An answer that tells of changes is never dropped.
  async follow<Result>(
    task: Task<Result>,
    tellsOfChanges: (result: Result) => boolean = () => false,
  ): Promise<Result | null> {
    this.#task = task;
    try {
      const result = await task.result;
      if (!this.isAsked || tellsOfChanges(result)) return result;
    } catch (failure) {
      if (!this.isAsked || errorText(failure) !== kStopped) throw failure;
    } finally {
      [this.#task, this.isAsked] = [null, false];
    }
    toast.info(t("automations.stoppedEarly"));
    return null;
  }
}
