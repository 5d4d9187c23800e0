import type { Texts } from "../form/texts";

export default {
  label: { en: "Planned folders" },
  toggleAllAria: { en: "Toggle all files going to {path}" },
  renameFolder: { en: "Rename this folder" },
  renameFolderAria: { en: "Rename destination folder {path}" },
  numbered: { en: "name taken" },
  numberedHint: { en: "Another file in this folder has the same name, so this one gets a number." },
  moveFile: { en: "Send this file somewhere else" },
  moveFileAria: { en: "Change destination folder for {file}" },
} satisfies Texts;
