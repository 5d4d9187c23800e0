// Reads whole folders into the index. The core does that in passes, which are repeated here until nothing remains.
// A pass that another page has begun shows its progress too, but its end is not announced.
import { SvelteMap, SvelteSet } from "svelte/reactivity";
import { analytics } from "../../../analytics/analytics";
import { call, listen } from "../../../bridge/bridge";
import { modelFailureAmong } from "../../../bridge/failure";
import { say, sayFailure } from "../../../text/say";
import { runTask, type Task } from "../../../bridge/runTask";
import { toast } from "../../../components/toast.svelte";
import type {
  IngestDirectoryResult,
  IngestionProgress,
  SaidPhrase,
  Space,
} from "../../../generated/commands";
import { isInside, onOneLine } from "../../../lib/paths";
import { mayReadFolders } from "../../../spaces/mayRead";
import { spaces } from "../../../spaces/spaces.svelte";
import { countOf, earlierFiles, kStalled, type Count } from "../../../state/indexing.svelte";
import { navigate, route } from "../../../state/router.svelte";
import { sentences, t } from "../../../text/language.svelte";

const kMostPasses = 200;
const kEveryLevel = 4_096; // No path is longer. While it is watched, new files are read as far down.
const kShown = 10_000; // ms

interface Finished {
  space: Space;
  looseCount: number; // Those that a sort would take.
  modelFailure?: SaidPhrase; // So in some files, no people or topics were looked for.
}

export class Indexing {
  finished = $state.raw<Finished>(); // What was read last, until the person closes it.
  readonly #counts = new SvelteMap<string, Count>(); // By folder.
  readonly #passes = new Map<string, Task<unknown>>(); // The running one of each own run.
  readonly #stopped = new SvelteSet<string>();
  readonly #watchdogs = new Map<string, ReturnType<typeof setTimeout>>();
  readonly #listening = listen("ingestion-progress", ({ payload }) => this.#hear(payload));

  // Of the folder, or of one inside it.
  countOf(folder: string): Count | undefined {
    return this.#counts.get(folder) ?? [...this.#counts].find(([other]) => isInside(other, folder))?.[1];
  }

  isOwn(folder: string): boolean {
    return earlierFiles.has(folder);
  }

  isStopping(folder: string): boolean {
    return this.#stopped.has(folder);
  }

  // The files that are being read are finished, and all that was read stays in the index.
  stop(folder: string) {
    if (!this.isOwn(folder)) return;
    this.#stopped.add(folder);
    void this.#passes.get(folder)?.stop();
  }

