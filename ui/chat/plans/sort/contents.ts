// Reads what is inside the files before they are planned.
import { isPending, withSignals } from "../../../plan/contents";
import type { ScannedFile } from "../../../plan/planReview";
import { Preparation } from "../../../plan/preparation.svelte";
import { Stopped, untilStopped, type TurnContext } from "../../model/turn";
import { extensionOf, isPhoto } from "../../safety/fileKinds";
import { list } from "../../../text/language.svelte";
import { ifAny, t } from "../../words/words";
import type { StepsCard } from "../live/steps";

const kPause = 300; // Milliseconds between two looks at the progress.

// The files with what is known of them afterwards; nothing when the index cannot tell.
export async function readContents(turn: TurnContext, steps: StepsCard, files: readonly ScannedFile[]) {
  const pending = new Set(files.filter(isPending).map(({ path }) => path));
  const refresh = () => withSignals(files);
  if (pending.size === 0) return untilStopped(turn, refresh());

  steps.start("read", t("chatHome.sort.step.read.running", { count: pending.size }));
  const preparation = new Preparation("chat_home");
  const watch = setInterval(() => {
    const { processed: done, total } = preparation.progress ?? { processed: 0, total: pending.size };
    steps.progress("read", t("chatHome.sort.step.read.progress", { done, total }));
  }, kPause);
  const choice = await preparation.run(refresh, turn.signal).finally(() => clearInterval(watch));
  if (choice === "cancel") throw new Stopped();

  // A file that failed does not count as read.
  const known = await untilStopped(turn, refresh());
  const read = known?.filter(({ path, readiness }) => pending.has(path) && readiness === "ready") ?? [];
  if (read[0]) steps.end("read", whatWasRead(read));
  else steps.drop("read");
  return known && preparation.withTried(known);
}

function whatWasRead(files: readonly ScannedFile[]): string {
  const count = files.length;
  const photos = files.filter(({ path }) => isPhoto(path)).length;
  const pdfs = files.filter(({ path }) => extensionOf(path) === "pdf").length;
  if (photos + pdfs < count) return t("chatHome.sort.step.read.done", { count });
  const kinds = [ifAny("chatHome.sort.count.pdfs", pdfs), ifAny("chatHome.sort.count.photos", photos)];
  return t("chatHome.sort.step.read.doneList", { list: list(kinds) });
}
