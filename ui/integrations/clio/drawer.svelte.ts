// The way of a folder to Clio: pick → (precheck → analyzing →) matching → review → uploading.
import { analytics } from "../../analytics/analytics";
import { call } from "../../bridge/bridge";
import { errorText } from "../../bridge/failure";
import { isOn } from "../../bridge/isOn";
import { pickFolder } from "../../bridge/pickFolder";
import { runTask, type Task } from "../../bridge/runTask";
import type { ClioFileMatch, ClioMatchStats, FileForMatching } from "../../generated/commands";
import { mayRead } from "../../spaces/mayRead";
import { list, t } from "../../text/language.svelte";
import { say, sayFailure } from "../../text/say";
import type { TextKey } from "../../text/tables";
import {
  countAnalyzed,
  countUnread,
  isUnreadable,
  kDepth,
  listFiles,
  pathBelow,
  readStamps,
  withContents,
  type Listing,
} from "./files";
import { renewMatters, type Matter } from "./matters";
import { belongsElsewhere, decisionOf, isLikely, isNear, isReady, rowOfMatch, type Row } from "./rows";
import { jobCalled, type DrawerWish, type Job } from "./uploads.svelte";

const kAnalysis = "content_analysis_enabled";
const kFewFiles = 5;
const kMostReadUnasked = 20;
const kMostPasses = 6;
const kBatch = 50;
const kMostNamed = 5;

type Phase = "opening" | "pick" | "precheck" | "enabling" | "analyzing" | "matching" | "review" | "uploading";

let archives = $state(true); // As last chosen, also in an earlier drawer.

export class Drawer {
  phase = $state<Phase>("opening");
  folder = $state("");
  error = $state("");
  readonly matter: Matter | undefined;

  listing = $state.raw<Listing>({ files: [], stamps: new Map(), alreadyUploaded: 0, total: 0 });
  isAnalysisOn = $state(false);
  matched = $state<number>(); // Of the listing's files, once matching has begun.
  rows = $state.raw<readonly Row[]>([]);
  renames = $state(true);
  job = $state.raw<Job>();

  #hasAnalyzed = false;
  #isClosed = false;
  #pass: Task<unknown> | undefined;

  constructor({ folder = "", matter, job }: DrawerWish) {
    this.folder = folder;
    this.matter = matter;
    void this.#showJob(job);
    void renewMatters();
  }

  get archives() {
    return archives;
  }
  set archives(wanted) {
    archives = wanted;
  }

  // Uploads go on; analyzing and matching end.
  close() {
    this.#isClosed = true;
    void this.#pass?.stop("teardown");
  }

  startOver() {
    this.folder ||= this.job?.folder ?? "";
    [this.phase, this.job, this.error] = ["pick", undefined, ""];
  }

