// What is known of one file, and moving it back.
import type { Texts } from "../form/texts";

export default {
  openFile: { en: "Open File" },
  loadingDetails: { en: "Loading details..." },
  sectionEntities: { en: "Entities" },
  noEntities: { en: "No entities extracted from this file." },
  sectionRelatedFiles: { en: "Related Files" },
  noRelatedFiles: { en: "No related files found" },

  sectionSortHistory: { en: "Sort History" },
  loadingHistory: { en: "Loading history..." },
  notSortedYet: { en: "This file hasn't been sorted by Quorva" },
  currentLocation: { en: "Current location" },
  originalLocation: { en: "Original location" },
  timelineSortName: { en: 'Sort "{name}"' },
  manualSort: { en: "Manual sort" },
  from: { en: "From:" },
  to: { en: "To:" },
  timeJustNow: { en: "just now" },
  timeMinutesAgo: { en: "{count}m ago" },
  timeHoursAgo: { en: "{count}h ago" },
  timeDaysAgo: { en: "{count}d ago" },
  timeWeeksAgo: { en: "{count}w ago" },

  revertToPrevious: { en: "Revert to previous" },
  revertToOriginal: { en: "Revert to original" },
  revertFileTitle: { en: "Revert File" },
  checkingFileStatus: { en: "Checking file status..." },
  preflightFailed: { en: "Preflight check failed: {error}" },
  destinationConflict: { en: "A file already exists at the destination. It will be overwritten." },
  cannotRevert: { en: "Cannot revert this file. The source file may be missing or inaccessible." },
  confirmRevert: { en: "Confirm Revert" },
  reverting: { en: "Reverting..." },
  fileMovedTo: { en: "File moved to {name}" },
  revertFailed: { en: "Revert failed" },
  revertFailedWithError: { en: "Revert failed: {error}" },
} satisfies Texts;
