// A running undo, on whatever page it was begun.
export default {
  buttonProgress: "Undoing… {done} of {total}",
  starting: "Putting files back…",
  progress: "Putting files back: {done} of {total}",
  progressSweep: "Putting everything back: {done} of {total} changes",
  stop: "Stop",
  stopping: "Stopping after this file…",
  stopHint: "Files already back stay back. You can finish the rest from Activity.",
  "stoppedToast.one": "Undo stopped after putting back {count} file. You can finish the rest from Activity.",
  "stoppedToast.other":
    "Undo stopped after putting back {count} files. You can finish the rest from Activity.",
};
