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

type FilingRun = Events["watcher-automation-ran"];

// By the id of their Space.
const untold = new Map<string, FilingRun[]>();
const filed = new Map<string, { fileCount: number; sessionIds: string[] }>(); // What its notice stands for.
const lastWarned = new Map<string, number>();

export async function watchFiling() {
  await listen("watcher-automation-ran", ({ payload }) => gather(payload));
  await listen("watcher-automation-failed", ({ payload }) => tellFailure(payload));
  await listen("watcher-automation-loop-stopped", ({ payload: { spaceName, fileName, passes } }) => {
    const facts = { space: onOneLine(spaceName), file: onOneLine(fileName), passes };
    toast.warning(t("spaces.autoRunLoopStopped", facts), kShown);
  });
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

// The runs of one Space. They join those of its notice for as long as that is shown.
function tellFiled(news: FilingRun[]) {
  const { spaceId, spaceName: name, ruleCount } = news[0]!;
  const files_processed = news.reduce((sum, { filesProcessed }) => sum + filesProcessed, 0);
  analytics.track("watch_folder_run", { name, files_processed, rule_count: ruleCount });

  const key = `watcher-auto-run:${spaceId}`;
  const runs = (toast.hasKey(key) && filed.get(spaceId)) || { fileCount: 0, sessionIds: [] };
  runs.fileCount += news.length; // `filesProcessed` counts a file once for each rule that has taken it.
  for (const run of news) runs.sessionIds.push(...(run.earlierSessionIds ?? []), run.sessionId);
  filed.set(spaceId, runs);

  async function undo() {
    filed.delete(spaceId); // What is filed from now on is no part of this undo.
    await undoAndTell("watcher_toast", runs.sessionIds.toReversed(), { fileCount: runs.sessionIds.length });
  }
  const text = t("spaces.autoRunNotification", { space: onOneLine(name), count: runs.fileCount });
  toast.withAction(text, { label: t("spaces.autoRunUndo"), run: undo }, "info", kShown, key);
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
