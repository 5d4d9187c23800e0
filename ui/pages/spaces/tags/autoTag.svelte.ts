// Learns how the files of one folder are tagged (the corpus), and suggests tags for those of a Space. For another
// folder to learn from, make a new one: what the old one still waits for is then told to nobody.
import { SvelteSet } from "svelte/reactivity";
import { call } from "../../../bridge/bridge";
import { sayFailure } from "../../../text/say";
import { toast } from "../../../components/toast.svelte";
import type { SuggestedTag, TagApplyResult, TagCorpus, TagSuggestion } from "../../../generated/commands";
import { OnPage } from "../../../state/onPage.svelte";
import { number, t } from "../../../text/language.svelte";
import type { TextKey } from "../../../text/tables";

const kSureEnough = 0.5; // From this confidence on, a suggestion is ticked at first.

type Work = "building" | "suggesting" | "applying";

const tagCount = (count: number) => t("spaces.autoTag.tagCount", { count });

export class AutoTag {
  corpus = $state.raw<TagCorpus>();
  files = $state.raw<TagSuggestion[]>([]);
  readonly ticked = new SvelteSet<SuggestedTag>();
  result = $state.raw<TagApplyResult>();
  work = $state<Work>();
  error = $state("");
  note = $state(""); // Why a press brought nothing.
  readonly onPage = new OnPage();

  #isDropped = false;

  constructor(
    readonly targetFolder: string,
    readonly sourceFolder: string,
  ) {
    call("get_tag_corpus", { sourceFolder }).then(
      (stored) => stored && !this.work && (this.corpus ??= stored),
      () => {}, // Then it is built anew.
    );
  }

  drop() {
    this.#isDropped = true;
  }

  build() {
    return this.#perform("building", "spaces.autoTag.buildCorpusFailed", async () => {
      this.corpus = undefined;
      this.#offer([]);
      const corpus = (this.corpus = await call("build_tag_corpus", { sourceFolder: this.sourceFolder }));
      if (this.#isDropped) return;
      if (corpus.tags.length === 0) this.note = t("spaces.autoTag.noTaggedFiles");
      const counts = { count: corpus.totalTaggedFiles, tags: tagCount(corpus.tags.length) };
      this.#tellElsewhere("success", this.note || t("spaces.autoTag.corpusIndexed", counts));
    });
  }

  suggest(options: { onlyUntagged: boolean; useLlm: boolean }) {
    return this.#perform("suggesting", "spaces.autoTag.suggestFailed", async () => {
      const { targetFolder, sourceFolder } = this;
      this.#offer([]);
      this.#offer(await call("suggest_tags_for_folder", { targetFolder, sourceFolder, ...options }));
      if (this.#isDropped) return;
      const count = this.files.length;
      if (count === 0) this.note = t("uiux.folders.copy.spaces.autoTag.noUntaggedMatched");
      this.#tellElsewhere("info", this.note || t("spaces.autoTag.gotSuggestions", { count }));
    });
  }

  // Its end is told also when it was dropped: files have changed.
  apply() {
    return this.#perform("applying", "spaces.autoTag.applyFailed", async () => {
      const suggestions = this.files
        .map((file) => ({ ...file, suggestions: file.suggestions.filter((tag) => this.ticked.has(tag)) }))
        .filter((file) => file.suggestions.length > 0);
      if (suggestions.length === 0) return void (this.note = t("spaces.autoTag.noTagsSelected"));
      const result = await call("apply_tag_suggestions", { suggestions });
      this.#offer([]);
      this.result = result;
      const { filesTagged: count, filesFailed, tagsApplied } = result;
      if (filesFailed > 0)
        this.#tellElsewhere(
          "warning",
          t("spaces.autoTag.applyPartial", { count, failedCount: number(filesFailed) }),
        );
      else
        this.#tellElsewhere(
          "success",
          t("spaces.autoTag.applySuccess", { count, tags: tagCount(tagsApplied) }),
        );
    });
  }

  #tellElsewhere(variant: "success" | "info" | "warning", text: string) {
    if (!this.onPage.isInSight) toast[variant](text);
  }

  #offer(files: TagSuggestion[]) {
    [this.files, this.result] = [files, undefined];
    this.ticked.clear();
    for (const tag of files.flatMap(({ suggestions }) => suggestions))
      if (tag.confidence >= kSureEnough) this.ticked.add(tag);
  }

  async #perform(work: Work, failed: TextKey, steps: () => Promise<void>) {
    if (this.work) return;
    [this.work, this.error, this.note] = [work, "", ""];
    try {
      await steps();
    } catch (failure) {
      this.error = t(failed, { error: sayFailure(failure) });
    }
    this.work = undefined;
  }
}
