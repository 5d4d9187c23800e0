// Single files: opened, shown in the file manager, or moved back to where they were.
import { call } from "../../bridge/bridge";
import { isFileGone, openExistingFile } from "../../bridge/openExistingFile";
import { runTask } from "../../bridge/runTask";
import { sayFailure } from "../../text/say";
import { folderOf, nameOf } from "../../lib/paths";
import { awayOf } from "../../undo/awayFiles";
import { thingsOf } from "../../undo/countThings";
import type { ChatBlock, FoundFile, Leftover } from "../model/blocks";
import { blocksOf } from "../model/conversation";
import { follow, say, sayError, type TurnContext } from "../model/turn";
import { invalidate } from "../plans/live/registry";
import { saysBusy } from "../plans/live/steps";
import { breadcrumb, ifAny, t } from "../words/words";
import { keepLeftovers, leftoverOf } from "./undoResult";

// Quorva may have moved it since it was shown.
async function placeToday(path: string): Promise<string> {
  const isThere = await call("get_file_metadata", { path }).then(
    () => true,
    (failure) => !isFileGone(failure),
  );
  if (isThere) return path;
  const moves = await call("find_file_moves", { query: nameOf(path), limit: 200 }).catch(() => undefined);
  const move = moves?.matches.find(
    ({ sourcePath, targetPath, currentPathExists }) =>
      currentPathExists && [sourcePath, targetPath].includes(path),
  );
  return move?.currentPath ?? path;
}

export async function openFile(turn: TurnContext, path: string) {
  await openExistingFile(await placeToday(path)).catch((failure) =>
    sayError(turn, t("chatHome.engine.file.openFailed", { error: sayFailure(failure) })),
  );
}

export async function revealFiles(turn: TurnContext, paths: readonly string[]) {
  try {
    for (const path of [...new Set(paths)].slice(0, 3))
      await call("reveal_in_file_manager", { path: await placeToday(path) });
  } catch (failure) {
    sayError(turn, t("chatHome.engine.file.revealFailed", { error: sayFailure(failure) }));
  }
}

// Later runs, undos and the person may have moved them since.
export async function revealLeftovers(turn: TurnContext, items: readonly Leftover[]) {
  const places = new Map<string, string | undefined>(); // By the rows of Activity.
  for (const sessionId of new Set(items.flatMap(({ row }) => row?.sessionId ?? []))) {
    const details = await call("get_session_details", { sessionId, findsFiles: true }).catch(() => undefined);
    for (const { id, currentPath } of details?.operations ?? []) places.set(id, currentPath);
  }
  const paths = items.flatMap(({ path, row }) => (path ? places.get(row?.operationId ?? "") || path : []));
  await revealFiles(turn, paths);
}

export async function moveFileBack(
  turn: TurnContext,
  block: ChatBlock & { kind: "files" },
  path: string,
): Promise<void> {
  const to = block.files.find((file) => file.path === path && !file.movedBack)?.moveBack?.to;
  if (!to || saysBusy(turn, path) || saysBusy(turn, to)) return;
  // Other answers may show it, too.
  function change(path: string, state: Partial<FoundFile>) {
    const shown = [...blocksOf(turn.conversation)].flatMap((block) =>
      block.kind === "files"
        ? block.files.flatMap((file, place) => (file.path === path ? { id: block.id, place } : []))
        : [],
    );
    for (const { id, place } of shown)
      turn.update(id, "files", (files) => Object.assign(files[place]!, state));
  }
  const place = (file: string) => breadcrumb(folderOf(file), turn.home);
  const movedTo = (path: string) => ({ path, name: nameOf(path), location: place(path), movedBack: true });

  const end = await revert(turn, path, to);
  if (end.kind === "moved") {
    change(path, movedTo(end.path));
    for (const { path: other, moveBack, movedBack } of [...block.files])
      if (moveBack && !movedBack && folderOf(other) === folderOf(path) && (await isBack(other, moveBack.to)))
        change(other, movedTo(moveBack.to)); // With its photo.
    if (end.isRenamed)
      say(
        turn,
        t("chatHome.engine.file.movedBackRenamed", { name: nameOf(end.path), folder: place(end.path) }),
      );
  } else if (end.kind === "changed") {
    change(path, { moveBack: undefined });
    say(turn, t("chatHome.engine.file.changedSinceMoved"));
  } else if (end.kind === "gone") {
    sayError(turn, t("chatHome.engine.file.notThere", { folder: place(path) }));
  } else {
    sayError(turn, t("chatHome.engine.file.moveBackFailed", { error: end.error }), (turn) =>
      moveFileBack(turn, block, path),
    );
  }
}

export async function moveFilesBack(turn: TurnContext, block: ChatBlock & { kind: "files" }): Promise<void> {
  const away = block.files.filter((file) => file.moveBack && !file.movedBack).map(({ path }) => path);
  if (away.some((path) => saysBusy(turn, path))) return;
  for (const path of away) if (!turn.signal.aborted) await moveFileBack(turn, block, path);
}

