// A running undo, on whatever page it was begun.
import type { Texts } from "../form/texts";

export default {
  buttonProgress: { en: "Undoing… {done} of {total}" },
  starting: { en: "Putting files back…" },
  progress: { en: "Putting files back: {done} of {total}" },
  progressSweep: { en: "Putting everything back: {done} of {total} changes" },
  stop: { en: "Stop" },
  stopping: { en: "Stopping after this file…" },
  stopHint: { en: "Files already back stay back. You can finish the rest from Activity." },
  stopFailed: { en: "Couldn't stop the undo: {error}" },
  "stoppedToast.one": {
    en: "Undo stopped after putting back {count} file. You can finish the rest from Activity.",
  },
  "stoppedToast.other": {
    en: "Undo stopped after putting back {count} files. You can finish the rest from Activity.",
  },
} satisfies Texts;
