// A running undo, on whatever page it was begun.
export default {
  buttonProgress: "Undoing… {done} of {total}",
  starting: "Putting files back…",
  progress: "Putting files back: {done} of {total}",
  stop: "Stop",
  stopping: "Stopping after this file…",
  stopHint: "Files already back stay back. You can finish the rest from Activity.",
  "onlyDeleted.one":
    "Nothing to put back: the copy set aside as a duplicate was already deleted from _Duplicates",
  "onlyDeleted.other":
    "Nothing to put back: the {count} copies set aside as duplicates were already deleted from _Duplicates",
  "someStay.one": "{things} stays where it is, because it could not be put back.",
  "someStay.other": "{things} stay where they are, because they could not be put back.",
  staysInClio: "Undo takes nothing out of Clio: the uploaded files stay there, too.",
  "stoppedToast.one": "Undo stopped after putting back {count} file. You can finish the rest from Activity.",
  "stoppedToast.other":
    "Undo stopped after putting back {count} files. You can finish the rest from Activity.",
};
