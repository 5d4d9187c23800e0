// A few ways to organize a large folder, designed by the model for the person to choose from.
import { call, listen } from "../../bridge/bridge";
import type { SentFileMetadata, SortPlanProgress, TaxonomyOption } from "../../generated/commands";
import type { ScannedFile } from "../../services/planReview";
import { contentLanguageName } from "../../text/language.svelte";
import { kDefaultPrompt } from "./quickPrompts";

const kSlow = 45_000; // Milliseconds, after which the person may go on without it.

export class StructureChoice {
  options = $state.raw<readonly TaxonomyOption[]>([]); // None while they are being designed.
  progress = $state.raw<SortPlanProgress>();
  isSlow = $state(false);
  isBuilding = $state(false); // The person names the folders instead.

  #skip = () => {};

  // No options when it fails; none at all when the person doesn't wait for them.
  async design(files: readonly ScannedFile[], prompt: string): Promise<TaxonomyOption[] | undefined> {
    this.clear();
    const slow = setTimeout(() => (this.isSlow = true), kSlow);
    const skipped = new Promise<undefined>((resolve) => (this.#skip = () => resolve(undefined)));
    const release = await listen("sort-plan-progress", ({ payload }) => void (this.progress = payload));
    const designed = call("plan_sort_taxonomies", {
      files: files as unknown as SentFileMetadata[] as never,
      prompt: prompt || kDefaultPrompt,
      contentLanguage: contentLanguageName(),
      count: 3,
    });
    try {
      return await Promise.race([skipped, designed]);
    } catch (failure) {
      console.warn("[sort] no structures to choose from:", failure);
      return undefined;
    } finally {
      clearTimeout(slow);
      release();
      this.isSlow = false;
      this.progress = undefined;
    }
  }

  skip = () => this.#skip();

  clear() {
    this.options = [];
    this.progress = undefined;
    this.isSlow = this.isBuilding = false;
  }
}
