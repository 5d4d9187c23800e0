// Reading many files takes long with a model on this computer, and costs money with a key of one's own. So whatever has
// them read asks the person here before, once for all of them. Answers whether it may.
import { mount, unmount } from "svelte";
import { call } from "../bridge/bridge";
import ConfirmDialog from "../components/ConfirmDialog.svelte";
import { ai, whoGetsFiles } from "../state/ai.svelte";
import { number, sentences, t } from "../text/language.svelte";

const kMostWithoutAsking = 1_000;
const kEveryLevel = 4_096;

export async function mayRead(count: number): Promise<boolean> {
  if (ai.mode === "cloud" || count <= kMostWithoutAsking) return true;
  return new Promise((resolve) => {
    const answer = (isYes: boolean) => {
      resolve(isYes);
      void unmount(question);
    };
    const question = mount(ConfirmDialog, {
      target: document.body,
      props: {
        open: true,
        title: t("spaces.confirmIndexingTitle"),
        description: sentences([
          t("spaces.confirmIndexingLarge", { count: number(count) }),
          whoGetsFiles(true),
        ]),
        confirmLabel: t("spaces.indexFiles"),
        onconfirm: () => answer(true),
        oncancel: () => answer(false),
      },
    });
  });
}

// `again`: also what has been read.
export async function mayReadFolders(folders: readonly string[], again = false): Promise<boolean> {
  if (ai.mode === "cloud") return true;
  const counts = await Promise.all(folders.map((folder) => countFiles(folder, again)));
  return mayRead(counts.reduce((sum, count) => sum + count, 0));
}

// At most: nobody knows yet which of them can be read.
async function countFiles(path: string, again: boolean): Promise<number> {
  const [files, known] = await Promise.all([
    call("count_files_fast", { path, maxDepth: kEveryLevel }).catch(() => undefined), // Its drive may be away.
    call("get_space_stats_cmd", { folderPath: path }).catch(() => undefined),
  ]);
  const read = again || !known ? 0 : known.fileCount - known.withoutCard;
  return Math.max(0, (files?.total ?? 0) - read);
}
