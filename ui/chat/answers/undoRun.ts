// Puts the files of some entries of Activity back, and finds out exactly what came back and what did not.
import { analytics } from "../../analytics/analytics";
import { call } from "../../bridge/bridge";
import { codeOf, isAnswerLost } from "../../bridge/failure";
import { runTask } from "../../bridge/runTask";
import type {
  HistoryEntry,
  PhraseCode,
  PreflightEntry,
  PreflightResult,
  UndoProgress,
} from "../../generated/commands";
import { nameOf } from "../../lib/paths";
import { kAlreadyUndone, runUndo, type UndoTotals } from "../../state/undo.svelte";
import { sentences } from "../../text/language.svelte";
import { sayAll, sayFailure } from "../../text/say";
import { awayOf, placeOf } from "../../undo/awayFiles";
import { sayLeftEmpty } from "../../undo/undoAndTell";
import type { Back } from "../model/blocks";
import { overlap } from "../model/folders";
import { isUndoable, readSessions, timeOf } from "../model/sessions";
import { finish, follow, say, type TurnContext } from "../model/turn";
import { invalidate } from "../plans/live/registry";
import { saysBusy } from "../plans/live/steps";
import { t } from "../words/words";

export interface UndoRun {
  sessions: HistoryEntry[]; // Those that Activity lists, the newest first.
  undone: string[];
  notRun: string[];
  alreadyUndone: string[];
  blocked: { id: string; reason: string }[];
  wereAllBack: boolean; // The files of those that were undone already.
  isCovered: boolean; // A newer change in their folders still stands.
  total: number;
  restored: number;
  names: number; // Old names that came back.
  leftovers: PreflightEntry[];
  copiesDeleted: number; // By the person, from _Duplicates: nobody misses them.
  back: Map<string, Back>; // By undone entry, where Activity tells.
  unexplained: number; // Files that stayed, and nobody knows why.
  leftEmpty?: string | undefined; // Tells of folders that the person has named.
  isStopped: boolean;
  error?: string;
}

// The newest first. Nothing when files are moving there; the person has been told then.
export async function undoSessions(turn: TurnContext, ids: readonly string[]): Promise<UndoRun | undefined> {
  const sessions = (await activity()).filter(({ id }) => ids.includes(id));
  const folders = sessions.map(({ folderPath }) => folderPath);
  if (folders.some((folder) => saysBusy(turn, folder))) return undefined;
  const run: UndoRun = {
    sessions,
    undone: [],
    notRun: [],
    alreadyUndone: [],
    blocked: [],
    wereAllBack: true,
    isCovered: false,
    total: 0,
    restored: 0,
    names: 0,
    leftovers: [],
    copiesDeleted: 0,
    back: new Map(),
    unexplained: 0,
    isStopped: false,
  };
  const ready = await checkAll(turn, ids, run);
  run.isStopped = turn.signal.aborted;
  if (run.isStopped) run.notRun.push(...ready.map(({ sessionId }) => sessionId));
  if (run.isStopped || ready.length === 0) return run;

  turn.noteMoving(...folders);
  const taskId = crypto.randomUUID();
  const result = runUndo(
    "chat_home",
    ready.map(({ sessionId }) => sessionId),
    { taskId, signal: turn.signal },
  );
  const stop = async () => void (await call("cancel_sort_task", { taskId, reason: "stop" }));
  const totals = await finish(turn, { id: taskId, result, stop }).catch(
    (failure) =>
      void (run.error = isAnswerLost(failure)
        ? t("chatHome.engine.restart.undoInterrupted")
        : sayFailure(failure)),
  );
  for (const folder of folders) invalidate(folder);
  const after = await activity();
  count(run, ready, totals, after);
  run.isCovered = after.some(
    (other) => !ids.includes(other.id) && sessions.some((one) => covers(other, one)),
  );
  return run;
}

function covers(newer: HistoryEntry, { createdAt, folderPath }: HistoryEntry): boolean {
  return (
    isUndoable(newer) && timeOf(newer.createdAt) > timeOf(createdAt) && overlap(newer.folderPath, folderPath)
  );
}

// Without Activity the undo still works; only its report is poorer.
const activity = (): Promise<HistoryEntry[]> => readSessions(100).catch(() => []);

interface Checked {
  check?: PreflightResult;
  codes: (PhraseCode | undefined)[]; // Of what speaks against it.
  reason: string;
}

