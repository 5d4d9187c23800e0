// What History calls a run that put files back.
import { nameOf } from "../lib/paths";
import { t } from "../text/language.svelte";

const kRestoresEverything = "restore-all-"; // So begins the id of such a run.

export function isUndo({ sessionType }: { sessionType: string }): boolean {
  return sessionType === "undo" || sessionType === "revert";
}

export function undoTitle(sessionId: string, folder: string): string {
  return sessionId.startsWith(kRestoresEverything)
    ? t("history.restoreAllRowTitle")
    : t("history.undidSortOf", { folder: nameOf(folder) });
}
