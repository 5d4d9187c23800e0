// What the core says about plans, as it says it: planNote.ts knows these sentences again. They are loaded beside the
// person's language, so only these lie here.
export const planNotes = {
  "sort.held.unmatched": "The source document could not be matched unambiguously. Left unchanged for review.",
  "sort.held.cloudOnly":
    "This file is stored online. Make it available on this device, then read it before sorting. Left unchanged.",
  "sort.held.analysisOff":
    "Turn on Analyze contents to classify this document by its contents. Left unchanged.",
  "sort.held.noContent": "Document content was not available for this sort. Left unchanged for review.",
  "sort.held.otherRoots":
    "Destination does not match the folder roots you requested. Left unchanged for review.",
  "sort.held.otherCustomer":
    "The file does not establish {customer} as its customer or partner. Left unchanged for review.",
  "sort.held.unseen": "Quorva can't see who or what is in a photo or video, so this was left where it is.",
  "sort.held.badName": "Its name is not valid text, so it stays where it is. Rename it to sort it.",
  "sort.held.noFolder": "Did not clearly fit your folder list",
  "sort.preview.noModel":
    "No language model was used. Files are grouped by type and date. To sort by your own instructions, choose a provider in Settings.",
  "sort.preview.modelStopped":
    "The language model stopped responding. The remaining files are grouped by type and date.",
} as const;
