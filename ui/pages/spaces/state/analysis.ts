// Lets Quorva read the files of all folders that want it. Without that, Search finds none of them.
import { call } from "../../../bridge/bridge";
import { spaces } from "../../../spaces/spaces.svelte";
import { keptFolders } from "./folders";

export async function turnAnalysisOn() {
  await call("save_setting", { key: "content_analysis_enabled", value: "true" });
  const { overview, indexing } = keptFolders.get();
  overview.readsContents = true;
  void (async () => {
    for (const { folderPath, kgIngest, paused } of spaces.all) {
      if (kgIngest && !paused) await indexing.index(folderPath);
    }
  })();
}
