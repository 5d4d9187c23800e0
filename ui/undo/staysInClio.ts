// An undo after an upload to Clio moves the files back, and leaves their copies there.
import type { HistoryEntry } from "../generated/commands";
import { t } from "../text/language.svelte";

const kArchived = "Archived after upload to Clio"; // What clio/upload/archive calls such an entry.

export const sayStaysInClio = (entries: readonly Pick<HistoryEntry, "prompt">[]): string =>
  entries.some(({ prompt }) => prompt === kArchived) ? t("undoRun.staysInClio") : "";
