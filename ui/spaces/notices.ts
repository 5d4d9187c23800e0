// Tells what the rules of watched folders did by themselves, on whichever page the person is.
import { analytics } from "../analytics/analytics";
import { listen } from "../bridge/bridge";
import { toast } from "../components/toast.svelte";
import type { Events } from "../generated/commands";
import { onOneLine } from "../lib/paths";
import { t } from "../text/language.svelte";
import { undoAndTell } from "../undo/undoAndTell";

const kShown = 30_000; // ms
const kGathered = 250;
const keyOf = (spaceId: string) => `watcher-auto-run:${spaceId}`;

type FilingRun = Events["watcher-automation-ran"];

// By the id of their Space.
const untold = new Map<string, FilingRun[]>();
const told = new Map<string, string[]>(); // The ids of the runs that its notice offers to undo.
const lastWarned = new Map<string, number>();

export async function watchFiling() {
  await listen("watcher-automation-ran", ({ payload }) => gather(payload));
  await listen("watcher-automation-failed", ({ payload }) => tellFailure(payload));
  await listen("watcher-automation-loop-stopped", ({ payload: { spaceName, fileName, passes } }) => {
    const facts = { space: onOneLine(spaceName), file: onOneLine(fileName), passes };
    toast.warning(t("spaces.autoRunLoopStopped", facts), kShown);
  });
  await listen("undo-run-changed", ({ payload: { running, kind, sessionId } }) => {
    for (const [spaceId, sessionIds] of told) {
      const isUndone = kind === "restore_everything" || sessionIds.includes(sessionId ?? "");
      if (running && isUndone) dropNotice(spaceId);
    }
  });
}

// Its files are being put back, perhaps from another page.
function dropNotice(spaceId: string) {
  told.delete(spaceId);
  const notice = toast.list.find(({ key }) => key === keyOf(spaceId));
  if (notice) toast.remove(notice.id);
}

// Each file is a run of its own, and thousands may come in a second: too many to draw a notice for each.
function gather(run: FilingRun) {
  const { spaceId } = run;
  if (untold.has(spaceId)) return void untold.get(spaceId)!.push(run);
  untold.set(spaceId, [run]);
  setTimeout(() => {
    tellFiled(untold.get(spaceId)!);
    untold.delete(spaceId);
  }, kGathered);
}

// The runs of one Space. The last one names all that its Undo takes back, also what earlier notices have told.
function tellFiled(news: FilingRun[]) {
  const { spaceId, spaceName: name, ruleCount, fileCount, sessionId, earlierSessionIds = [] } = news.at(-1)!;
  const files_processed = news.reduce((sum, { filesProcessed }) => sum + filesProcessed, 0);
  analytics.track("watch_folder_run", { name, files_processed, rule_count: ruleCount });

  const newestFirst = [...earlierSessionIds, sessionId].toReversed();
  const undo = async () => void (await undoAndTell("watcher_toast", newestFirst, { fileCount }));
  const text = t("spaces.autoRunNotification", { space: onOneLine(name), count: fileCount });
  told.set(spaceId, newestFirst);
  toast.withAction(text, { label: t("spaces.autoRunUndo"), run: undo }, "info", kShown, keyOf(spaceId));
}

function tellFailure({ spaceId, spaceName: name, fileName, error }: Events["watcher-automation-failed"]) {
  if (Date.now() - (lastWarned.get(spaceId) ?? -Infinity) < kShown) return;
  analytics.track("watch_folder_run_failed", { name });
  lastWarned.set(spaceId, Date.now());
  toast.warning(
    t("spaces.autoRunFailed", { space: onOneLine(name), file: onOneLine(fileName), error }),
    kShown,
  );
}
