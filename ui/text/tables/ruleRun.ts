// What a run of a rule, or its preview, says where the core words it for logs or older programs.
export default {
  alreadyRunning:
    "This rule is already running. Wait for that run to finish before you start it again. Nothing was changed.",
  destinationInRoot: "There is no folder {folder}, and rules create none at the top of the disk.",
  fileGone: "It is no longer there.",
  fileNotRead: "{name}: {reason}",
  folderBusy:
    "Another rule is already running in this folder. Wait for it to finish, then run this one. Nothing was changed.",
  gone: "This rule no longer exists.",
  hiddenDestination:
    "{folder} is a hidden folder for programs. Rules put no files there. Choose another folder.",
  noFile: "It is not an ordinary file.",
  notRead: "Quorva can’t read its database: {cause}",
  notStored: "Quorva can’t write to its database: {cause}",
  outOfPattern: "{files} of {total} files don’t fit this rule’s file pattern ({pattern}) and were left out.",
  previewOfTurnedOff:
    "This rule is turned off. The preview shows what it would do; it won’t run until you turn it on.",
  protectedDestination: "Rules put no files into {folder}: it is {reason}.",
  protectedFolder: "Rules change no files in {folder}: it is {reason}.",
  skippedOwnOutput: "Skipped: this rule has already dealt with this file",
  takesEveryFile: "This rule has no conditions, so it applies to every file in the folder.",
  turnedOff: "“{rule}” is turned off. Turn it on under Rules to run it.",
  withoutEntities:
    "Quorva has found no people, companies or topics in {files} of {total} files, so it can’t use them for names and folders. Add the folder under Folders first, so that Quorva reads its files.",
  "wouldAddTags.one": "Add the tag {tags} to {name}",
  "wouldAddTags.other": "Add the tags {tags} to {name}",
  wouldDropTags: "Remove all tags from {name}",
  "wouldRemoveTags.one": "Remove the tag {tags} from {name}",
  "wouldRemoveTags.other": "Remove the tags {tags} from {name}",
  wouldReplaceTags: "Replace the tags of {name} with {tags}",
};
