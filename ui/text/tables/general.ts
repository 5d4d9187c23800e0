import type { Texts } from "../form/texts";

export default {
  "autostart.name": { en: "Launch at login" },
  "autostart.desc": { en: "Start Quorva in the background when you log in" },
  "errorReporting.name": { en: "Anonymous error reporting" },
  "contentAnalysis.name": { en: "Analyze file contents" },
  "contentAnalysis.desc": {
    en: "Lets Quorva read documents, so that you can search them and sort by what they say. Your AI provider receives about 4 KB of each, without card, bank and social security numbers.",
  },
  "ocr.name": { en: "Read scanned documents (OCR)" },
  "ocr.desc": {
    en: "Recognizes the text in scans and photos, on this computer, when file contents are read.",
  },
  "ocrLanguage.name": { en: "OCR language" },
  "ocrLanguage.desc": { en: "The language most of your scanned documents are written in." },
  "ocrLanguage.auto": { en: "Automatic" },
  "ocrLanguage.resolved": { en: "Currently using {languages}." },
  "renameDefault.name": { en: "Rename files by default" },
  "renameDefault.desc": {
    en: "New sorts start with clearer file names switched on. You can change it for each sort.",
  },
  "backupLimit.name": { en: "Auto-backup size limit" },
  "backupLimit.desc": {
    en: "Files are copied before a sort moves them. Quorva asks first when they are larger than this. 0 means no limit.",
  },
} satisfies Texts;
