// The part of "uiux" that is about Folders.
export default {
  "nav.folders": "Folders",
  "folders.intro":
    "Add folders to search and manage in Quorva. Indexing makes files searchable; rules only move files when you choose how they run.",
  "folders.loading": "Loading folders…",
  "folders.retry": "Try again",
  "folders.emptyTitle": "No folders added yet",
  "folders.emptyBody":
    "Add a folder to make its files searchable and manage its rules. Sorting is a separate action.",
  "folders.indexingOn": "Search indexing on",
  "folders.nothingIndexed": "No files indexed yet",
  "folders.indexingOff": "Search indexing off",
  "folders.indexingPaused": "Search indexing paused",
  "folders.analysisOff": "Not indexed: content analysis is off",

  "folders.active.one": "{count} folder active",
  "folders.active.other": "{count} folders active",
  "folders.paused": "{count} paused",
  "folders.unwatched": "{count} not watched",
  "folders.none": "No folders added",

  "folders.loadFailed": "Could not load folders: {error}",
  "folders.rulesFailed": "Could not load rules: {error}",
  "folders.detailsFailed": "Could not load folder details: {error}",
  "folders.contentsFailed": "Could not read this folder: {error}",
  "folders.entitiesFailed": "Could not load entities: {error}",
  "folders.addFailed": "Could not add this folder: {error}",
  "folders.saveFailed": "Could not save these folder settings: {error}",
  "folders.pauseFailed": "Could not change live indexing: {error}",
  "folders.deleteFailed": "Could not remove this folder: {error}",
  "folders.indexStop": "Stop indexing",
  "folders.indexStopping": "Stopping…",
  "folders.indexFailed": "Indexing could not finish: {error}",

  "folders.copy.spaces.deleteSpace": "Delete folder",
  "folders.copy.spaces.deleteConfirmText": "Delete this folder?",
  "folders.copy.spaces.loadingSpaceDetails": "Loading folder details...",
  "folders.copy.spaces.automations": "Rules",
  "folders.copy.spaces.automationCount.one": "{count} rule",
  "folders.copy.spaces.automationCount.other": "{count} rules",
  "folders.copy.spaces.noAutomationsCreated": "No rules created yet.",
  "folders.copy.spaces.noAutomationsAssigned":
    "No rules are assigned to this folder. Rules run at once, without the AI. Press Edit to add some.",
  "folders.copy.spaces.autoRunLabel": "Run rules",
  "folders.copy.spaces.autoRunManualHint": "Only when you click Run Rules.",
  "folders.copy.spaces.autoRunOnOpenOpt": "When I open this folder",
  "folders.copy.spaces.autoRunOnOpenHint":
    "Assigned rules run automatically and move matching files each time you open this folder.",
  "folders.copy.spaces.autoRunningOnOpen": "Auto-running assigned rules...",

  "folders.copy.spaces.noAutomationRan": "None of these rules could run.",
  "folders.copy.spaces.noAutomationsAssignedWarning": "No rules assigned to this folder.",
  "folders.copy.spaces.noFilesInFolder": "No files found in this folder.",
  "folders.copy.spaces.confirmRun.titleAuto": "These rules want to reorganize this folder",
  "folders.copy.spaces.confirmRun.undoable": "You can undo this from Activity afterwards.",
  "folders.copy.spaces.automationsCompleteAll.one": "All rules complete: {count} file processed",
  "folders.copy.spaces.automationsCompleteAll.other": "All rules complete: {count} files processed",
  "folders.copy.spaces.automationsCompleteNoMatch": "Rules complete: no files matched your rules",
  "folders.copy.spaces.automationsCompletePartial": "Rules complete: {processed} processed, {failed} failed",
  "folders.copy.spaces.automationsPreviewFailed": "Couldn't check what these rules would do: {error}",
  "folders.copy.spaces.runAutomationsFailed": "Failed to run rules: {error}",
  "folders.copy.spaces.runAutomationsRuleSkipped": "One rule did not run: {error}",

  "folders.copy.spaces.autoTag.blurb":
    "Learn from how you've already tagged files in this folder, then suggest tags for the untagged ones. Quorva compares the names of files, not what they say.",
  "folders.copy.spaces.autoTag.sourceHintSpace":
    "Quorva will scan this folder for tagged files and learn how you use each tag.",
  "folders.copy.spaces.autoTag.sourceHintOther":
    "Quorva will learn from tagged files in the chosen folder, then suggest tags for untagged files in this folder.",
  "folders.copy.spaces.autoTag.useSpaceFolder": "Use this folder",
  "folders.copy.spaces.autoTag.useSpaceFolderHint": "Reset to this folder",
  "folders.copy.spaces.autoTag.noUntaggedMatched":
    "By their names, none of the learned tags fits an untagged file in this folder.",

  "workspace.relatedFailed": "Could not load related files: {error}",
  "workspace.historyFailed": "Could not load file history: {error}",

  "sort.copy.sort.postSort.body":
    "Create a reusable rule, or configure indexing and rule triggers in Folders.",
  "sort.copy.sort.postSort.bodyRepeat":
    "You've sorted something like this before. Create a reusable rule, or configure indexing and rule triggers in Folders.",
  "sort.copy.sort.toast.smartFolderCreated": "Added to Folders",
};
