// Tells what the rules of watched folders did by themselves, on whichever page the person is.
import { analytics } from "../analytics/analytics";
import { call, listen } from "../bridge/bridge";
import { toast } from "../components/toast.svelte";
import type { Events } from "../generated/commands";
import { onOneLine } from "../lib/paths";
import { route } from "../state/router.svelte";
import { t } from "../text/language.svelte";
import { say } from "../text/say";
import { undoAndTell } from "../undo/undoAndTell";
import { filedText } from "./filedText";

const kShown = 30_000; // ms
const kGathered = 250;
const kNewsIsLate = 1_000;
const kMissed = "missed-files";
const offered = new Set<string>();
const keyOf = (spaceId: string) => `watcher-auto-run:${spaceId}`;

type FilingRun = Events["watcher-automation-ran"];

// By the id of their Space.
const untold = new Map<string, FilingRun[]>();
const told = new Map<string, string[]>(); // The ids of the runs that its notice offers to undo.
const undone = new Set<string>(); // Ids of runs. News of them may still be on its way.
const lastWarned = new Map<string, number>();

// By its first entry: how many files it has moved by now.
const burstSizes = new Map<string, number>();
const burstOf = ({ earlierSessionIds, sessionId }: FilingRun) => earlierSessionIds?.[0] ?? sessionId;

export async function watchFiling() {
  await listen("watcher-automation-ran", ({ payload }) => gather(payload));
  await listen("watcher-automation-failed", ({ payload }) => tellFailure(payload));
  await listen("watcher-automation-loop-stopped", ({ payload: { spaceName, fileName, passes } }) => {
    const facts = { space: onOneLine(spaceName), file: onOneLine(fileName), passes };
    toast.warning(t("spaces.autoRunLoopStopped", facts), kShown);
  });
  await listen("undo-run-changed", ({ payload: { running, kind, sessionId } }) => {
    if (running) return dropNotices(kind === "restore_everything" ? undefined : (sessionId ?? ""));
    const over = [...undone];
    setTimeout(() => over.forEach((id) => undone.delete(id)), kNewsIsLate);
  });
  // What had waited since the last time is filed while the window opens.
  const early = await call("get_early_filing").catch(() => []); // Activity lists it all the same.
  early.filter((run) => !burstSizes.has(burstOf(run))).forEach(gather);
  await listen("watcher-status-changed", offerMissed);
  await offerMissed();
}

// New files that came while Quorva was closed, or while their folder wasn't watched. They are filed only when the
// person says so, from here or from their folder's page. The notice stays until then.
async function offerMissed() {
  const spaces = await call("get_spaces").catch(() => []);
  const watched = spaces.filter(({ autoRunOnChange, paused }) => autoRunOnChange && !paused);
  const lists = watched.map(({ id }) => call("missed_files", { spaceId: id }).catch(() => []));
  const files = new Set((await Promise.all(lists)).flat());
  const notice = toast.list.find(({ key }) => key === kMissed);
  if (notice && files.size === 0) toast.remove(notice.id);
  if ([...files].every((path) => offered.has(path))) return;
  files.forEach((path) => offered.add(path));
  const run = async () => void (await call("file_missed_files"));
  toast.withAction(
    t("spaces.missed", { count: files.size }),
    { label: t("spaces.runRules"), run },
    "info",
    0,
    kMissed,
  );
}

// Files are being put back, perhaps from another page: those of one run, or all.
function dropNotices(sessionId?: string) {
  if (sessionId) undone.add(sessionId);
  for (const [spaceId, sessionIds] of told) {
    if (sessionId !== undefined && !sessionIds.includes(sessionId)) continue;
    sessionIds.forEach((id) => undone.add(id));
    told.delete(spaceId);
    removeNotice(spaceId);
  }
}

// Each file is a run of its own, and thousands may come in a second: too many to draw a notice for each.
function gather(run: FilingRun) {
  const { spaceId } = run;
  burstSizes.set(burstOf(run), run.fileCount);
  if (untold.has(spaceId)) return void untold.get(spaceId)!.push(run);
  untold.set(spaceId, [run]);
  setTimeout(() => {
    const news = untold.get(spaceId)!.filter(({ sessionId }) => !undone.has(sessionId));
    untold.delete(spaceId);
    if (news.length > 0) tellFiled(news);
  }, kGathered);
}

// Activity is open, and lists the runs itself: its buttons lie where the notices would.
export function leaveToActivity() {
  for (const spaceId of told.keys()) removeNotice(spaceId);
  told.clear();
}

function removeNotice(spaceId: string) {
  const notice = toast.list.find(({ key }) => key === keyOf(spaceId));
  if (notice) toast.remove(notice.id);
}

// The runs of one Space. The last one names all that its Undo takes back, also what earlier notices have told.
function tellFiled(news: FilingRun[]) {
  const last = news.at(-1)!;
  const { spaceId, spaceName: name, ruleCount, fileCount, sessionId, earlierSessionIds = [] } = last;
  const files_processed = news.reduce((sum, { filesProcessed }) => sum + filesProcessed, 0);
  analytics.track("watch_folder_run", { name, files_processed, rule_count: ruleCount });
  if (route.path === "/history") return;

  const newestFirst = [...earlierSessionIds, sessionId].toReversed();
  const filesMoved = () => burstSizes.get(burstOf(last))!; // More may be filed until the undo begins.
  const undo = async () =>
    void (await undoAndTell("watcher_toast", newestFirst, { fileCount }, { filesMoved }));
  const key = last.areRenamed ? "spaces.autoRunRenamed" : "spaces.autoRunNotification";
  const text = filedText(key, last, fileCount);
  told.set(spaceId, newestFirst);
  toast.withAction(text, { label: t("spaces.autoRunUndo"), run: undo }, "info", kShown, keyOf(spaceId));
}

function tellFailure(news: Events["watcher-automation-failed"]) {
  const { spaceId, spaceName: name, fileName } = news;
  if (Date.now() - (lastWarned.get(spaceId) ?? -Infinity) < kShown) return;
  analytics.track("watch_folder_run_failed", { name });
  lastWarned.set(spaceId, Date.now());
  const error = say(news.error, news.errorPhrase);
  toast.warning(
    t("spaces.autoRunFailed", { space: onOneLine(name), file: onOneLine(fileName), error }),
    kShown,
  );
}
