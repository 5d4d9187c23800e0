// What the steps of a sort work on together: its folder, the wish, the plan, and where the person stands.

import { Preparation } from "../../../plan/preparation.svelte";
import { Contents } from "./contents.svelte";
import { Folder } from "./folder.svelte";
import { Provider } from "./provider.svelte";
import { Review } from "./review.svelte";
import { Setup } from "./setup.svelte";
import type { StateName } from "../logic/states";
import { StructureChoice } from "./structureChoice.svelte";
import { Tip } from "./tip.svelte";
import { Work } from "./work.svelte";

export class SortParts {
  state = $state<StateName>("empty");
  error = $state.raw<{ text: string; leadsTo?: "ai" }>(); // Above everything; perhaps with the way to the settings.
  hasLeft = false; // The page is gone. What its work still has to say is said elsewhere.
  isAutoSort = false; // It was planned without a press, because the address asked for that.

  readonly provider = new Provider();
  readonly folder = new Folder(this.provider);
  readonly setup = new Setup(this.folder);
  readonly contents = new Contents(this.folder);
  readonly preparation = new Preparation("sort_page");
  readonly work = new Work();
  readonly review = new Review();
  readonly structures = new StructureChoice();
  readonly tip = new Tip();

  // All options that shape a plan, as a text to compare.
  get options(): string {
    const { folder, contents, setup } = this;
    return JSON.stringify([setup.fingerprint, folder.includeSubfolders, contents.isOn]);
  }
}
