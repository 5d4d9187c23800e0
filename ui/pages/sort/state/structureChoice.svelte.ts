// A few ways to organize a large folder, designed by the model for the person to choose from.
import { runTask } from "../../../bridge/runTask";
import type { SentFileMetadata, SortPlanProgress, TaxonomyOption } from "../../../generated/commands";
import { analytics } from "../../../analytics/analytics";
import type { ScannedFile } from "../../../plan/planReview";
import { contentLanguageName } from "../../../text/language.svelte";
import { kDefaultPrompt } from "../logic/quickPrompts";
import { growTree, type Branch } from "../logic/structureTree";

const kSlow = 45_000; // Milliseconds, after which the person may go on without it.

export class StructureChoice {
  options = $state.raw<readonly TaxonomyOption[]>([]); // None while they are being designed.
  progress = $state.raw<SortPlanProgress>();
  isSlow = $state(false);
  draft = $state<Branch[]>(); // The person names the folders instead.

  #fileCount = 0;
  #skip = () => {};

  // No options when it fails; none at all when the person doesn't wait for them. The model is then free for what they
  // ask next: one on this computer answers one question after another.
  async design(
    files: readonly ScannedFile[],
    prompt: string,
    signal: AbortSignal,
  ): Promise<TaxonomyOption[] | undefined> {
    this.clear();
    this.#fileCount = files.length;
    const since = Date.now();
    const slow = setTimeout(() => (this.isSlow = true), kSlow);
    const skipped = new Promise<undefined>((resolve) => {
      this.#skip = () => {
        this.#track("choice_skipped", { phase: this.progress?.phase, waited_ms: Date.now() - since });
        resolve(undefined);
      };
      signal.addEventListener("abort", () => resolve(undefined), { once: true });
    });
    const wish = {
      files: files as unknown as SentFileMetadata[] as never,
      prompt: prompt || kDefaultPrompt,
      contentLanguage: contentLanguageName(),
      count: 3,
    };
    const show = (progress: SortPlanProgress) => void (this.progress = progress);
    const designing = runTask("plan_sort_taxonomies", wish, { "sort-plan-progress": show });
    try {
      return await Promise.race([skipped, designing.result]);
    } catch (failure) {
      console.warn("[sort] no structures to choose from:", failure);
      return undefined;
    } finally {
      clearTimeout(slow);
      void designing.stop().catch((failure) => console.warn("[sort] stop:", failure));
      this.isSlow = false;
      this.progress = undefined;
    }
  }

  skip = () => this.#skip();

  offer(options: readonly TaxonomyOption[]) {
    this.options = options;
    this.#track("choice_shown", { options: options.length });
  }

  // What the person said, or what was taken because there was nothing to choose.
  noteChosen({ id, label, folders, templated, named }: TaxonomyOption, auto = false) {
    const facts = { option_id: id, label, folders: folders.length, templated, named, auto };
    this.#track("chosen", facts);
  }

  noteDeclined() {
    this.#track("choice_skipped");
  }

  // Begins with the folders of the first option that names all of its own.
  build() {
    const isPlain = ({ templated, named }: TaxonomyOption) => !templated && !named;
    const start = this.options.find(isPlain) ?? this.options[0];
    this.draft = growTree({ folders: start?.folders ?? [], notes: {} });
    this.#track("builder_opened");
  }

  clear() {
    this.options = [];
    this.progress = this.draft = undefined;
    this.isSlow = false;
  }

  #track(event: string, facts: object = {}) {
    const common = { file_count: this.#fileCount, of_options: this.options.length };
    analytics.track(`sort_structure_${event}`, { ...common, ...facts });
  }
}
