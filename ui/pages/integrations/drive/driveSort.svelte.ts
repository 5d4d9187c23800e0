// One sort of a folder in Drive, from the prompt to its undo: what the drawer shows.
import { analytics } from "../../../analytics/analytics";
import { sayFailure } from "../../../text/say";
import { toast } from "../../../components/toast.svelte";
import { needsReauth, type ServiceFailure } from "../../../integrations/client";
import { number, t } from "../../../text/language.svelte";
import { driveCalls, isBad, type Applied, type Preview, type Row, type Undone } from "./driveCalls";

type Phase = "idle" | "previewing" | "preview-ready" | "applying" | "done" | "undone" | "reauth" | "error";

const kPauseBetweenLooks = 1_000; // ms

export class DriveSort {
  phase = $state<Phase>("idle");
  prompt = $state("");
  renamesFiles = $state(false);
  includesSubfolders = $state(false);
  error = $state("");
  preview = $state.raw<Preview>();
  rows = $state<Row[]>([]); // As the person has edited them.
  readonly rowsToApply = $derived(
    this.rows.filter((row) => !isBad(row) && (row.targetFolder.trim() || row.renamed_file)),
  );
  movedSoFar = $state(0);
  isStopping = $state(false);
  applied = $state.raw<Applied>();
  undone = $state.raw<Undone>();
  isUndoing = $state(false);

  readonly folder: { id: string; name: string };
  readonly #onchange: () => void;
  readonly #closing = new AbortController();

  // `onchange`: files may have moved, or the connection has ended.
  constructor(folder: { id: string; name: string }, onchange: () => void) {
    this.folder = folder;
    this.#onchange = onchange;
  }

  get isMovingFiles(): boolean {
    return this.phase === "applying" || this.isUndoing;
  }

  close() {
    this.#closing.abort();
  }

  async makePreview() {
    const prompt = this.prompt.trim();
    if (this.phase !== "idle") return;
    if (!prompt) return void toast.warning(t("drive.toast.promptRequired"));
    this.phase = "previewing";
    const { wantsNewNames } = await import("../../../chat/requests/reader");
    const wish = {
      folder_id: this.folder.id,
      rename_files: this.renamesFiles || (await wantsNewNames(prompt, this.folder.name)),
      include_subdirectories: this.includesSubfolders,
    };
    analytics.track("drive_sort_started", { ...wish, prompt_length: prompt.length });
    const track = this.#timed();
    try {
      const preview = await driveCalls.preview({ ...wish, prompt }, this.#closing.signal);
      this.preview = preview;
      this.rows = preview.sortingPlan;
      this.phase = "preview-ready";
      track("drive_sort_preview_generated", {
        file_count: this.rows.length,
        new_folder_count: preview.newFolders.length,
      });
    } catch (failure) {
      if (this.#closing.signal.aborted) return;
      track("drive_sort_preview_failed", this.#fail(failure));
      this.#onchange();
    }
  }

  reprompt() {
    this.preview = undefined;
    this.movedSoFar = 0;
    this.rows = [];
    this.phase = "idle";
  }

  tryAgain() {
    this.phase = this.preview ? "preview-ready" : "idle";
  }

  async apply() {
    if (this.phase !== "preview-ready" || !this.preview) return;
    const { job_id } = this.preview;
    this.phase = "applying";
    this.isStopping = false;
    void this.#countMoves(job_id);
    const track = this.#timed();
    try {
      this.applied = await driveCalls.apply(this.preview, this.rowsToApply, this.includesSubfolders);
      this.phase = "done";
      const { moved, skipped, failed } = this.applied;
      track("drive_sort_applied", { job_id, file_count: moved, skipped, failed });
    } catch (failure) {
      track("drive_sort_apply_failed", { job_id, ...this.#fail(failure) });
      if ((failure as ServiceFailure).status === 0) this.error = t("drive.cutOff");
    }
    this.#onchange();
  }

  // The apply or undo ends after the file that is on its way, and answers what has moved.
  async stop() {
    if (!this.isMovingFiles || this.isStopping) return;
    this.isStopping = true;
    try {
      await driveCalls.stop(this.preview!.job_id);
    } catch (failure) {
      this.isStopping = false;
      toast.error(sayFailure(failure));
    }
  }

  async undo() {
    if (!this.applied || this.isUndoing) return;
    const { job_id, moved } = this.applied;
    this.isUndoing = true;
    this.isStopping = false;
    analytics.track("drive_sort_undo", { job_id, folder_id: this.folder.id, file_count: moved });
    try {
      this.undone = await driveCalls.undo(job_id);
      const { failed, stopped, restored_total: restored = this.undone.restored } = this.undone;
      if (failed > 0)
        toast.warning(t("drive.toast.undoPartial", { restored: number(restored), failed: number(failed) }));
      else if (!stopped) toast.success(t("drive.toast.undoSuccess", { count: restored }));
      this.phase = "undone";
    } catch (failure) {
      if (needsReauth(failure)) this.phase = "reauth";
      else toast.error(t("drive.toast.undoFailed", { error: sayFailure(failure) }), 10_000);
    }
    this.isUndoing = false;
    this.#onchange();
  }

  // The apply answers only at its end, but the list of jobs tells how far it is.
  async #countMoves(id: string) {
    while (this.phase === "applying") {
      const jobs = await driveCalls.jobs().catch(() => []); // What is wrong, the apply tells.
      this.movedSoFar = jobs.find(({ job_id }) => job_id === id)?.moved ?? this.movedSoFar;
      await new Promise((resolve) => setTimeout(resolve, kPauseBetweenLooks));
    }
  }

  // Answers the facts for the usage event.
  #fail(failure: unknown) {
    this.error = sayFailure(failure);
    this.phase = needsReauth(failure) ? "reauth" : "error";
    return { error_code: String((failure as ServiceFailure).status), classified: this.phase };
  }

  #timed() {
    const begin = Date.now();
    return (event: string, facts: object) =>
      analytics.track(event, { ...facts, folder_id: this.folder.id, duration_ms: Date.now() - begin });
  }
}
