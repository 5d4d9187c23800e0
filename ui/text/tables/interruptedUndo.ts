// An undo that the program's last run left unfinished.
import type { Texts } from "../form/texts";

export default {
  title: { en: "An undo didn't finish" },
  body: { en: "Quorva closed while it was putting back files from “{name}”." },
  sweepBody: { en: "Quorva closed while “{label}” was running." },
  progress: { en: "Put back before it stopped: about {done} of {total} files." },
  sweepProgress: { en: "Put back before it stopped: about {done} files." },
  hint: { en: "Finishing picks up where it stopped and won't move anything that's already back." },
  leaveHint: { en: "If you leave it, every file stays where it is now. Activity still lists the sort." },
  finish: { en: "Finish undo" },
  openActivity: { en: "Open Activity" },
  leave: { en: "Leave as is" },
  close: { en: "Decide later" },
} satisfies Texts;
