// An undo after an upload to Clio moves the files back, and leaves their copies there.
import { t } from "../text/language.svelte";

export const kArchived = "Archived after upload to Clio"; // What clio/upload/archive calls such an entry.

export const sayStaysInClio = (entries: readonly { prompt?: string | null }[]): string =>
  entries.some(({ prompt }) => prompt === kArchived) ? t("undoRun.staysInClio") : "";