  // One folder after the other. When there is much to read, the person is asked first, unless they have been:
  // `wasAsked`. `rereadsEmpty`: also those files that were read before, and in which no details were found. Answers how
  // many files there were to read in each, or nothing where that is unknown.
  async index(folders: readonly string[], { rereadsEmpty = false, wasAsked = false } = {}) {
    const counts: (number | undefined)[] = [];
    if (!wasAsked && !(await mayReadFolders(folders, rereadsEmpty))) return counts;
    for (const [place, folder] of folders.entries())
      counts.push(await this.#index(folder, rereadsEmpty, folders.slice(place + 1)));
    return counts;
  }

  // For whoever has pressed a button: it also says why there was nothing to read.
  async indexAndTell(folderPath: string, options = {}) {
    if ((await this.index([folderPath], options))[0] !== 0) return;
    const { fileCount } = await call("get_space_stats_cmd", { folderPath });
    toast.info(t(fileCount ? "sort.analyze.allRead" : "spaces.nothingToRead"));
  }

  async #index(folder: string, rereadsEmpty: boolean, followedBy: string[]): Promise<number | undefined> {
    if (this.isOwn(folder)) return undefined;
    earlierFiles.set(folder, 0);
    this.#show(folder, { current: 0, total: 0 });
    try {
      const end = await this.#runPasses(folder, {
        followedBy,
        refreshEmptyBefore: rereadsEmpty ? new Date().toISOString() : null,
      });
      if (this.isStopping(folder)) return undefined;
      if (end.files > 0) await this.#tellEnd(folder, end.modelFailure);
      return end.files;
    } catch (failure) {
      toast.error(t("uiux.folders.indexFailed", { error: sayFailure(failure) }));
      return undefined;
    } finally {
      for (const notes of [earlierFiles, this.#passes, this.#stopped]) notes.delete(folder);
      this.#hide(folder);
    }
  }

  async #runPasses(directory: string, options: { followedBy: string[]; refreshEmptyBefore: string | null }) {
    await this.#listening;
    const deviceId = await call("get_or_create_device_id");
    let files = 0;
    let modelFailure: SaidPhrase | undefined;
    for (
      let passes = 0;
      passes < kMostPasses && spaceAt(directory) && !this.isStopping(directory);
      ++passes
    ) {
      const task = runTask("ingest_directory", {
        directory,
        deviceId,
        maxDepth: kEveryLevel,
        ...options,
      });
      this.#passes.set(directory, task);
      const pass = await task.result;
      earlierFiles.set(directory, (files += pass.totalFiles));
      modelFailure ??= pass.errorPhrases?.map(modelFailureAmong).find(isLasting);
      if (!isWorthRepeating(pass)) break;
    }
    return { files, modelFailure };
  }

  // On the Folders page, and to whoever is elsewhere by a notice that goes by itself.
  async #tellEnd(folderPath: string, modelFailure?: SaidPhrase) {
    const { fileCount } = await call("get_space_stats_cmd", { folderPath });
    const space = spaceAt(folderPath);
    if (!space || !fileCount) return; // Its drive may have gone meanwhile.
    const finished = { space, looseCount: (await countLoose(folderPath)) ?? 0, modelFailure };
    analytics.track("indexing_complete_nudge_shown", { files: fileCount, page: "spaces" });
    if (route.path === "/spaces") return void (this.finished = finished);
    if (finished.looseCount === 0) return void toast.success(finishedText(finished));
    const action = { label: t("spaces.indexDoneSortNow"), run: () => sortNow(space) };
    toast.withAction(finishedText(finished), action, "success", kShown, `indexed:${space.id}`);
  }

  // Rules, sorts and undos move them.
  async countLooseAgain() {
    const { finished } = this;
    if (!finished) return;
    const looseCount = await countLoose(finished.space.folderPath);
    if (looseCount !== undefined && this.finished === finished) this.finished = { ...finished, looseCount };
  }

  #hear(progress: IngestionProgress) {
    const { directory, currentFile } = progress;
    if (currentFile) this.#show(directory, countOf(progress));
    else if (!this.isOwn(directory)) this.#hide(directory);
  }

  #show(folder: string, count: Count) {
    this.#counts.set(folder, count);
    clearTimeout(this.#watchdogs.get(folder));
    const watchdog = setTimeout(() => {
      console.warn("[spaces] indexing has stalled");
      this.#hide(folder);
    }, kStalled);
    this.#watchdogs.set(folder, watchdog);
  }

  #hide(folder: string) {
    clearTimeout(this.#watchdogs.get(folder));
    this.#watchdogs.delete(folder);
    this.#counts.delete(folder);
  }
}

// Others say only how one answer has failed.
const kFailedAnswers = ["llm.unreadable", "llm.cut_short", "llm.timed_out", "llm.too_much", "llm.busy"];
const isLasting = (failure?: SaidPhrase) => !!failure && !kFailedAnswers.includes(failure.code);

const countLoose = (path: string) =>
  call("count_files_fast", { path, maxDepth: 1 }).then(
    ({ total }) => total,
    () => undefined,
  );

const spaceAt = (folder: string) => spaces.all.find(({ folderPath }) => folderPath === folder);

// After a pass in which every file failed, the next would try the same ones.
function isWorthRepeating({ totalFiles, remaining, stoppedEarly, errors }: IngestDirectoryResult): boolean {
  return remaining > 0 && !stoppedEarly && totalFiles > errors.length;
}

export function finishedText({ space, looseCount, modelFailure }: Finished): string {
  return sentences([
    t("spaces.indexDone", { name: onOneLine(space.name) }),
    looseCount > 0 && t("spaces.indexDoneLoose", { count: looseCount }),
    modelFailure && t("spaces.indexDoneNoModel"),
    modelFailure && modelFailure.code !== "llm.no_model" && say("", modelFailure),
  ]);
}

export function sortNow({ folderPath }: Space) {
  analytics.trackClick("index_done_sort_now", "spaces");
  navigate(`/sort?folder=${encodeURIComponent(folderPath)}`);
}
