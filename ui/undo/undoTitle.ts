// What History calls a run that put files back.
import { nameOf } from "../lib/paths";
import { t } from "../text/language.svelte";

const kRestoresEverything = "restore-all-"; // So begins the id of such a run.

export function isUndo({ sessionType }: { sessionType: string }): boolean {
  return sessionType === "undo" || sessionType === "revert";
}

interface Run {
  id: string;
  sessionType: string;
  folderPath: string;
}

export function undoTitle({ id, sessionType, folderPath }: Run): string {
  // One file, which may also have gone back to where a sort had put it.
  if (sessionType === "revert") return t("chatHome.ui.file.movedBack");
  return id.startsWith(kRestoresEverything)
    ? t("history.restoreAllRowTitle")
    : t("history.undidSortOf", { folder: nameOf(folderPath) });
}
