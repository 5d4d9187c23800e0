// Shown when the system keeps Quorva from moving files.
import type { Texts } from "../form/texts";

export default {
  "heading.linux": { en: "Quorva needs file access" },
  "description.linux": {
    en: "The OS blocked Quorva from moving your files. Make sure your user account has read/write permission on this folder, then try again.",
  },
  folderLabel: { en: "Folder:" },
  gotIt: { en: "Got it" },
} satisfies Texts;
