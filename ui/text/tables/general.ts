// The general settings: reading files, OCR, start at login.
export default {
  "autostart.name": "Launch at login",
  "autostart.desc": "Start Quorva in the background when you log in",
  "errorReporting.name": "Error reporting",
  "contentAnalysis.name": "Analyze file contents",
  "contentAnalysis.desc":
    "Lets Quorva read documents, so that you can search them and sort by what they say. Payment card numbers, IBANs, and US bank and social security numbers are taken out before a language model gets a text; other numbers aren’t.",
  "ocr.name": "Read scanned documents (OCR)",
  "ocr.desc": "Recognizes the text in scans and photos, on this computer, when file contents are read.",
  "ocrLanguage.name": "OCR language",
  "ocrLanguage.desc": "The language most of your scanned documents are written in.",
  "ocrLanguage.auto": "Automatic",
  "ocrLanguage.resolved": "Currently using {languages}.",
  "renameDefault.name": "Rename files by default",
  "renameDefault.desc":
    "With a language model, new sorts start with clearer file names switched on. You can change it for each sort.",
  "backupLimit.name": "Auto-backup size limit",
  "backupLimit.unit": "MB", // Behind the field for the number.
  "backupLimit.desc":
    "Files are copied before a sort moves them. Quorva asks first when they are larger than this. 0 means no limit.",
};
