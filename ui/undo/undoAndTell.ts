// An undo without questions, with a notice about how it ended.
import { call } from "../bridge/bridge";
import { isAnswerLost } from "../bridge/failure";
import type { ConflictResolution, UndoResult } from "../generated/commands";
import { say, sayAll, sayFailure } from "../text/say";
import { toast } from "../components/toast.svelte";
import { isAlreadyUndone, runUndo, type UndoOptions } from "../state/undo.svelte";
import { nameOf, onOneLine } from "../lib/paths";
import { list, sentences, t } from "../text/language.svelte";
import { navigate } from "../state/router.svelte";
import { thingsOf } from "./countThings";

// A notice can't ask what to do where a file's old place is taken: it comes back under another name.
async function besideOthers(sessionIds: string[]): Promise<Record<string, ConflictResolution[]>> {
  const answers = sessionIds.map(async (sessionId) => {
    const details = await call("get_session_details", { sessionId }).catch(() => undefined); // The undo tells why.
    const rows = details?.operations ?? [];
    return [
      sessionId,
      rows.map(({ id }) => ({ operationId: id, action: "rename_on_restore" as const })),
    ] as const;
  });
  return Object.fromEntries(await Promise.all(answers));
}

// Answers whether it came to its end without a failure. A file that several of the runs have moved comes back in
// several steps: `filesMoved` tells how many files there are, at the end. `isToldThere` knows by then whether the page
// itself says that all is back.
export async function undoAndTell(
  source: string,
  sessionIds: string[],
  options: UndoOptions = {},
  { filesMoved = () => Infinity, isToldThere = (): boolean => false } = {},
): Promise<boolean> {
  try {
    const resolutions = await besideOthers(sessionIds);
    const undone = await runUndo(source, sessionIds, { resolutions, ...options });
    tellUndone({ ...undone, filesRestored: Math.min(undone.filesRestored, filesMoved()) }, isToldThere);
    return !undone.cancelled && undone.filesFailed === 0;
  } catch (failure) {
    if (isAlreadyUndone(failure)) {
      toast.info(sayFailure(failure));
      return true;
    }
    toast.error(sayUndoFailure(failure, "spaces.autoRunUndoFailed"));
    return false;
  }
}

// What an undo has done of which nobody heard the end is unknown.
export function sayUndoFailure(
  failure: unknown,
  key:
    | "aiStep.result.undoFailed"
    | "history.restoreAllFailed"
    | "history.undoFailed"
    | "spaces.autoRunUndoFailed",
) {
  if (isAnswerLost(failure)) return t("chatHome.engine.restart.undoInterrupted");
  return t(key, { error: sayFailure(failure) });
}

type Ended = Pick<UndoResult, "cancelled" | "filesRestored" | "filesSkipped" | "filesFailed"> & {
  results: readonly Pick<
    UndoResult,
    | "errors"
    | "errorPhrases"
    | "folderNow"
    | "foldersRestored"
    | "foldersStaying"
    | "foldersNotFound"
    | "filesAlreadyDeleted"
    | "filesRenamed"
  >[];
};

// Outside the sorted folder. The person has moved them there, or made a copy and deleted them. The core counts them as
// failed.
export function foundOutside(results: Told[]) {
  const folders = countTold(results, "undo.folder_outside");
  return { ...thingsOf(countTold(results, "undo.only_outside") + folders, folders), folders };
}
// By the person. They are home all the same. A file that several runs had moved is told after each undo.
export function countNamesKept(results: readonly Told[]): number {
  const most = new Map<string, number>();
  for (const { errorPhrases } of results) {
    const own = new Map<string, number>();
    for (const phrase of errorPhrases ?? []) {
      if (phrase?.code !== "undo.keeps_new_name") continue;
      const names = JSON.stringify(phrase.facts);
      own.set(names, (own.get(names) ?? 0) + 1);
    }
    for (const [names, count] of own) most.set(names, Math.max(count, most.get(names) ?? 0));
  }
  return [...most.values()].reduce((sum, count) => sum + count, 0);
}
export const countNotFound = (results: Told[]) =>
  countTold(results, "files.gone", "undo.folder_gone", "undo.traced_but_gone", "undo.other_in_place");

// What an earlier undo had left elsewhere. Something may take its place once more before it goes.
export const countToOwnPlace = (results: Told[]) => countTold(results, "undo.goes_home_too");

type Told = Pick<UndoResult, "errorPhrases">;
function countTold(results: readonly Told[], ...codes: string[]): number {
  const phrases = results.flatMap(({ errorPhrases }) => errorPhrases ?? []);
  return phrases.filter((phrase) => phrase && codes.includes(phrase.code)).length;
}

// Where sorted folders lie that have another name by now, or that name another folder.
export function sayFoldersNow(results: readonly Pick<UndoResult, "folderNow">[]): string {
  const folders = new Map(results.flatMap(({ folderNow: at }) => (at ? [[at.now, at.folder]] : [])));
  return list(
    [...folders].map(
      ([now, then]) => `${nameOf(then)} · ${t("history.nowAt", { location: onOneLine(now) })}`,
    ),
  );
}

