// The part of "uiux" that is about Folders.
import type { Texts } from "../form/texts";

export default {
  "nav.folders": { en: "Folders" },
  "folders.intro": {
    en: "Add folders to search and manage in Quorva. Indexing makes files searchable; rules only move files when you choose how they run.",
  },
  "folders.loading": { en: "Loading folders…" },
  "folders.retry": { en: "Try again" },
  "folders.emptyTitle": { en: "No folders added yet" },
  "folders.emptyBody": {
    en: "Add a folder to make its files searchable and manage its rules. Sorting is a separate action.",
  },
  "folders.indexingOn": { en: "Search indexing on" },
  "folders.indexingOff": { en: "Search indexing off" },
  "folders.indexingPaused": { en: "Search indexing paused" },
  "folders.analysisOff": { en: "Not indexed: content analysis is off" },

  "folders.active.one": { en: "{count} folder active" },
  "folders.active.other": { en: "{count} folders active" },
  "folders.paused": { en: "{count} paused" },
  "folders.unwatched": { en: "{count} not watched" },
  "folders.none": { en: "No folders added" },

  "folders.loadFailed": { en: "Could not load folders: {error}" },
  "folders.rulesFailed": { en: "Could not load rules: {error}" },
  "folders.detailsFailed": { en: "Could not load folder details: {error}" },
  "folders.contentsFailed": { en: "Could not read this folder: {error}" },
  "folders.entitiesFailed": { en: "Could not load entities: {error}" },
  "folders.addFailed": { en: "Could not add this folder: {error}" },
  "folders.saveFailed": { en: "Could not save these folder settings: {error}" },
  "folders.pauseFailed": { en: "Could not change live indexing: {error}" },
  "folders.deleteFailed": { en: "Could not remove this folder: {error}" },
  "folders.indexStop": { en: "Stop indexing" },
  "folders.indexStopping": { en: "Stopping…" },
  "folders.indexFailed": { en: "Indexing could not finish: {error}" },

  "folders.copy.spaces.deleteSpace": { en: "Delete folder" },
  "folders.copy.spaces.deleteConfirmText": { en: "Delete this folder?" },
  "folders.copy.spaces.loadingSpaceDetails": { en: "Loading folder details..." },
  "folders.copy.spaces.automations": { en: "Rules" },
  "folders.copy.spaces.automationCount.one": { en: "{count} rule" },
  "folders.copy.spaces.automationCount.other": { en: "{count} rules" },
  "folders.copy.spaces.noAutomationsCreated": { en: "No rules created yet." },
  "folders.copy.spaces.noAutomationsAssigned": {
    en: "No rules are assigned to this folder. Rules run at once, without the AI. Press Edit to add some.",
  },
  "folders.copy.spaces.autoRunLabel": { en: "Run rules" },
  "folders.copy.spaces.autoRunManualHint": { en: "Only when you click Run Rules." },
  "folders.copy.spaces.autoRunOnOpenOpt": { en: "When I open this folder" },
  "folders.copy.spaces.autoRunOnOpenHint": {
    en: "Assigned rules run automatically and move matching files each time you open this folder.",
  },
  "folders.copy.spaces.autoRunningOnOpen": { en: "Auto-running assigned rules..." },

  "folders.copy.spaces.noAutomationsAssignedWarning": { en: "No rules assigned to this folder." },
  "folders.copy.spaces.noFilesInFolder": { en: "No files found in this folder." },
  "folders.copy.spaces.confirmRun.titleAuto": { en: "These rules want to reorganize this folder" },
  "folders.copy.spaces.confirmRun.undoable": { en: "You can undo this from Activity afterwards." },
  "folders.copy.spaces.automationsCompleteAll.one": { en: "All rules complete: {count} file processed" },
  "folders.copy.spaces.automationsCompleteAll.other": { en: "All rules complete: {count} files processed" },
  "folders.copy.spaces.automationsCompleteNoMatch": { en: "Rules complete: no files matched your rules" },
  "folders.copy.spaces.automationsCompletePartial": {
    en: "Rules complete: {processed} processed, {failed} failed",
  },
  "folders.copy.spaces.automationsPreviewFailed": { en: "Couldn't check what these rules would do: {error}" },
  "folders.copy.spaces.runAutomationsFailed": { en: "Failed to run rules: {error}" },
  "folders.copy.spaces.runAutomationsRuleSkipped": { en: "One rule did not run: {error}" },

  "folders.copy.spaces.autoTag.blurb": {
    en: "Learn from how you've already tagged files in this folder, then suggest tags for the untagged ones.",
  },
  "folders.copy.spaces.autoTag.sourceHintSpace": {
    en: "Quorva will scan this folder for tagged files and learn how you use each tag.",
  },
  "folders.copy.spaces.autoTag.sourceHintOther": {
    en: "Quorva will learn from tagged files in the chosen folder, then suggest tags for untagged files in this folder.",
  },
  "folders.copy.spaces.autoTag.useSpaceFolder": { en: "Use this folder" },
  "folders.copy.spaces.autoTag.useSpaceFolderHint": { en: "Reset to this folder" },
  "folders.copy.spaces.autoTag.noUntaggedMatched": {
    en: "No untagged files in this folder matched the corpus.",
  },

  "workspace.relatedFailed": { en: "Could not load related files: {error}" },
  "workspace.historyFailed": { en: "Could not load file history: {error}" },
  "workspace.replaceRevert": { en: "Replace existing file & revert" },

  "sort.copy.sort.postSort.body": {
    en: "Create a reusable rule, or add this folder to Folders to configure indexing and rule triggers.",
  },
  "sort.copy.sort.postSort.bodyRepeat": {
    en: "You've sorted this folder before with a similar prompt. Create a reusable rule, or add it to Folders to configure indexing and rule triggers.",
  },
  "sort.copy.sort.toast.smartFolderCreated": { en: "Added to Folders" },
} satisfies Texts;
