// One folder of papers on its way into Zotero: what the drawer shows.
import { analytics } from "../../../analytics/analytics";
import { call } from "../../../bridge/bridge";
import { sayFailure } from "../../../text/say";
import { pickFolder } from "../../../bridge/pickFolder";
import { toast } from "../../../components/toast.svelte";
import type { FileMetadata } from "../../../generated/commands";
import { latest } from "../../../lib/latest";
import { t } from "../../../text/language.svelte";
import { topOfLibrary, zoteroCalls, type Collection, type Job, type Paper } from "./zoteroCalls";

export const kMostPapers = 50;
const kLongestText = 15_000;

export class ZoteroSort {
  phase = $state<"pick" | "extracting" | "previewing" | "review" | "applying" | "done">("pick");
  folder = $state("");
  pdfs = $state.raw<FileMetadata[]>([]);
  alreadyThere = $state(0); // In the folder, and in the library from an earlier sort.
  isListing = $state(false);
  collection = $state.raw<Collection | undefined>(topOfLibrary());
  prompt = $state(t("zotero.defaultPrompt"));
  error = $state("");
  papersRead = $state(0);
  job = $state.raw<Job>();
  result = $state.raw({ created: 0, failed: 0 });

  readonly #newestListing = latest();
  #stop = new AbortController();

  get isWorking(): boolean {
    return this.phase === "extracting" || this.phase === "previewing" || this.phase === "applying";
  }

  get canPreview(): boolean {
    return (
      !this.isListing && this.pdfs.length > 0 && this.collection !== undefined && this.prompt.trim() !== ""
    );
  }

  async chooseFolder() {
    try {
      const folder = await pickFolder();
      if (folder) await this.#list(folder);
    } catch (failure) {
      this.error = sayFailure(failure) || t("zotero.error.folderPicker");
    }
  }

  async preview() {
    if (this.phase !== "pick" || !this.canPreview) return;
    const { signal } = (this.#stop = new AbortController());
    const collection = this.collection!;
    this.error = "";
    try {
      const papers = await this.#readPapers(signal);
      this.phase = "previewing";
      analytics.track("zotero_preview_started", {
        collection_key: collection.key || "library_root",
        file_count: papers.length,
        files_with_text: papers.filter(({ text_content }) => text_content).length,
      });
      this.job = await zoteroCalls.preview(collection, this.prompt.trim(), papers, signal);
      this.phase = "review";
    } catch (failure) {
      if (signal.aborted) return;
      this.error = sayFailure(failure) || t("zotero.error.buildPlan");
      this.phase = "pick";
    }
  }

  // Also stops a preview.
  back() {
    this.#stop.abort();
    this.error = "";
    this.phase = "pick";
  }

  // Again after a failure: the service makes only what is missing.
  async apply() {
    if (!this.job || this.isWorking) return;
    const { job_id, plan } = this.job;
    this.error = "";
    this.phase = "applying";
    analytics.track("zotero_apply_started", {
      job_id,
      file_count: plan.items.length,
      new_collections: plan.newCollections.length,
    });
    try {
      const { created, failed } = (this.result = await zoteroCalls.apply(this.job));
      this.phase = "done";
      analytics.track("zotero_apply_completed", { job_id, created, failed });
      if (created > 0) toast.success(t("integrations.createdItemsInZotero", { count: created }));
    } catch (failure) {
      this.error = sayFailure(failure) || t("zotero.error.applyFailed");
      this.phase = "review";
    }
  }

  async #list(path: string) {
    const isNewest = this.#newestListing();
    [this.folder, this.pdfs, this.alreadyThere, this.error, this.isListing] = [path, [], 0, "", true];
    try {
      const { files } = await call("get_files_for_sorting", {
        path,
        maxDepth: 4,
        includeHidden: false,
        sortBy: "name",
      });
      const pdfs = files.filter(({ name }) => /\.pdf$/i.test(name));
      const filed = await this.#filedAmong(pdfs);
      if (!isNewest()) return;
      this.pdfs = pdfs.filter(({ path }) => !filed.has(path)).slice(0, kMostPapers);
      this.alreadyThere = filed.size;
      if (pdfs.length === 0) this.error = t("zotero.error.noPdfs");
    } catch (failure) {
      if (isNewest()) this.error = sayFailure(failure) || t("zotero.error.listFiles");
    } finally {
      if (isNewest()) this.isListing = false;
    }
  }

  // Without an answer the preview still leaves them out.
  async #filedAmong(pdfs: readonly FileMetadata[]): Promise<Set<string>> {
    const files = pdfs.map(({ path, size }) => ({ local_path: path, size }));
    const filed = await zoteroCalls.filed(files).catch((failure): string[] => {
      console.warn("[zotero] it is not known which papers are filed:", failure);
      return [];
    });
    return new Set(filed);
  }

  // A paper that cannot be read goes without its text.
  async #readPapers(signal: AbortSignal): Promise<Paper[]> {
    const papers: Paper[] = [];
    this.phase = "extracting";
    for (const { name, path, size } of this.pdfs) {
      this.papersRead = papers.length;
      const text = await call("extract_text_for_classification", { path, maxChars: kLongestText }).catch(
        () => "",
      );
      signal.throwIfAborted();
      papers.push({
        name,
        local_path: path,
        size,
        content_type: "application/pdf",
        ...(text.trim() && { text_content: text }),
      });
    }
    return papers;
  }
}
