// The state of the Folders page. It is kept: indexing and a run of rules go on while the person is elsewhere.
import { kept } from "../../../state/kept.svelte";
import { Indexing } from "./indexing.svelte";
import { Overview } from "./overview.svelte";
import { SpaceRun } from "./spaceRun.svelte";

export const keptFolders = kept(() => ({
  overview: new Overview(),
  indexing: new Indexing(),
  run: new SpaceRun(),
}));
