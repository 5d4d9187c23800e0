// Lets Quorva read the files of all folders that want it. Without that, Search finds none of them.
import { call } from "../../../bridge/bridge";
import { spaces } from "../../../spaces/spaces.svelte";
import { keptFolders } from "./folders";

export async function turnAnalysisOn() {
  await call("save_setting", { key: "content_analysis_enabled", value: "true" });
  keptFolders.get().overview.readsContents = true;
  void readFolders();
}

// Whoever turns the setting on elsewhere is asked about these: only new files are read by themselves.
export const foldersToRead = () => spaces.all.filter(({ kgIngest, paused }) => kgIngest && !paused);

export async function readFolders() {
  const { indexing } = keptFolders.get();
  const folders = foldersToRead().map(({ folderPath }) => folderPath);
  for (const [place, folder] of folders.entries())
    await indexing.index(folder, { followedBy: folders.slice(place + 1) });
}