const kNotChecked: Checked = { codes: [], reason: "" };

function blockersOf(check: PreflightResult): Checked {
  const { blockers, blockerPhrases } = check;
  return {
    check,
    codes: (blockerPhrases ?? []).map((phrase) => phrase?.code),
    reason: sentences(sayAll(blockers, blockerPhrases)),
  };
}

async function checkAll(turn: TurnContext, ids: readonly string[], run: UndoRun): Promise<PreflightResult[]> {
  const ready: PreflightResult[] = [];
  let isSearching = false;
  const tell = ({ phase }: UndoProgress) => {
    if (phase !== "searching" || isSearching || turn.signal.aborted) return;
    isSearching = true;
    say(turn, t("chatHome.engine.undo.searching"));
  };
  for (const id of ids) {
    const { check, codes, reason } = turn.signal.aborted
      ? kNotChecked
      : await follow(turn, runTask("preflight_undo", { sessionId: id }, { "undo-progress": tell })).then(
          blockersOf,
          (failure) => ({ check: undefined, codes: [codeOf(failure)], reason: sayFailure(failure) }),
        );
    if (turn.signal.aborted || check?.cancelled) {
      run.notRun.push(id);
    } else if (check?.canProceed) {
      analytics.trackUndoPreflighted(
        id,
        check.operations.map(({ status }) => status),
      );
      ready.push(check);
    } else if (codes.some((code) => kAlreadyUndone.includes(code))) {
      run.alreadyUndone.push(id);
      const {
        opsTotal = 0,
        opsRestored = 0,
        copiesDeleted = 0,
      } = run.sessions.find((session) => session.id === id) ?? {};
      run.wereAllBack &&= opsRestored + copiesDeleted >= opsTotal;
    } else {
      run.blocked.push({ id, reason });
    }
  }
  return ready;
}

function count(
  run: UndoRun,
  ready: PreflightResult[],
  totals: UndoTotals | undefined,
  after: HistoryEntry[],
) {
  run.isStopped = totals?.cancelled ?? false;
  let staying = 0;
  // By where they lie: a file that several of the changes have moved is one file.
  const files = new Map<string, PreflightEntry>();
  const leftovers = new Map<string, PreflightEntry>();
  for (const check of ready) {
    const { sessionId } = check;
    const [before, now] = [run.sessions, after].map((list) => list.find(({ id }) => id === sessionId));
    const restored = Math.max(0, (now?.opsRestored ?? 0) - (before?.opsRestored ?? 0));
    const away = awayOf(check);
    const wanted = away.filter(({ missingReason }) => missingReason !== "deleted_from_duplicates");
    const copiesDeleted = away.length - wanted.length;
    run.copiesDeleted += copiesDeleted;
    run.restored += restored;
    for (const file of wanted) files.set(placeOf(file), file);

    const isUndone = now ? now.status === "undone" : !run.error && !run.isStopped;
    if (isUndone || (restored > 0 && !run.isStopped)) run.undone.push(sessionId);
    else if (run.isStopped) run.notRun.push(sessionId);
    if (now && run.undone.includes(sessionId)) {
      const undoneLeft = Math.max(0, wanted.length - restored);
      run.back.set(sessionId, { restored, copiesDeleted, undoneLeft });
    }
    // What was in the way at the check may have left with a newer entry.
    if (restored >= wanted.length) continue;
    const left = wanted.filter(({ status }) => status === "conflict" || status === "missing");
    staying += left.length;
    for (const file of left) leftovers.set(placeOf(file), file);
  }
  run.leftovers = [...leftovers.values()];
  run.total = files.size;
  run.leftEmpty = sayLeftEmpty(totals?.results ?? []);
  if (totals && !run.isStopped)
    run.unexplained = Math.max(
      0,
      Math.max(0, totals.filesSkipped - run.copiesDeleted) + totals.filesFailed - staying,
    );
  const moves = totals?.filesRestored ?? run.restored;
  const isWhole = totals && !run.isStopped && ready.length > 1;
  run.restored = isWhole
    ? Math.max(0, run.total - leftovers.size - run.unexplained)
    : Math.min(moves, run.total);
  const hasOtherName = (file: PreflightEntry) => nameOf(placeOf(file)) !== nameOf(file.undoDestination);
  run.names = Math.min([...files.values()].filter(hasOtherName).length, run.restored);
}
