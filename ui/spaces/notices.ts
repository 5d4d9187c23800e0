// Tells what the rules of watched folders did by themselves, on whichever page the person is.
import { analytics } from "../analytics/analytics";
import { listen } from "../bridge/bridge";
import { toast } from "../components/toast.svelte";
import type { Events } from "../generated/commands";
import { onOneLine } from "../lib/paths";
import { number, t } from "../text/language.svelte";
import { undoAndTell } from "../undo/undoAndTell";

const kShown = 30_000; // ms

// By the id of their Space.
const filed = new Map<string, { fileCount: number; sessionIds: string[] }>(); // What its notice stands for.
const lastWarned = new Map<string, number>();

export async function watchFiling() {
  await listen("watcher-automation-ran", ({ payload }) => tellFiled(payload));
  await listen("watcher-automation-failed", ({ payload }) => tellFailure(payload));
  await listen("watcher-automation-loop-stopped", ({ payload: { spaceName, fileName, passes } }) => {
    const facts = { space: onOneLine(spaceName), file: onOneLine(fileName), passes };
    toast.warning(t("spaces.autoRunLoopStopped", facts), kShown);
  });
}

// Each file is a run of its own. They gather in one notice for as long as that is shown.
function tellFiled(run: Events["watcher-automation-ran"]) {
  const { spaceId, spaceName: name, filesProcessed } = run;
  analytics.track("watch_folder_run", { name, files_processed: filesProcessed, rule_count: run.ruleCount });

  const key = `watcher-auto-run:${spaceId}`;
  const runs = (toast.hasKey(key) && filed.get(spaceId)) || { fileCount: 0, sessionIds: [] };
  runs.fileCount += filesProcessed;
  runs.sessionIds.push(...(run.earlierSessionIds ?? []), run.sessionId);
  filed.set(spaceId, runs);

  async function undo() {
    filed.delete(spaceId); // What is filed from now on is no part of this undo.
    await undoAndTell("watcher_toast", runs.sessionIds.toReversed(), { fileCount: runs.fileCount });
  }
  const text = t("spaces.autoRunNotification", { space: onOneLine(name), count: number(runs.fileCount) });
  toast.withAction(text, { label: t("spaces.autoRunUndo"), run: undo }, "info", kShown, key);
}

function tellFailure({ spaceId, spaceName: name, fileName, error }: Events["watcher-automation-failed"]) {
  analytics.track("watch_folder_run_failed", { name });
  if (Date.now() - (lastWarned.get(spaceId) ?? -Infinity) < kShown) return;
  lastWarned.set(spaceId, Date.now());
  toast.warning(
    t("spaces.autoRunFailed", { space: onOneLine(name), file: onOneLine(fileName), error }),
    kShown,
  );
}
