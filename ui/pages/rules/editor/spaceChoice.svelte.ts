// In which Spaces the rule of the editor shall run by itself. Nothing but a new Space is stored before the save.
import { SvelteMap } from "svelte/reactivity";
import { sayFailure } from "../../../text/say";
import { pickFolder } from "../../../bridge/pickFolder";
import { toast } from "../../../components/toast.svelte";
import type { Space } from "../../../generated/commands";
import { addSpace, changeSpace, spaces, withRules } from "../../../spaces/spaces.svelte";
import { t } from "../../../text/language.svelte";

export class SpaceChoice {
  isAdding = $state(false);

  // Only what the person has ticked or unticked. So a Space that the page never showed keeps the rule.
  readonly #ticks = new SvelteMap<string, boolean>();

  constructor(
    readonly editedRuleId: string | null,
    readonly folder: string, // For which a new rule was begun.
  ) {}

  get isEdited(): boolean {
    return this.#ticks.size > 0;
  }

  // Those in which the stored rule stands.
  get assigned(): Space[] {
    return spaces.all.filter((space) => this.#isAssigned(space));
  }

  get hasChosen(): boolean {
    return spaces.all.some((space) => this.isChosen(space));
  }

  isChosen(space: Space): boolean {
    return this.#ticks.get(space.id) ?? (this.#isAssigned(space) || space.folderPath === this.folder);
  }

  choose({ id }: Space, isChosen: boolean) {
    this.#ticks.set(id, isChosen);
  }

  async addNew() {
    if (this.isAdding) return;
    this.isAdding = true;
    try {
      const folder = await pickFolder();
      if (folder) this.choose(await addSpace(folder, { prompt: "", kgIngest: false }), true);
    } catch (failure) {
      toast.error(t("autoCreate.trigger.newSpaceFailed", { error: sayFailure(failure) }));
    }
    this.isAdding = false;
  }

  // A chosen Space begins to run its rules on new files. Answers a note for each Space that could not be changed.
  async attach(ruleIds: string[]): Promise<string[]> {
    const notes: string[] = [];
    for (const space of spaces.all) {
      const isChosen = this.isChosen(space);
      if (!isChosen && !this.#isAssigned(space)) continue;
      await changeSpace(space.id, (stored) => ({
        ...withRules(stored, ruleIds, isChosen),
        autoRunOnChange: isChosen || stored.autoRunOnChange,
      })).catch((failure) =>
        notes.push(
          t("uiux.rules.editor.spaceUpdateFailed", { name: space.name, error: sayFailure(failure) }),
        ),
      );
    }
    return notes;
  }

  #isAssigned({ ruleIds }: Space): boolean {
    return ruleIds.some((id) => id === this.editedRuleId);
  }
}
