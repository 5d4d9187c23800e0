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
import { folderOf, isInside, joinPath, nameOf, pathBelow } from "../../lib/paths";
import { kAlreadyUndone, runUndo, type UndoTotals } from "../../state/undo.svelte";
import { sentences } from "../../text/language.svelte";
import { sayAll, sayFailure } from "../../text/say";
import { awayOf, placeOf } from "../../undo/awayFiles";
import { thingsOf } from "../../undo/countThings";
import { sayStaysInClio } from "../../undo/staysInClio";
import { countNamesKept, sayFoldersNow, sayOthers, sayRenamed } from "../../undo/undoAndTell";
import type { Back } from "../model/blocks";
import { readSessions } from "../model/sessions";
import { finish, follow, say, type TurnContext } from "../model/turn";
import { invalidate } from "../plans/live/registry";
import { saysBusy } from "../plans/live/steps";
import { t } from "../words/words";

export type LeftFile = PreflightEntry & Pick<PreflightResult, "sessionId">;

export interface UndoRun {
  sessions: HistoryEntry[]; // Those that Activity lists, the newest first.
  undone: string[];
  notRun: string[];
  alreadyUndone: string[];
  blocked: { id: string; reason: string }[];
  wereAllBack: boolean; // The files of those that were undone already.
  total: number;
  restored: number;
  names: number; // Old names that came back.
  areOnlyNames: boolean; // And no file has left its folder for that.
  leftovers: LeftFile[];
  copiesDeleted: number; // By the person, from _Duplicates: nobody misses them.
  namesKept: number; // By files and folders that a person has renamed since.
  back: Map<string, Back>; // By undone entry, where Activity tells.
  unexplained: number; // Files that stayed, and nobody knows why.
  others: string[]; // What else there is to tell.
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
    total: 0,
    restored: 0,
    names: 0,
    areOnlyNames: true,
    leftovers: [],
    copiesDeleted: 0,
    namesKept: 0,
    back: new Map(),
    unexplained: 0,
    others: [],
    isStopped: false,
  };
  let isSearching = false;
  const tell = ({ phase }: UndoProgress) => {
    if (phase !== "searching" || isSearching || turn.signal.aborted) return;
    isSearching = true;
    say(turn, t("chatHome.engine.undo.searching"));
  };
  const checks: PreflightResult[] = []; // Each made when the newer ones were undone.
  const isReady = async (id: string) => {
    const check = await checkOne(turn, id, run, tell);
    if (check) checks.push(check);
    return check !== undefined;
  };
  turn.noteMoving(...folders);
  const taskId = crypto.randomUUID();
  const result = runUndo("chat_home", [...ids], { taskId, signal: turn.signal, isReady });
  const stop = async () => void (await call("cancel_sort_task", { taskId, reason: "stop" }));
  const totals = await finish(turn, { id: taskId, result, stop }).catch(
    (failure) =>
      void (run.error = isAnswerLost(failure)
        ? t("chatHome.engine.restart.undoInterrupted")
        : sayFailure(failure)),
  );
  const asked = [
    ...run.alreadyUndone,
    ...run.blocked.map(({ id }) => id),
    ...checks.map(({ sessionId }) => sessionId),
  ];
  run.notRun.push(...ids.filter((id) => !asked.includes(id)));
  run.isStopped = totals?.cancelled || (turn.signal.aborted && run.notRun.length > 0);
  if (checks.length === 0) return run;
  for (const folder of folders) invalidate(folder);
  count(run, checks, totals, await activity());
  return run;
}

// Without Activity the undo still works; only its report is poorer.
const activity = (): Promise<HistoryEntry[]> => readSessions(100).catch(() => []);

interface Checked {
  check?: PreflightResult;
  codes: (PhraseCode | undefined)[]; // Of what speaks against it.
  reason: string;
}

function blockersOf(check: PreflightResult): Checked {
  const { blockers, blockerPhrases } = check;
  return {
    check,
    codes: (blockerPhrases ?? []).map((phrase) => phrase?.code),
    reason: sentences(sayAll(blockers, blockerPhrases)),
  };
}

// What an undo of it would do. When none is possible, the reason stands in `run`.
async function checkOne(
  turn: TurnContext,
  id: string,
  run: UndoRun,
  tell: (progress: UndoProgress) => void,
): Promise<PreflightResult | undefined> {
  const { check, codes, reason } = await follow(
    turn,
    runTask("preflight_undo", { sessionId: id }, { "undo-progress": tell }),
  ).then(blockersOf, (failure): Checked => ({ codes: [codeOf(failure)], reason: sayFailure(failure) }));
  if (turn.signal.aborted || check?.cancelled) return undefined;
  if (check?.canProceed) {
    const statuses = check.operations.map(({ status }) => status);
    analytics.trackUndoPreflighted(id, statuses);
    return check;
  }
  if (codes.some((code) => kAlreadyUndone.includes(code))) {
    run.alreadyUndone.push(id);
    const session = run.sessions.find((session) => session.id === id);
    const { opsTotal = 0, opsRestored = 0, copiesDeleted = 0 } = session ?? {};
    run.wereAllBack &&= opsRestored + copiesDeleted >= opsTotal;
  } else {
    run.blocked.push({ id, reason });
  }
  return undefined;
}