export async function moveLeftoversBack(turn: TurnContext, block: ChatBlock & { kind: "undoResult" }) {
  const before = block.undoResult.leftovers?.items ?? [];
  const items = await lookAnew(turn, before);
  const movable = items.filter(hasWay).filter(({ mustStay }) => !mustStay);
  if (movable.some(({ path, to }) => saysBusy(turn, path) || saysBusy(turn, to))) return;

  const moved: MovedBack[] = [];
  const staying = new Set(items);
  const whyNot = new Map<string, Partial<Leftover>>(); // By their paths.
  for (const item of movable) {
    if (turn.signal.aborted) break;
    const end = await revert(turn, item.path, item.to);
    if (end.kind === "moved") {
      moved.push({ ...end, isFolder: item.isFolder, to: item.to });
      staying.delete(item);
    }
    if (end.kind === "failed") whyNot.set(item.path, { detail: end.error });
    if (end.kind === "changed") {
      const detail = [item.detail, t("chatHome.engine.undo.leftover.changed")].filter(Boolean).join(" · ");
      whyNot.set(item.path, { to: undefined, detail }); // The first tells where it is.
    }
  }
  // Some may have gone along with others. After a Stop nobody looks, and the next press does.
  const now = movable.length > 0 ? await lookAnew(turn, [...staying]).catch(() => [...staying]) : items;
  moved.push(...wentAlong([...staying], now, moved));
  const left = now.map((item) => ({ ...item, ...whyNot.get(item.path ?? "") }));
  turn.update(block.id, "undoResult", (result) => keepLeftovers(result, left));

  const changed = [...whyNot.values()].filter((why) => "to" in why).length;
  const failed = turn.signal.aborted ? [] : left.filter(hasWay);
  if (moved.length + changed + failed.length === 0)
    return say(turn, t("chatHome.engine.undo.movedBack.unavailable"));
  say(
    turn,
    ...movedBackSentences(moved, turn.home),
    ifAny("chatHome.engine.undo.movedBack.changed", changed),
  );
  if (failed.length > 0) sayError(turn, t("undoRun.someStay", countOf(failed)));
}

// Edits go with their photo, and get its name.
function wentAlong(items: readonly Leftover[], now: readonly Leftover[], photos: readonly MovedBack[]) {
  const isLeft = (item: Leftover) => now.some(({ row }) => row?.operationId === item.row?.operationId);
  return items.filter(hasWay).flatMap((item): MovedBack | [] => {
    const stem = (file: string) => nameOf(file).replace(/\.[^.]*$/, "");
    const photo = photos.find(({ to }) => nameOf(item.to).startsWith(stem(to)));
    return isLeft(item) ? [] : { ...item, path: item.to, isRenamed: photo?.isRenamed ?? false };
  });
}

const hasWay = (item: Leftover): item is Leftover & { path: string; to: string } =>
  Boolean(item.path && item.to);

// Those that are still away, as they lie today: a later undo may have taken them elsewhere, and made room for them.
async function lookAnew(turn: TurnContext, items: readonly Leftover[]): Promise<Leftover[]> {
  const today = new Map<string, Leftover>();
  for (const sessionId of new Set(items.flatMap(({ row }) => row?.sessionId ?? []))) {
    const check = await follow(turn, runTask("preflight_undo", { sessionId }));
    for (const file of awayOf(check))
      today.set(file.operationId, leftoverOf({ ...file, sessionId }, turn.home));
  }
  return items.flatMap((item) => (item.row ? (today.get(item.row.operationId) ?? []) : item));
}

const countOf = (things: readonly Pick<Leftover, "isFolder">[]) =>
  thingsOf(things.length, things.filter(({ isFolder }) => isFolder).length);

type MovedBack = Pick<Leftover, "isFolder"> & { path: string; to: string; isRenamed: boolean };

function movedBackSentences(moved: readonly MovedBack[], home: string): (string | undefined)[] {
  const renamed = moved.filter(({ isRenamed }) => isRenamed).length;
  if (moved.length === 1) {
    const { path } = moved[0]!;
    return [
      t(`chatHome.engine.undo.movedBack.single${renamed ? "" : "Plain"}`, {
        name: nameOf(path),
        folder: breadcrumb(folderOf(path), home),
      }),
    ];
  }
  return [
    moved.length > 0 ? t("history.restoreAllDoneThings", countOf(moved)) : undefined,
    ifAny("chatHome.engine.undo.movedBack.someRenamed", renamed),
  ];
}

type RevertEnd =
  | { kind: "moved"; path: string; isRenamed: boolean }
  | { kind: "changed" }
  | { kind: "gone" }
  | { kind: "failed"; error: string };

// It may have gone along with its photo.
const isBack = async (from: string, to: string) =>
  (await call("preflight_file_revert", { currentPath: to, targetPath: from })).canProceed;

// Only the very file that Quorva moved goes back. Where its place is taken it gets another name.
async function revert(turn: TurnContext, currentPath: string, targetPath: string): Promise<RevertEnd> {
  const file = { currentPath, targetPath, requireUnchanged: true };
  const folders = [currentPath, targetPath].map(folderOf);
  try {
    const { fileChanged, canProceed } = await call("preflight_file_revert", file);
    if (fileChanged) return { kind: "changed" };
    if (!canProceed)
      return (await isBack(currentPath, targetPath))
        ? { kind: "moved", path: targetPath, isRenamed: false }
        : { kind: "gone" };
    turn.noteMoving(...folders);
    const { success, restoredTo, error } = await runTask("execute_file_revert", {
      ...file,
      resolution: "rename_on_restore",
    }).result;
    if (!success || !restoredTo) throw new Error(error ?? t("chatHome.ui.card.failedDefault"));
    for (const folder of folders) invalidate(folder);
    // Its folder may have another name by now.
    return { kind: "moved", path: restoredTo, isRenamed: nameOf(restoredTo) !== nameOf(targetPath) };
  } catch (failure) {
    const again = await call("preflight_file_revert", file).catch(() => undefined);
    return again?.fileChanged ? { kind: "changed" } : { kind: "failed", error: sayFailure(failure) };
  }
}
