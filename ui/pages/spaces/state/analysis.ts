// Lets Quorva read the files of all folders that want it. Without that, Search finds none of them.
import { call } from "../../../bridge/bridge";
import { mayReadFolders } from "../../../spaces/mayRead";
import { spaces } from "../../../spaces/spaces.svelte";
import { keptFolders } from "./folders";

// Who is asked and declines has turned nothing on.
export async function turnAnalysisOn() {
  const folders = foldersToRead();
  if (!(await mayReadFolders(folders))) return;
  await call("save_setting", { key: "content_analysis_enabled", value: "true" });
  const { overview, indexing } = keptFolders.get();
  overview.readsContents = true;
  void indexing.index(folders, { wasAsked: true });
}

// Whoever turns the setting on elsewhere is asked about these: only new files are read by themselves.
export const foldersToRead = () =>
  spaces.all.filter(({ kgIngest, paused }) => kgIngest && !paused).map(({ folderPath }) => folderPath);