function count(
  run: UndoRun,
  checks: PreflightResult[],
  totals: UndoTotals | undefined,
  after: HistoryEntry[],
) {
  let staying = 0;
  // Where each file lies in the end, and lay at first: one that several of the changes have moved is one file.
  const files = new Map<string, string>();
  const leftovers = new Map<string, LeftFile>();
  for (const check of checks) {
    const { sessionId } = check;
    const [before, now] = [run.sessions, after].map((list) => list.find(({ id }) => id === sessionId));
    const away = awayOf(check);
    const settled = Math.max(0, (now?.opsRestored ?? 0) - (before?.opsRestored ?? 0));
    const restored = Math.max(0, settled - (check.operations.length - away.length)); // The others were home already.
    const wanted = away.filter(({ missingReason }) => missingReason !== "deleted_from_duplicates");
    const copiesDeleted = away.length - wanted.length;
    run.copiesDeleted += copiesDeleted;
    run.restored += restored;

    const isUndone = now ? now.status === "undone" : !run.error && !run.isStopped;
    const isPartlyBack = settled > 0 || (!run.error && !!now?.opsRestored); // Perhaps by an earlier undo.
    if (isUndone || (isPartlyBack && !run.isStopped)) run.undone.push(sessionId);
    else if (run.isStopped) run.notRun.push(sessionId);
    if (now && run.undone.includes(sessionId)) {
      const undoneLeft = Math.max(0, wanted.length - restored);
      run.back.set(sessionId, { restored: settled, copiesDeleted, undoneLeft, namesKept: now.namesKept });
    }
    const isLeft = ({ status }: PreflightEntry) =>
      restored < wanted.length && (status === "conflict" || status === "missing");
    staying += wanted.filter(isLeft).length;
    for (const file of wanted) {
      const place = placeOf(file);
      const first = files.get(place) ?? place;
      files.delete(place);
      files.set(isLeft(file) ? place : file.undoDestination, first);
      if (isLeft(file)) leftovers.set(place, { ...file, sessionId });
      else leftovers.delete(place);
    }
    const home = wanted.filter((file) => file.isFolder && !isLeft(file)); // What lies in them went along.
    for (const [place, file] of [...leftovers]) {
      const folder = home.find((folder) => isInside(place, placeOf(folder)));
      if (!folder) continue;
      const actualLocation = joinPath(folder.undoDestination, pathBelow(placeOf(folder), place));
      leftovers.delete(place);
      leftovers.set(actualLocation, { ...file, actualLocation });
      files.set(actualLocation, files.get(place)!);
      files.delete(place);
    }
  }
  run.leftovers = [...leftovers.values()];
  run.total = files.size;
  const results = totals?.results ?? [];
  const undone = run.sessions.filter(({ id }) => run.undone.includes(id));
  const sum = (key: "filesRenamed" | "filesTraced" | "foldersTraced") =>
    results.reduce((sum, { [key]: number = 0 }) => sum + number, 0);
  const renamed = sum("filesRenamed"),
    traced = sum("filesTraced");
  run.others = [
    traced > 0 ? t("history.filesTraced", thingsOf(traced, sum("foldersTraced"))) : "",
    renamed > 0 ? sayRenamed(renamed, totals!.filesRestored) : "", // "Letter (restored).txt"
    sayFoldersNow(results),
    sayOthers(results),
    sayOthers(results, ["undo.keeps_new_name"]),
    sayStaysInClio(undone),
  ];
  run.namesKept = countNamesKept(results);
  if (totals && !run.isStopped)
    run.unexplained = Math.max(
      0,
      Math.max(0, totals.filesSkipped - run.copiesDeleted) + totals.filesFailed - staying,
    );
  const moves = totals?.filesRestored ?? run.restored;
  const isWhole = totals && !run.isStopped && checks.length > 1;
  run.restored = isWhole
    ? Math.max(0, run.total - leftovers.size - run.unexplained)
    : Math.min(moves, run.total);
  const hasOtherName = ([place, first]: [string, string]) => nameOf(place) !== nameOf(first);
  run.names = Math.min([...files].filter(hasOtherName).length, run.restored);
  run.areOnlyNames =
    run.names === run.restored && [...files].every(([place, first]) => folderOf(place) === folderOf(first));
}
