// The list of what the sync did.
import type { Texts } from "../form/texts";

export default {
  syncing: { en: "Syncing..." },
  refresh: { en: "Refresh" },
  refreshing: { en: "Refreshing..." },
  loading: { en: "Loading sync activity..." },
  emptyTitle: { en: "No sync activity yet" },
  emptyDescription: {
    en: "Your edits in People & topics appear here, and so do rules that could not be sent.",
  },
  statusFailure: { en: "failure" },
  "column.time": { en: "Time" },
  "column.kind": { en: "Kind" },
  "column.operation": { en: "Operation" },
  "column.target": { en: "Target" },
  "column.status": { en: "Status" },
  "column.error": { en: "Error" },
} satisfies Texts;
