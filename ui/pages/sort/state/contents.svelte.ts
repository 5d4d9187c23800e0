// Content analysis on the sort page: whether it is on, how much of the folder has been read, and reading the rest.
import { analytics } from "../../../analytics/analytics";
import { call, listen } from "../../../bridge/bridge";
import { sayFailure } from "../../../text/say";
import { isOn } from "../../../bridge/isOn";
import { toast } from "../../../components/toast.svelte";
import type { OcrStatus, SpaceKgStats } from "../../../generated/commands";
import { latest } from "../../../lib/latest";
import { canBeRead, isPending, withSignals } from "../../../plan/contents";
import { mayRead } from "../../../spaces/mayRead";
import { addSpace } from "../../../spaces/spaces.svelte";
import { t } from "../../../text/language.svelte";
import { analysisMessage, readinessBanner, type AnalysisMessage } from "../logic/readiness";
import type { Folder } from "./folder.svelte";

const kSetting = "content_analysis_enabled";

export class Contents {
  isOn = $state(false);
  isSaving = $state(false);
  hasSaveFailed = $state(false);

  areSignalsKnown = $state(true);
  stats = $state.raw<SpaceKgStats>();
  indexing = $state.raw<{ processed: number; total: number }>();
  message = $state.raw<AnalysisMessage>(); // How the last indexing ended.
  looked: Promise<void> = Promise.resolve(); // The files of the newest scan have their signals.
  #ocr = $state.raw<OcrStatus>();

  readonly #folder: Folder;
  readonly #newestSetting = latest();
  readonly #newestSignals = latest();
  readonly #newestIndexing = latest();
  #bannerToldFor = "";

  constructor(folder: Folder) {
    this.#folder = folder;
  }

  readonly read = $derived.by(() => this.#folder.files.filter(({ hasContent }) => hasContent).length);
  readonly pending = $derived.by(() => this.#folder.files.filter(isPending).length);
  readonly banner = $derived.by(() => readinessBanner(this.#folder.files, this.#ocr));

  // Music and archives, which hold no text, don't count.
  readonly unread = $derived.by(() => this.#folder.files.filter(canBeRead).length);

  get isAllRead(): boolean {
    return this.areSignalsKnown && this.read > 0 && this.unread === 0;
  }

  // Whether "Analyze contents" can lead to another plan.
  get isWorthReading(): boolean {
    return this.isAllRead || this.unread > 0;
  }

  get isIndexed(): boolean {
    return (this.stats?.fileCount ?? 0) > 0;
  }

  async readSetting() {
    const isCurrent = this.#newestSetting();
    const isStored = await isOn(kSetting);
    if (isCurrent()) this.isOn = isStored;
  }

  toggle = async (isOn: boolean) => {
    this.hasSaveFailed = !(await this.#save(isOn).then(
      () => true,
      () => false,
    ));
    if (!this.hasSaveFailed) await this.refresh();
  };

  // For a button that goes on to sort. Answers whether it may.
  async turnOn(): Promise<boolean> {
    await this.toggle(true);
    if (this.hasSaveFailed) toast.error(t("uiux.sort.analysisSaveFailed"));
    return !this.hasSaveFailed;
  }

  // After a scan, and when the person comes back from other settings.
  look() {
    this.looked = this.#look();
  }

  // Gives the folder's files their newest signals. Nothing when the index cannot tell.
  refresh = async () => {
    const { files, scanId } = this.#folder;
    const isCurrent = this.#newestSignals();
    const known = await withSignals(files);
    if (isCurrent() && this.#folder.scanId === scanId) {
      this.areSignalsKnown = known !== undefined;
      if (known) this.#folder.files = known;
    }
    return known;
  };

  // "Analyze contents". Also when all seems read: the words may be known, and the people and topics not.
  analyze = async () => {
    if (this.indexing) return void toast.info(t("sort.toast.alreadyAnalyzing"));
    if (!(await mayRead(this.unread))) return;
    const isCurrent = this.#newestIndexing();
    this.message = undefined;
    this.indexing = { processed: 0, total: this.#folder.fileCount };
    const message = await this.#index(isCurrent).catch((failure) => ({
      lines: [t("sort.toast.analyzeContentsFailed", { error: sayFailure(failure) })],
      isError: true,
    }));
    if (!isCurrent()) return;
    this.message = message;
    this.indexing = undefined;
  };

  // For another folder. What is being read goes on, and the frame shows it.
  clear() {
    this.#newestIndexing();
    this.stats = this.indexing = this.message = undefined;
    this.areSignalsKnown = true;
  }

  async #save(isOn: boolean) {
    const before = this.isOn;
    this.#newestSetting();
    this.isOn = isOn;
    this.isSaving = true;
    try {
      await call("save_setting", { key: kSetting, value: String(isOn) });
      if (isOn !== before) analytics.trackSettingChanged(kSetting, isOn);
    } catch (failure) {
      this.isOn = before;
      throw failure;
    } finally {
      this.isSaving = false;
    }
  }

  async #look() {
    const { path, scanId, files } = this.#folder;
    if (!path) return;
    const [stats, ocr] = await Promise.all([
      call("get_space_stats_cmd", { folderPath: path }).catch(() => undefined),
      call("get_ocr_status").catch(() => undefined),
      this.refresh().then((known) => known ?? this.refresh()),
    ]);
    if (this.#folder.scanId !== scanId) return;
    this.stats = stats;
    this.#ocr = ocr;
    if (files.length) this.#track();
  }

  async #index(isCurrent: () => boolean): Promise<AnalysisMessage> {
    const { path, depth: maxDepth, includeSubfolders } = this.#folder;
    await this.#save(true);
    await addSpace(path);
    const deviceId = await call("get_or_create_device_id");
    const release = await listen("ingestion-progress", ({ payload }) => {
      if (isCurrent() && payload.directory === path && payload.total) this.indexing = payload;
    });
    const run = await call("ingest_directory", { directory: path, deviceId, maxDepth }).finally(release);
    if (isCurrent()) await this.#look();
    const hasUnseenSubfolders =
      run.totalFiles === 0 && !includeSubfolders && (await this.#folder.hasSubfolders());
    return analysisMessage(run, { hasReadFiles: this.read > 0, hasUnseenSubfolders });
  }

  #track() {
    const { files, path } = this.#folder;
    const count = (test: (file: (typeof files)[number]) => unknown) => files.filter(test).length;
    analytics.trackSort("readiness_checked", {
      total: files.length,
      pending: this.pending,
      unreadable: count(({ readiness }) => readiness === "unreadable"),
      ocr_enabled: this.#ocr?.enabled ?? false,
      signals_failed: !this.areSignalsKnown,
      with_gps: count(({ exifGpsLatitude }) => typeof exifGpsLatitude === "number"),
      with_country: count(({ exifLocationCountry }) => exifLocationCountry),
    });
    if (!this.banner || this.#bannerToldFor === path) return;
    this.#bannerToldFor = path;
    analytics.trackSort("readiness_banner_shown", { variant: this.banner });
  }
}
