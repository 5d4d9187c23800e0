// What pages say where the core's own words are for logs and other programs. ui/text/ownWords.ts tells which text
// belongs to which phrase.
export default {
  // Where the page has said already what failed.
  alreadyFiled: "Already in the right place",
  alreadyUndone: "This was already undone.",
  backupCopyUnreadable: "{file} could not be read from the backup: {cause}",
  changeLeftOut: "A change was left out: {reason}",
  "changesRefused.one":
    "The service refused {count} change, which stays here. Check the date and time of this computer.",
  "changesRefused.other":
    "The service refused {count} changes, which stay here. Check the date and time of this computer.",
  consentUnreadable: "Quorva can’t tell whether you have agreed to the Terms of Service: {details}",
  contentsNotRead: "What is in this document was not read. Left unchanged for review.",
  entryInUse: "Another run is still working on this entry of Activity.",
  fileNotClear: "The plan doesn’t say for sure which file it means. Left unchanged for review.",
  fileNotWritten: "{file} could not be written: {cause}",
  fitsNoFolder: "None of your folders clearly fits",
  folderNotFound: "The folder can’t be found: {cause}",
  folderNotMade: "The folder {folder} could not be created: {cause}",
  folderRefused:
    "Quorva doesn’t organize {folder}: it is {reason}. Choose an ordinary folder, such as Downloads, Documents, or one for a project.",
  fullyUndone: "This sort was already undone. All files are back where they were.",
  hasNotLainThere: "Activity doesn’t show that {file} has ever been in {place}, so it stays where it is.",
  holdsRuleFolder: "the rule “{name}” watches a folder inside it. Change the rule first.",
  holdsWatchedFolder: "Quorva watches a folder inside it (“{name}”). Move it from Folders instead.",
  isNoFolder: "{folder} is not a folder.",
  isRuleFolder: "the rule “{name}” watches this folder. Change the rule first.",
  isWatchedFolder: "Quorva watches this folder. Move it from Folders instead.",
  mergeDenied: "Quorva isn’t allowed to move {file}: {cause}",
  mergeFailed: "{file} could not be moved: {cause}",
  mergeNotContinued: "Merging the folders could not go on: {cause}",
  mergeNotRecorded: "Merged folders could not be recorded in Activity: {cause}",
  mergeWithoutBackup: "The folders could not be backed up, so they were not merged: {cause}",
  moveNotRecorded: "Activity cannot record it: {cause}",
  movesNotRecorded: "These moves could not be recorded in Activity, so nothing was moved: {cause}",
  nameNotRecorded: "Activity cannot record a name with such characters",
  noEntryToContinue: "Activity has no entry to go on with.",
  noFolder: "There is no folder {folder}.",
  noFreeName: "no free name was found for {file}",
  noMovesRecorded: "Activity has no record of the files of this sort, so it can’t be undone.",
  noSuchEntry: "Activity has no such entry.",
  noTagCorpus: "Quorva has not learned any tags from {folder} yet. Let it do that first.",
  nothingRecorded: "Nothing is recorded for this entry.",
  nothingThere: "There is nothing at {folder}.",
  notOfCustomer: "Nothing in this file says that it belongs to {customer}. Left unchanged for review.",
  notRecorded: "This could not be recorded in Activity, so nothing was moved: {cause}",
  otherFolders:
    "A file would go into a folder that your instructions don’t name. Review the preview before applying.",
  otherFolderThanAsked: "This folder is none of those that you asked for. Left unchanged for review.",
  planHasNoFolder: "The plan has no folder for this file.",
  renamesNotRecorded: "These new names could not be recorded in Activity, so nothing was renamed: {cause}",
  renamesRefused: "Quorva doesn’t rename files in {folder}: it is {reason}.",
  restoreRefused: "Quorva doesn’t restore files into {folder}: it is {reason}.",
  ruleChangesMany: "This rule would change {changed} of the {total} files here. Nothing was changed.",
  ruleMovesFiles: "A rule is still moving files.",
  ruleNotTakenOver: "A rule from your account could not be taken over: {cause}",
  runLeftOpen:
    "Quorva could not finish its record of this run, perhaps because the disk was full. Make room and start Quorva again, then undo it in Activity. Nothing was changed.",
  sortNotWholeBack:
    "Sort stopped. {restored} of {moved} moved files were put back. The others are still in the sorted folders, and you can put them back from Activity.",
  "stoppedMovesKept.one": "Stopped. {count} item stayed in its new folder. Undo in Activity puts it back.",
  "stoppedMovesKept.other":
    "Stopped. {count} items stayed in their new folders. Undo in Activity puts them back.",
  "stoppedRenamesKept.one":
    "Stopped. {count} file kept its new name. Undo in Activity gives it its old name back.",
  "stoppedRenamesKept.other":
    "Stopped. {count} files kept their new names. Undo in Activity gives them their old names back.",
  stuckBetweenNames:
    "“{name}” could not be renamed to “{wish}” ({cause}) and is now called “{now}”. Undo in Activity gives it its old name back.",
  "unknownKinds.one":
    "Quorva does not look for {variables} in files, so it will have no value unless the settings of the folder name it. What it looks for: {known}.",
  "unknownKinds.other":
    "Quorva does not look for {variables} in files, so they will have no value unless the settings of the folder name them. What it looks for: {known}.",
};
