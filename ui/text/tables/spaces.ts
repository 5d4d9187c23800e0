import type { Texts } from "../form/texts";

export default {
  autoRunUndone: { en: "Undone — {count} file(s) restored" },
  autoRunUndoFailed: { en: "Undo failed: {error}" },
  "confirmRun.alsoRenamed.one": { en: "{count} more file would be renamed or tagged where it is." },
  "confirmRun.alsoRenamed.other": { en: "{count} more files would be renamed or tagged where they are." },
  "confirmRun.andMoreFolders.one": { en: "And {count} more folder." },
  "confirmRun.andMoreFolders.other": { en: "And {count} more folders." },
  "confirmRun.apply.one": { en: "Move {count} file" },
  "confirmRun.apply.other": { en: "Move {count} files" },
  "confirmRun.cancel": { en: "Not now" },
  "confirmRun.destinations": { en: "Destinations" },
  "confirmRun.fileCount.one": { en: "{count} file" },
  "confirmRun.fileCount.other": { en: "{count} files" },
  "confirmRun.folderCount.one": { en: "{count} folder" },
  "confirmRun.folderCount.other": { en: "{count} folders" },
  "confirmRun.newFolder": { en: "New" },
  "confirmRun.outsideFolder": { en: "Outside this folder" },
  "confirmRun.summary": { en: "{files} would move into {folders}." },
  "confirmRun.title": { en: "Review this run before it happens" },
} satisfies Texts;
