// One sort on the page, from the choice of a folder to the result.
//
//   const sort = getSort();
//   sort.setup.prompt = "By year";
//   sort.planning.preview();
import { getContext, setContext } from "svelte";
import { errorText } from "../../../bridge/failure";
import { analytics } from "../../../analytics/analytics";
import { pickFolder } from "../../../bridge/pickFolder";
import { kDefaultPrompt } from "../../../plan/sortPrompt";
import { kept } from "../../../state/kept.svelte";
import { t } from "../../../text/language.svelte";
import { Applying } from "./applying.svelte";
import { Planning } from "./planning.svelte";
import { SortParts } from "./parts.svelte";
import { SavedRule } from "./savedRule.svelte";
import type { OptionsTab } from "./setup.svelte";

export class Sort extends SortParts {
  readonly planning = new Planning(this);
  readonly applying = new Applying(this, this.planning);
  readonly savedRule = new SavedRule(this);

  #mergedBefore: boolean | undefined; // While the options are open over a plan: whether it merges similar folders.

  chooseFolder = async () => {
    this.error = undefined;
    try {
      const path = await pickFolder();
      if (path) await this.open(path);
    } catch (failure) {
      console.error("[sort] no folder dialog:", errorText(failure));
      this.error = { text: t("sort.error.folderPicker") };
      this.state = "empty";
    }
  };

  async open(path: string, source?: "files_page" | "drag_drop") {
    this.folder.path = path;
    analytics.trackSort("folder_selected", { folder_path: path, source });
    analytics.trackFunnel("sort", "folder_selected", { source: "sort_page" });
    await this.look();
  }

  // Goes on to the plan by itself. Applying it is still the person's choice.
  async autoSort(path: string) {
    this.isAutoSort = true;
    this.setup.prompt = kDefaultPrompt;
    analytics.track("onboarding_auto_sort_shown");
    await this.open(path, "files_page");
    if (this.state === "selected") await this.planning.previewAtOnce();
  }

  // Looks into the folder and shows what was found.
  look = async (isNewestOnly = false) => {
    this.error = undefined;
    this.state = "scanning";
    await this.#scan(isNewestOnly);
  };

  includeSubfolders = async (isIncluded: boolean) => {
    this.folder.includeSubfolders = isIncluded;
    await this.#scan();
  };

  // From one that holds too much. What the person wants is kept.
  chooseAnother = () => {
    this.folder.clear();
    this.contents.clear();
    this.state = "empty";
    return this.chooseFolder();
  };

  stop = () => {
    const stage = this.state === "sorting" ? "apply" : "preview";
    analytics.trackSort("sort_stopped", { engine: this.provider.engine, stage });
    return this.work.stop();
  };

  leave = () => {
    this.hasLeft = true;
    this.applying.isChecking = false;
    return this.work.stop("teardown");
  };

  // Back from the review, with everything as it was.
  edit = (openTab?: OptionsTab) => {
    this.applying.isChecking = false;
    this.state = "selected";
    this.setup.openTab = openTab;
    this.#mergedBefore = openTab && this.setup.mergesFolders;
  };

  // Back at the plan, with all that the person has changed in it.
  closeOptions = () => {
    const { setup, review } = this;
    setup.openTab = undefined;
    if (this.#mergedBefore === undefined) return;
    this.state = "preview";
    if (this.#mergedBefore !== setup.mergesFolders) {
      if (setup.mergesFolders) void review.findMerges(review.plan.folder);
      else review.forgetMerges();
    }
    this.#mergedBefore = undefined;
  };

  // Other options would give another plan.
  get isPlanOutdated(): boolean {
    return this.state === "preview" && this.review.plan.options !== this.options;
  }

  reset = () => {
    this.changeFolder();
    this.setup.reset();
  };

  // What the person wants is kept for the next one.
  changeFolder = () => {
    this.state = "empty";
    this.error = undefined;
    this.isAutoSort = false;
    this.folder.clear();
    this.contents.clear();
    this.setup.openTab = undefined;
    this.planning.clear();
    this.structures.clear();
    this.review.clear();
    this.review.scan = undefined;
    this.applying.clear();
    this.savedRule.finished = undefined;
    this.tip.clear();
  };

  async #scan(isNewestOnly = false) {
    const isOverPlan = this.#mergedBefore !== undefined; // It goes on standing.
    const isCurrent = await this.folder.scan(isNewestOnly);
    if (!isCurrent) return;
    if (this.state === "scanning" && (await this.folder.isHollow())) return this.includeSubfolders(true);
    this.contents.message = undefined;
    this.contents.look();
    this.preparation.forget(); // Other files may lie there under the same names.
    this.applying.clear();
    this.savedRule.finished = undefined;
    if (!isOverPlan) this.review.scan = undefined;
    if (this.folder.overflow) {
      this.state = "overflow";
      this.setup.openTab = this.#mergedBefore = undefined;
    } else if (!isOverPlan) {
      this.state = "selected";
    }
    if (this.setup.destinationMode === "mirror") void this.setup.mirrorFolders();
  }
}

const kSort = Symbol("sort");

// Whoever looks at another page, perhaps to choose a model, comes back to their folder, their words and their plan.
const keptSort = kept(() => new Sort());

export function provideSort(isNew: boolean): Sort {
  const sort = isNew || keptSort.get().state === "applied" ? keptSort.renew() : keptSort.get();
  sort.hasLeft = false;
  return setContext(kSort, sort);
}

export function getSort(): Sort {
  return getContext(kSort);
}
