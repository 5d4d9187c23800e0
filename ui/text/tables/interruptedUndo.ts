// An undo that the program's last run left unfinished.
export default {
  title: "An undo didn't finish",
  body: "Quorva closed while it was putting back files from “{name}”.",
  sweepBody: "Quorva closed while “{label}” was running.",
  progress: "Put back before it stopped: about {done} of {total} files.",
  progressThings: "Put back before it stopped: about {done} of {total}.",
  sweepProgress: "Put back before it stopped: about {things}.",
  hint: "Finishing picks up where it stopped and won't move anything that's already back.",
  leaveHint: "If you leave it, every file stays where it is now. Activity still lists the sort.",
  finish: "Finish undo",
  openActivity: "Open Activity",
  leave: "Leave as is",
  close: "Decide later",
};
