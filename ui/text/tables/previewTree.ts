import type { Texts } from "../form/texts";

export default {
  label: { en: "Planned folders" },
  toggleAllAria: { en: "Toggle all files going to {path}" },
  renameFolder: { en: "Rename this folder" },
  renameFolderAria: { en: "Rename destination folder {path}" },
  moveFile: { en: "Send this file somewhere else" },
  moveFileAria: { en: "Change destination folder for {file}" },
} satisfies Texts;