  async chooseFolder() {
    await this.#step("pick", "pick", "clio.sort.folderPickerError", async () => {
      this.folder = (await pickFolder()) ?? this.folder;
    });
  }

  async buildPreview() {
    if (this.phase !== "pick") return;
    [this.matched, this.#hasAnalyzed] = [undefined, false];
    await this.#step("matching", "pick", "clio.sort.matchingFailed", async () => {
      this.listing = await listFiles(this.folder);
      const { files, alreadyUploaded: count } = this.listing;
      if (files.length === 0)
        throw count ? t("clio.sort.allAlreadyUploaded", { count }) : t("clio.sort.noFilesFound");
      await Promise.all([this.#readContents(), renewMatters()]); // The drawer may be open for long.
      this.isAnalysisOn = await isOn(kAnalysis);
      if (this.matter) return this.#match();
      const unread = countUnread(this.listing.files);
      const areMostKnown = countAnalyzed(this.listing.files) >= files.length / 2;
      if (this.isAnalysisOn ? unread === 0 : files.length < kFewFiles || areMostKnown) return this.#match();
      this.phase = "precheck";
      if (this.isAnalysisOn && unread <= kMostReadUnasked) await this.analyze();
    });
  }

  async matchByNames() {
    if (this.phase !== "precheck") return;
    await this.#step("matching", "precheck", "clio.sort.matchingFailed", async () => {
      await this.#readContents();
      await this.#match();
    });
  }

  async turnAnalysisOn() {
    if (this.phase !== "precheck") return;
    const file_count = this.listing.files.length;
    if (!(await mayRead(file_count))) return;
    await this.#step("enabling", "precheck", "clio.sort.analysisFailed", async () => {
      await call("save_setting", { key: kAnalysis, value: "true" });
      analytics.trackSettingChanged(kAnalysis, true);
      analytics.track("clio_content_analysis_enabled", { source: "clio_precheck", file_count });
      await this.#analyze();
    });
  }

  async analyze() {
    if (this.phase === "precheck" && (await mayRead(countUnread(this.listing.files)))) await this.#analyze();
  }

  async #analyze() {
    await this.#step("analyzing", "precheck", "clio.sort.analysisFailed", async () => {
      this.isAnalysisOn = await isOn(kAnalysis);
      if (!this.isAnalysisOn) return void (this.phase = "precheck");
      await this.#readContents(); // Until the analysis was on, nobody knew which can be read.
      const file_count = this.listing.files.length;
      let unread = countUnread(this.listing.files);
      analytics.track("clio_analyze_started", { file_count, unanalyzed_count: unread });
      const deviceId = await call("get_or_create_device_id");
      for (let pass = 0; pass < kMostPasses && !this.#isClosed; ++pass) {
        this.#pass = runTask("ingest_directory", { directory: this.folder, deviceId, maxDepth: kDepth });
        await this.#pass.result;
        const before = unread;
        await this.#readContents();
        unread = countUnread(this.listing.files);
        if (unread === 0 || unread >= before) break;
      }
      this.#hasAnalyzed = true;
      await this.#match();
    });
  }

  replace(changed: readonly Row[]) {
    if (this.phase !== "review") return;
    const byPath = new Map(changed.map((row) => [row.path, row]));
    this.rows = this.rows.map((row) => byPath.get(row.path) ?? row);
  }

  async upload() {
    if (this.phase !== "review") return;
    const rows = this.rows
      .filter(isReady)
      .map((row) => (this.renames ? row : { ...row, suggestedName: null }));
    await this.#step("uploading", "review", "clio.sort.uploadFailed", async () => {
      await this.#refuseChanged(rows);
      const request = { sourceRoot: this.folder, archiveEnabled: archives, decisions: rows.map(decisionOf) };
      const renamed_count = rows.filter(({ suggestedName }) => suggestedName).length;
      analytics.track("clio_upload_started", { file_count: rows.length, renamed_count });
      const id = await call("clio_enqueue_upload_batch", request).catch((failure) => {
        analytics.track("clio_upload_failed", { error_code: "enqueue_failed", message: errorText(failure) });
        throw failure;
      });
      this.job = jobCalled(id);
      this.job.begin(this.folder, rows);
    });
  }

  async pause(isPaused: boolean) {
    const job = this.job!;
    await this.#step("uploading", "uploading", "clio.sort.uploadFailed", () => job.pause(isPaused));
  }

  async #step(phase: Phase, afterFailure: Phase, failed: TextKey, work: () => Promise<void>) {
    [this.phase, this.error] = [phase, ""];
    try {
      await work();
    } catch (failure) {
      [this.phase, this.error] = [afterFailure, sayFailure(failure) || t(failed)];
    }
  }

  // Somebody who comes from a matter in Clio wants to upload into it, whatever runs meanwhile.
  async #showJob(wanted: Job | undefined) {
    const active =
      wanted || this.matter ? null : await call("clio_get_active_queue_status").catch(() => null);
    const job = wanted ?? (active ? jobCalled(active.job_id) : undefined);
    if (job?.rows.length === 0) await job.catchUp().catch((failure) => (this.error = sayFailure(failure)));
    [this.job, this.phase] = [job, job ? "uploading" : "pick"];
  }

  // A review takes a while, and a scanner reuses its names. From its start on the queue sees to this itself.
  async #refuseChanged(rows: readonly Row[]) {
    const stamps = await readStamps(this.folder);
    const before = this.listing.stamps;
    const changed = new Set(
      rows
        .map(({ path }) => path)
        .filter((path) => stamps.has(path) && stamps.get(path) !== before.get(path)),
    );
    if (changed.size === 0) return;
    for (const path of changed) before.set(path, stamps.get(path)!);
    this.rows = this.rows.map((row) => (changed.has(row.path) ? { path: row.path, action: "skip" } : row));
    const names = [...changed].slice(0, kMostNamed).map((path) => pathBelow(this.folder, path));
    if (changed.size > kMostNamed) names.push("…");
    throw t("clio.sort.changedSincePreview", { names: list(names) });
  }

  async #readContents() {
    this.listing = { ...this.listing, files: await withContents(this.listing.files) };
  }

  // When the model fails, the files that it has not reached get no matter: nothing guesses one.
  async #match() {
    const { files } = this.listing;
    const matches = new Map<string, ClioFileMatch>();
    const stats: Partial<ClioMatchStats> = {};
    [this.phase, this.matched] = ["matching", 0];
    try {
      for (let start = 0; start < files.length && !this.#isClosed; start += kBatch) {
        const batch = await call("clio_match_matters", { files: files.slice(start, start + kBatch) });
        for (const match of batch.results) matches.set(match.file_path, match);
        const error = say(batch.failure ?? "", batch.failurePhrase);
        if (error) this.error = t("clio.sort.matchingStopped", { error });
        for (const name of Object.keys(batch.stats) as (keyof ClioMatchStats)[]) {
          stats[name] = (stats[name] ?? 0) + batch.stats[name];
        }
        this.matched = Math.min(start + kBatch, files.length);
      }
    } catch (failure) {
      this.error = t("clio.sort.matchingStopped", { error: sayFailure(failure) });
    }
    this.#trackPreview(files, [...matches.values()], stats);
    this.#review(
      files.map((file) => ({
        ...this.#rowOf(file.path, matches.get(file.path)),
        isUnreadable: isUnreadable(file),
      })),
    );
  }

  // Whoever comes from a matter means the whole folder for it, but for what surely belongs to another one.
  #rowOf(path: string, match: ClioFileMatch | undefined): Row {
    const row: Row = match ? rowOfMatch(match) : { path, action: "skip" };
    if (!this.matter) return row;
    return match && belongsElsewhere(match, this.matter)
      ? { ...row, action: "skip" }
      : { path, action: "upload", matter: this.matter };
  }

  #review(rows: Row[]) {
    performance.mark("quorva:clio-matched");
    [this.rows, this.phase] = [rows, "review"];
  }

  #trackPreview(files: FileForMatching[], matches: ClioFileMatch[], stats: Partial<ClioMatchStats>) {
    const confidences = matches
      .filter(({ no_match }) => !no_match)
      .map(({ top_confidence }) => top_confidence);
    const matched_count = confidences.filter(isLikely).length;
    analytics.track("clio_sort_preview_generated", {
      ...stats,
      file_count: files.length,
      files_with_entities: countAnalyzed(files),
      analyzed_before_match: this.#hasAnalyzed,
      content_analysis_on: this.isAnalysisOn,
      suggested_name_count: matches.filter(({ suggested_name }) => suggested_name).length,
      matched_count,
      low_confidence_count: matches.length - matched_count,
      near_miss_count: confidences.filter(isNear).length,
    });
  }
}
