// In which Spaces the rule of the editor shall run by itself. Nothing but a new Space is stored before the save.
import { SvelteMap } from "svelte/reactivity";
import { sayFailure } from "../../../text/say";
import { isOn } from "../../../bridge/isOn";
import { pickFolder } from "../../../bridge/pickFolder";
import { absolutePath, plainName } from "../../../chat/model/folders";
import { foldersNamedIn } from "../../../chat/requests/reader";
import { toast } from "../../../components/toast.svelte";
import type { GeneratedRule, Rule, Space } from "../../../generated/commands";
import { homeFolder, nameOf } from "../../../lib/paths";
import { mayReadFolders } from "../../../spaces/mayRead";
import { addSpace, changeSpace, spaces, withRules } from "../../../spaces/spaces.svelte";
import { t } from "../../../text/language.svelte";
import { keptFolders } from "../../spaces/state/folders";

export class SpaceChoice {
  isAdding = $state(false);
  isEdited = $state(false); // Since the rule was last attached.

  // Only what the person has ticked or unticked. So a Space that the page never showed keeps the rule.
  readonly #ticks = new SvelteMap<string, boolean>();
  readonly #added = new Set<string>(); // Those that are new, by their ids.
  #named = $state.raw<readonly string[]>([]); // By the wish from which the rule was drafted.

  constructor(
    readonly editedRuleId: string | null,
    readonly folder = "", // For which a new rule was begun.
  ) {}

  // Those in which the stored rule stands.
  get assigned(): Space[] {
    return spaces.all.filter((space) => this.#isAssigned(space));
  }

  get hasChosen(): boolean {
    return spaces.all.some((space) => this.isChosen(space));
  }

  // The folder for which the rule was begun. Nobody watches it yet, so it is added with the rule.
  get newFolder(): string {
    return spaces.all.some(({ folderPath }) => folderPath === this.folder) ? "" : this.folder;
  }

  isChosen(space: Space): boolean {
    return (
      this.#ticks.get(space.id) ??
      (this.#isAssigned(space) ||
        (this.folder ? space.folderPath === this.folder : this.#named.includes(space.folderPath)))
    );
  }

  async follow(wish: string, { actions }: GeneratedRule) {
    const paths = spaces.all.map(({ folderPath }) => folderPath);
    const [home, hints] = await Promise.all([homeFolder(), foldersNamedIn(wish, paths.map(nameOf))]);
    const isMeant = (path: string) =>
      hints.some(
        (hint) => absolutePath(hint, home) === path || plainName(path).endsWith(plainName(`/${hint}`)),
      );
    const destinations = actions.map(({ params }) => JSON.stringify(params));
    this.#named = paths.filter((path) => isMeant(path) && isMoreThanGoal(nameOf(path), wish, destinations));
  }

  choose({ id }: Space, isChosen: boolean) {
    this.#ticks.set(id, isChosen);
    this.isEdited = true;
  }

  // `ruleFolder`: to which the rule is limited. There the person begins to look.
  async addNew(ruleFolder: string | null) {
    if (this.isAdding) return;
    this.isAdding = true;
    try {
      const folder = await pickFolder(ruleFolder ? { defaultPath: ruleFolder } : {});
      if (!folder) return;
      await this.#watch(folder);
    } catch (failure) {
      toast.error(t("autoCreate.trigger.newSpaceFailed", { error: sayFailure(failure) }));
    } finally {
      this.isAdding = false;
    }
  }

  async #watch(folder: string) {
    const isKnown = spaces.all.some(({ folderPath }) => folderPath === folder);
    const space = await addSpace(folder, { prompt: "", kgIngest: false });
    if (!isKnown) this.#added.add(space.id);
    this.choose(space, true);
  }

  // A chosen Space begins to run its rules on new files. Answers a note for each in which something is still missing,
  // and whether all are read that the rules need to be.
  async attach(rules: readonly Rule[]): Promise<{ notes: string[]; areRead: boolean }> {
    const ruleIds = rules.flatMap(({ id }) => id ?? []);
    const needReading = rules.some(({ actions }) => /\{[^{}]*entity\./i.test(JSON.stringify(actions)));
    const notes: string[] = [];
    if (this.newFolder)
      await this.#watch(this.newFolder).catch((failure) =>
        notes.push(t("autoCreate.trigger.newSpaceFailed", { error: sayFailure(failure) })),
      );
    const mayRead = await isOn("content_analysis_enabled");
    const unread: string[] = [];
    for (const space of spaces.all) {
      const isChosen = this.isChosen(space);
      if (!isChosen && !space.ruleIds.some((id) => ruleIds.includes(id))) continue;
      // Whether older ones are read, the person has decided.
      const isToBeRead = isChosen && needReading && this.#added.has(space.id);
      if (isChosen && needReading && !isToBeRead && !space.kgIngest)
        notes.push(t("autoCreate.trigger.isNotRead", { name: space.name }));
      await changeSpace(space.id, (stored) => ({
        ...withRules(stored, ruleIds, isChosen),
        autoRunOnChange: isChosen || stored.autoRunOnChange,
        kgIngest: isToBeRead || stored.kgIngest,
      })).catch((failure) =>
        notes.push(
          t("uiux.rules.editor.spaceUpdateFailed", { name: space.name, error: sayFailure(failure) }),
        ),
      );
      if (mayRead && isToBeRead) unread.push(space.folderPath);
    }
    const areRead = mayRead && (await mayReadFolders(unread)); // What lies there already, too.
    if (areRead) void keptFolders.get().indexing.index(unread, { wasAsked: true });
    this.isEdited = false;
    return { notes, areRead: areRead && notes.length === 0 };
  }

  // A rule that runs by hand stands ready in the folder for which it was begun, unless the rules there run by themselves.
  async addToFolder(rules: readonly Rule[]) {
    const space = spaces.all.find(({ folderPath }) => folderPath === this.folder);
    const ruleIds = rules.flatMap(({ id }) => id ?? []);
    if (space && !space.autoRunOnChange)
      await changeSpace(space.id, (stored) => withRules(stored, ruleIds, true));
  }

  #isAssigned({ ruleIds }: Space): boolean {
    return ruleIds.some((id) => id === this.editedRuleId);
  }
}

// Whether the wish has this name more often than as the place where the files go.
function isMoreThanGoal(name: string, wish: string, destinations: readonly string[]): boolean {
  const plain = (text: string) =>
    ` ${text
      .normalize("NFC")
      .toLowerCase()
      .match(/[\p{L}\p{N}]+/gu)
      ?.map((word) => word.replace(/s$/, ""))
      .join("  ")} `;
  const timesIn = (text: string) => plain(text).split(plain(name)).length;
  return timesIn(wish) > Math.max(1, ...destinations.map(timesIn));
}