// What an earlier undo had left elsewhere, and what could not keep a new name. A notice has room for a few.
const kOthers: (string | undefined)[] = ["undo.goes_home_too", "undo.gets_old_name"];
export function sayOthers(
  results: readonly Pick<UndoResult, "errors" | "errorPhrases">[],
  codes = kOthers,
): string {
  const told = results.flatMap(({ errors, errorPhrases }) =>
    (errorPhrases ?? []).flatMap((phrase, i) =>
      codes.includes(phrase?.code) ? say(errors[i] ?? "", phrase) : [],
    ),
  );
  const all = [...new Set(told)];
  const more = all.length > 3 && t("history.andMore", { count: all.length - 3 });
  return sentences([list(all.slice(0, 3)), more]);
}

// "1 file was found outside the sorted folder, and stays there · 2 files could not be found"
function sayWhatStays(results: Ended["results"], all: number, folders: number, foldersNotFound: number) {
  const moved = foundOutside([...results]);
  const missing = countNotFound([...results]);
  const others = all - moved.count - missing;
  return [
    others > 0 && t("undoRun.someStay", thingsOf(others, folders - foldersNotFound - moved.folders)),
    moved.count > 0 && t("history.foundOutside", moved),
    missing > 0 && t("history.missingFiles", thingsOf(missing, foldersNotFound)),
  ]
    .filter(Boolean)
    .join(" · ");
}

// A folder is no file, and what keeps a new name isn't just as it was.
export function sayBack(count: number, results: Ended["results"]): string {
  const folders = results.reduce((sum, { foldersRestored = 0 }) => sum + foldersRestored, 0);
  return folders === 0 && countNamesKept(results) === 0
    ? t("history.restoreAllDone", { count })
    : t("history.restoreAllDoneThings", thingsOf(count, folders));
}

// "Letter (restored).txt", of all that are back.
export const sayRenamed = (renamed: number, all: number) =>
  all === 1
    ? t("chatHome.engine.undo.movedBack.itRenamed")
    : t("chatHome.engine.undo.movedBack.someRenamed", { count: renamed });

// Such as a drive that is not connected, or the name of a file that is gone.
function onlyReason(results: Ended["results"]): string | undefined {
  const reasons = new Set(results.flatMap(({ errors, errorPhrases }) => sayAll(errors, errorPhrases)));
  return reasons.size === 1 ? [...reasons][0] : undefined;
}

function sayAllIsDone(count: number, folders: number, deleted: number, namesKept: number) {
  const onlyFiles = count > 0 && folders === 0 && t("spaces.autoRunUndone", { count });
  if (namesKept > 0) {
    const undone = onlyFiles || t("chatHome.ui.status.undone");
    return `${undone} · ${t("history.namesKept", { count: namesKept })}`;
  }
  if (onlyFiles) return onlyFiles;
  // The person may have taken all of it home before.
  return count === 0 && deleted > 0
    ? t("undoRun.onlyDeleted", { count: deleted })
    : t("chatHome.ui.action.items.undone");
}

export function tellUndone(
  { cancelled, filesRestored: count, filesSkipped, filesFailed, results }: Ended,
  isToldThere = () => false,
) {
  const sum = (
    key: "foldersRestored" | "foldersStaying" | "foldersNotFound" | "filesAlreadyDeleted" | "filesRenamed",
  ) => results.reduce((sum, { [key]: number = 0 }) => sum + number, 0);
  const renamed = Math.min(sum("filesRenamed"), count); // "Letter (restored).txt"
  const deleted = sum("filesAlreadyDeleted"); // Nobody misses copies that the person has deleted.
  const stays = filesSkipped + filesFailed - deleted;
  const someStay = sayWhatStays(results, stays, sum("foldersStaying"), sum("foldersNotFound"));
  const reason = (count === 0 || filesFailed > 0) && onlyReason(results);
  const others = [sayFoldersNow(results), sayOthers(results)];
  const openActivity = { label: t("interruptedUndo.openActivity"), run: () => navigate("/history") };
  if (cancelled) {
    toast.info(t("undoRun.stoppedToast", { count }));
  } else if (filesFailed > 0) {
    const failed = reason && count === 0 ? t("spaces.autoRunUndoFailed", { error: reason }) : someStay;
    const back = count > 0 && sayBack(count, results);
    const isOnlyReason = reason && stays === filesFailed;
    toast.withAction(sentences([back, back && isOnlyReason ? reason : failed]), openActivity, "warning");
  } else if (stays > 0) {
    toast.withAction(someStay, openActivity, "warning");
  } else if (renamed === 0 && !isToldThere()) {
    if (reason && count === 0) others.push(reason);
    else toast.success(sayAllIsDone(count, sum("foldersRestored"), deleted, countNamesKept(results)));
  }
  if (renamed > 0) toast.info(sentences([sayBack(count, results), sayRenamed(renamed, count)]), 10_000);
  for (const other of new Set(others)) if (other) toast.info(other, 10_000);
}
