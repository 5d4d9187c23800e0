// What is wrong with a rule, where the core words it for logs or for the model that wrote the rule.
export default {
  badFindText: "The text to find, “{find}”, is not a valid pattern ({cause}).",
  comparatorMisfits: "“{comparator}” doesn’t work with {field}.",
  deletionNotKept:
    "The rule may come back from your other computers, because its deletion could not be recorded: {cause}",
  destinationIsDisk: "Files can’t be moved to the top of the disk (/). Choose a folder.",
  destinationOnDrive:
    "The destination folder “{folder}” begins with the letter of a drive. This computer has no such drives.",
  destinationUnfilled: "The destination folder “{folder}” has a variable that could not be filled in.",
  dropsName:
    "Action {n} (Rename) keeps nothing of the old name. If several files get the same name, the run stops. Add {file.stem} to keep part of each name.",
  hasNoActions: "This rule has no actions, so matching files are left where they are.",
  hasNoConditions: "This rule has no conditions, so it applies to every file in the folder it runs on.",
  conditionsTakeAll: "The conditions of this rule match every file in the folder it runs on.",
  newNameEmpty: "Nothing would be left of the name.",
  newNameHasFolder: "The new name “{name}” contains / or \\.",
  newNameUnfilled: "The new name “{name}” has a variable that could not be filled in.",
  noDestination: "The move has no destination folder.",
  noEntity: "Quorva found no “{kind}” in this file, and the rule names nothing to use instead.",
  noHomeFolder: "Your home folder can’t be found.",
  noPattern: "The rename has neither a pattern nor a text to find.",
  noSpecialFolder: "{variable} stands for a folder that this computer doesn’t have.",
  "noSuchGroup.one":
    "“Replace with” uses ${group}, but the text to find has only {count} part in parentheses.",
  "noSuchGroup.other":
    "“Replace with” uses ${group}, but the number of parts in parentheses in the text to find is {count}.",
  noTags: "No tag is named.",
  renameFails: "Action {n} (Rename): {cause}",
  replaceHasFolder: "“Replace with” can’t contain / or \\. To put files in a folder, add a Move action.",
  squareBrackets:
    "{part} uses “{found}”. Write “{meant}”, with curly braces: what stands in square brackets is taken as plain text.",
  tagHasVariable:
    "Action {n} (Tag) has a variable in braces. Tags are written as typed; variables work only in a destination folder or a new name.",
  tagsUnreadable: "The tags can’t be read.",
  unknownComparator: "{condition} uses the comparison “{comparator}”, which rules don’t have.",
  unknownField: "{condition} uses “{field}”, which rules can’t read.",
  unknownVariable:
    "Quorva doesn’t know the variable {variable}. It knows {file.name}, {file.extension} and {file.created.year}, for example.",
  unknownVariables:
    "Action {n} ({kind}) uses variables that Quorva doesn’t know: {variables}. It knows {file.name}, {file.extension} and {file.created.year}, for example.",
  unrunnableAction:
    "Quorva can’t run the action “{type}”. Edit the rule, and replace it with Move, Rename or Tag.",

  // Of a rule that a model has written:
  "draft.claimsDuplicates":
    "It is meant for duplicates, but applies to every file, since rules can’t recognize duplicates. To set duplicates aside, turn that on when you sort.",
  "draft.contradiction": "It matches no file: {field} would have to be both “{one}” and “{other}”.",
  "draft.givesOneName": "Action {n} (Rename) would give several files the same name.",
  "draft.givesOtherName": "Action {n} (Rename) turns “{from}” into “{to}”, and not into “{expected}”.",
  "draft.keepsAllNames": "Action {n} (Rename) gives every file the name that it already has.",
  "draft.keepsName": "Action {n} (Rename) leaves “{from}” as it is.",
  "draft.modelFailed": "The model gave no answer: {cause}",
  "draft.noActions": "It has no actions.",
  "draft.noRule":
    "That request did not turn into a rule. Say what should happen to which files, for example “move PDFs older than 30 days to an Archive folder”.",
  "draft.noRuleBecause":
    "That request did not turn into a rule. {words} Say what should happen to which files, for example “move PDFs older than 30 days to an Archive folder”.",
  "draft.renamesNothing":
    "That rename would leave every file name exactly as it is, so no rule was created. Describe the change with an example, such as: rename “2020_11 Acme.csv” to “Acme_2020_11.csv”.",
  "draft.severalDestinations":
    "This would move each matching file to {destinations} different folders. Each folder needs a rule of its own, so describe one group of files at a time.",
  "draft.takesEveryFile": "Its conditions match every file in the folder.",
  "draft.takesNearlyEveryFile": "Its conditions match nearly every file.",
  "draft.takesWrongDate":
    "Action {n} (Rename) takes the date on which a file was saved, and not the one in a name such as “{from}”.",
};
