// How the person wants the folder sorted: their words, and the options beside them.
import { call } from "../../../bridge/bridge";
import { isOn } from "../../../bridge/isOn";
import { sayFailure } from "../../../text/say";
import { latest } from "../../../lib/latest";
import { folderProblem } from "../../../plan/folderPaths";
import { isTextless } from "../../../plan/planReview";
import { ai } from "../../../state/ai.svelte";
import { t } from "../../../text/language.svelte";
import { findCodedNames } from "../logic/codedNames";
import {
  fallbackIn,
  parseFolderList,
  type DestinationMode,
  type FolderConstraint,
} from "../logic/destinations";
import type { Folder } from "./folder.svelte";
import { quickPrompts } from "../logic/quickPrompts";
import { growTree, type Branch, type Structure } from "../logic/structureTree";

export type OptionsTab = "analysis" | "scope" | "destinations" | "output";

const kNothingMirrored = { folders: [], isLoading: false, error: "" };

export class Setup {
  prompt = $state("");
  mergeSimilarFolders = $state(false);
  setAsideDuplicates = $state(false);
  openTab = $state<OptionsTab>(); // Of the options; none while they are closed.

  destinationMode = $state<DestinationMode>("off");
  folderListText = $state("");
  allowNested = $state(false);
  mirrored = $state.raw<{ folders: string[]; isLoading: boolean; error: string }>(kNothingMirrored);
  structure = $state.raw<Structure>();
  draft = $state<Branch[]>(); // Of a structure. It waits while the options are closed.
  #fallback = $state<string>();

  isNudgeDismissed = $state(false);

  readonly #folder: Folder;
  readonly #newestMirror = latest();
  #renameByDefault = false;
  #isRenameTouched = false;
  #wantsNewNames = $state(false);
  #wishForNames = $state<string>(); // This one asks for new names by itself, and the next may not.

  constructor(folder: Folder) {
    this.#folder = folder;
  }

  // Without a model all names stay. The choice is kept for when there is one.
  get renameFiles(): boolean {
    return (this.#wantsNewNames || this.#wishForNames === this.prompt) && !ai.lacksModel;
  }

  // Says what the person wants in words of their own, not in one of ours.
  get isCustomPrompt(): boolean {
    const prompt = this.prompt.trim().toLowerCase();
    return prompt.length >= 5 && !quickPrompts.some(({ wish }) => t(wish).toLowerCase() === prompt);
  }

  readonly #typedFolders = $derived(parseFolderList(this.folderListText));

  // Why one of the typed folders is left out.
  readonly folderListProblem = $derived(
    this.#typedFolders.map((name) => folderProblem(name)).find((problem) => problem !== undefined),
  );

  readonly folderList = $derived.by(() => {
    if (this.destinationMode === "explicit") return this.#typedFolders.filter((name) => !folderProblem(name));
    return this.destinationMode === "mirror" ? this.mirrored.folders : [];
  });

  // Files may only go to folders of a list, and there is none in it.
  get lacksFolders(): boolean {
    return this.destinationMode !== "off" && this.folderList.length === 0;
  }

  // Empty where what fits no folder stays.
  get fallback(): string {
    return fallbackIn(this.folderList, this.#fallback);
  }
  set fallback(folder: string) {
    this.#fallback = folder;
  }

  get constraint(): FolderConstraint | undefined {
    const { destinationMode, folderList, fallback, allowNested } = this;
    if (destinationMode === "off" || folderList.length === 0) return undefined;
    return {
      allowed_folders: folderList,
      ...(fallback ? { unmatched_fallback: fallback } : { leave_unmatched: true }),
      strict_subfolder_match: destinationMode === "mirror" || !allowNested,
      constraint_source: destinationMode,
    };
  }

  // Similar folders are not merged while others are asked for by name.
  get hasFixedFolders(): boolean {
    return this.destinationMode !== "off" || this.structure !== undefined;
  }

  get mergesFolders(): boolean {
    return this.mergeSimilarFolders && !this.hasFixedFolders;
  }

  readonly codedNames = $derived.by(() => {
    if (this.renameFiles || ai.lacksModel || this.isNudgeDismissed) return undefined;
    // Of a scan that nobody has read, a new name would be made up: none is promised.
    return findCodedNames(this.#folder.files.filter((file) => !isTextless(file)).map(({ path }) => path));
  });

  // What of it shapes a plan. Merges are found beside it.
  get fingerprint(): string {
    const { renameFiles, setAsideDuplicates, constraint, structure } = this;
    return JSON.stringify([renameFiles, setAsideDuplicates, constraint, structure]);
  }

  setRename(isOn: boolean) {
    this.#wantsNewNames = isOn;
    this.#wishForNames = undefined;
    this.#isRenameTouched = true;
  }

  renameForThisWish() {
    this.#wishForNames = this.prompt;
  }

  // From now on a default that arrives late changes nothing.
  fixRename() {
    this.#isRenameTouched = true;
  }

  chooseDestinations(mode: DestinationMode) {
    this.destinationMode = mode;
    this.allowNested = false;
    this.structure = undefined;
    if (mode === "mirror") void this.mirrorFolders();
  }

  build() {
    this.draft = growTree(this.structure ?? { folders: this.folderList, notes: {} });
  }

  useStructure(structure: Structure) {
    this.structure = structure;
    this.destinationMode = "off";
    this.mergeSimilarFolders = false;
    this.draft = undefined;
  }

  // The folders that already lie in the chosen one, at any depth, become the list.
  async mirrorFolders() {
    const isCurrent = this.#newestMirror();
    const { path } = this.#folder;
    if (!path) return void (this.mirrored = kNothingMirrored);
    this.mirrored = { ...this.mirrored, isLoading: true, error: "" };
    try {
      const folders = await call("list_folder_tree", { path, maxDepth: 8, maxEntries: 2_000 });
      if (isCurrent()) this.mirrored = { folders, isLoading: false, error: "" };
    } catch (failure) {
      const error = t("sort.constraint.scanError", { error: sayFailure(failure) });
      if (isCurrent()) this.mirrored = { folders: [], isLoading: false, error };
    }
  }

  // For the next folder.
  reset() {
    this.prompt = this.folderListText = this.#fallback = "";
    this.destinationMode = "off";
    this.allowNested = false;
    this.mergeSimilarFolders = this.setAsideDuplicates = false;
    this.#wantsNewNames = this.#renameByDefault;
    this.#isRenameTouched = false;
    this.#wishForNames = undefined;
    this.mirrored = kNothingMirrored;
    this.structure = this.draft = undefined;
    this.isNudgeDismissed = false;
    this.openTab = undefined;
  }

  // What the settings say, as long as the person says nothing else here.
  async readDefaults() {
    this.#renameByDefault = await isOn("rename_by_default");
    if (!this.#isRenameTouched) this.#wantsNewNames = this.#renameByDefault;
  }
}
