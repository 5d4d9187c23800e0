// Follows a preview or a run of rules while the core is at it, and lets the person end it. RunProgress.svelte draws
// it on its page, and the frame once that page is left.
import type { ArgsOf, ResultOf } from "../bridge/bridge";
import { codeOf } from "../bridge/failure";
import { runTask, type Task, type TaskName } from "../bridge/runTask";
import { toast } from "../components/toast.svelte";
import type { RuleProgress } from "../generated/commands";
import { pageNow, showWorkAt } from "../state/atWork.svelte";
import { OnPage } from "../state/onPage.svelte";
import { t } from "../text/language.svelte";

export class RunStop {
  isAsked = $state(false);
  progress = $state.raw<RuleProgress>();
  #task = $state.raw<Task<unknown> | null>(null);
  readonly onPage = new OnPage();

  get isPossible(): boolean {
    return !!this.#task;
  }

  async ask() {
    if (!this.#task || this.isAsked) return;
    this.isAsked = true;
    await this.#task.stop().catch((failure) => console.warn("[rules] stop:", failure));
  }

  // Answers null when it was stopped, and says so. An answer that tells of changes is never dropped.
  async follow<Name extends TaskName>(
    command: Name,
    args: Omit<ArgsOf<Name>, "taskId">,
    tellsOfChanges: (result: ResultOf<Name>) => boolean = () => false,
  ): Promise<ResultOf<Name> | null> {
    const task = runTask(command, args, { "rule-progress": (now) => (this.progress = now) });
    this.#task = task;
    const { onPage } = this;
    const { open } = pageNow();
    showWorkAt(task.id, {
      get isOpen() {
        return onPage.isOpen;
      },
      open,
      stop: () => this.ask(),
    });
    try {
      const result = await task.result;
      if (!this.isAsked || tellsOfChanges(result)) return result;
    } catch (failure) {
      // That is its refusal when it has stopped before it changed anything.
      if (!this.isAsked || codeOf(failure) !== "task.stopped") throw failure;
    } finally {
      [this.#task, this.isAsked, this.progress] = [null, false, undefined];
    }
    toast.info(t("automations.stoppedEarly"));
    return null;
  }
}
