// The folder that will be sorted, and what a look into it has told.
import { call } from "../../../bridge/bridge";
import { sayFailure } from "../../../text/say";
import { toast } from "../../../components/toast.svelte";
import type { CloudStorageCheck, WalkErrorSummary } from "../../../generated/commands";
import { analytics } from "../../../analytics/analytics";
import { scanDepth } from "../../../plan/duplicates";
import { latest } from "../../../lib/latest";
import type { ScannedFile } from "../../../plan/planReview";
import { number, t } from "../../../text/language.svelte";
import type { Provider } from "./provider.svelte";

export class Folder {
  path = $state("");
  includeSubfolders = $state(false);
  isScanning = $state(false); // What is shown is what the scan before it found.
  files = $state.raw<readonly ScannedFile[]>([]);
  neverEmpty: readonly string[] | undefined; // Folders with something that no sort takes.
  unfinished = $state(0); // Downloads that no sort takes before they are whole.
  scanId = 0; // Changes when the files are others.
  fileCount = $state(0);
  overflow = $state.raw<{ total: number; cap: number }>(); // More files than one sort takes.
  failure = $state("");
  cloudWarning = $state("");
  walkWarning = $state("");

  readonly #provider: Provider;
  readonly #newest = latest();

  constructor(provider: Provider) {
    this.#provider = provider;
  }

  get depth(): number {
    return scanDepth(this.includeSubfolders);
  }

  async hasSubfolders(): Promise<boolean> {
    const folders = await call("list_top_level_subdirs", { path: this.path }).catch(() => []);
    return folders.length > 0;
  }

  // All that it holds lies in subfolders, and these were not looked into.
  async isHollow(): Promise<boolean> {
    const { scanId } = this;
    const isEmpty = !this.fileCount && !this.failure && !this.includeSubfolders;
    return isEmpty && (await this.hasSubfolders()) && this.scanId === scanId;
  }

  // Answers false when something newer has begun meanwhile: then nothing has changed. `isNewestOnly` takes as many
  // of the newest files as fit into one sort.
  async scan(isNewestOnly = false): Promise<boolean> {
    const isCurrent = this.#newest();
    this.isScanning = true;
    try {
      return await this.#scan(isNewestOnly, isCurrent);
    } finally {
      if (isCurrent()) this.isScanning = false;
    }
  }

  async #scan(isNewestOnly: boolean, isCurrent: () => boolean): Promise<boolean> {
    const { path } = this;
    await this.#provider.confirm();
    const options = {
      path,
      maxDepth: this.depth,
      excludePatterns: [],
      includeHidden: false,
      scanMode: this.#provider.isCloud ? ("ai" as const) : ("aiLocal" as const),
      fileCap: null,
    };

    if (!isNewestOnly) {
      const count = await call("count_files_fast", options).catch((failure) => {
        console.warn("[sort] the files could not be counted:", failure);
      });
      if (!isCurrent()) return false;
      if (count?.exceeds_cap) {
        this.#forget();
        this.fileCount = count.total;
        this.overflow = count;
        this.#takeErrors(count.walk_errors, "count_files_fast");
        return true;
      }
    }

    try {
      const sortBy = isNewestOnly ? "mtime_desc" : null;
      const found = await call("get_files_for_sorting", { ...options, sortBy });
      if (!isCurrent()) return false;
      this.#forget();
      this.files = found.files;
      this.neverEmpty = found.never_empty;
      this.unfinished = found.unfinished;
      this.fileCount = found.files.length;
      this.#takeErrors(found.walk_errors, "get_files_for_sorting");
      if (found.truncated) {
        const { cap, total_scanned: total } = found;
        toast.warning(t("sort.toast.scanTruncated", { cap: number(cap), total: number(total) }));
      }
    } catch (failure) {
      if (!isCurrent()) return false;
      this.#forget();
      this.failure = t("sort.error.scanFolder", { error: sayFailure(failure) });
      return true;
    }

    const cloud = await call("check_cloud_storage", { path }).catch(() => undefined);
    if (!isCurrent()) return false;
    this.cloudWarning = cloud?.isCloudStorage ? this.#cloudWarning(cloud) : "";
    return true;
  }

  // A scan that still runs is forgotten.
  clear() {
    this.#newest();
    this.#forget();
    this.path = "";
    this.includeSubfolders = this.isScanning = false;
  }

  #forget() {
    ++this.scanId;
    this.files = [];
    this.fileCount = this.unfinished = 0;
    this.overflow = undefined;
    this.failure = this.cloudWarning = this.walkWarning = "";
  }

  #takeErrors({ count, samples }: WalkErrorSummary, operation: string) {
    if (count === 0) return;
    const isDenied = samples.some(({ permission_denied }) => permission_denied);
    this.walkWarning = t(isDenied ? "sort.warning.walkErrorsPermission" : "sort.warning.walkErrors", {
      count,
    });
    const facts = { file_count: this.fileCount, folder_path: this.path, operation };
    analytics.trackScanWalkErrors(count, samples, facts);
  }

  #cloudWarning({ provider, totalFiles: total, availableLocally }: CloudStorageCheck): string {
    const cloudOnly = total - availableLocally;
    const name = provider ?? t("sort.cloudWarning.unknownProvider");
    if (cloudOnly > 0) {
      const counts = { cloudOnly: number(cloudOnly), total: number(total) };
      return t("sort.cloudWarning.someCloudOnly", { provider: name, ...counts });
    }
    return this.fileCount === 0 ? t("sort.cloudWarning.mayBeUnavailable", { provider: name }) : "";
  }
}
