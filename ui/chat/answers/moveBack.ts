// Single files: opened, shown in the file manager, or moved back to where they were.
import { call } from "../../bridge/bridge";
import { openExistingFile } from "../../bridge/openExistingFile";
import { runTask } from "../../bridge/runTask";
import { sayFailure } from "../../text/say";
import { folderOf, nameOf } from "../../lib/paths";
import type { ChatBlock, FoundFile, Leftover } from "../model/blocks";
import { blocksOf } from "../model/conversation";
import { say, sayError, type TurnContext } from "../model/turn";
import { invalidate } from "../plans/live/registry";
import { saysBusy } from "../plans/live/steps";
import { breadcrumb, ifAny, t } from "../words/words";
import { countMoreBack, leftoverActions } from "./undoResult";

export async function openFile(turn: TurnContext, path: string) {
  await openExistingFile(path).catch((failure) =>
    sayError(turn, t("chatHome.engine.file.openFailed", { error: sayFailure(failure) })),
  );
}

export async function revealFiles(turn: TurnContext, paths: readonly string[]) {
  try {
    for (const path of [...new Set(paths)].slice(0, 3)) await call("reveal_in_file_manager", { path });
  } catch (failure) {
    sayError(turn, t("chatHome.engine.file.revealFailed", { error: sayFailure(failure) }));
  }
}

export async function moveFileBack(
  turn: TurnContext,
  block: ChatBlock & { kind: "files" },
  path: string,
): Promise<void> {
  const to = block.files.find((file) => file.path === path && !file.movedBack)?.moveBack?.to;
  if (!to || saysBusy(turn, path) || saysBusy(turn, to)) return;
  // Other answers may show it, too.
  const shown = [...blocksOf(turn.conversation)].flatMap((block) =>
    block.kind === "files"
      ? block.files.flatMap((file, place) => (file.path === path ? { id: block.id, place } : []))
      : [],
  );
  function change(state: Partial<FoundFile>) {
    for (const { id, place } of shown)
      turn.update(id, "files", (files) => Object.assign(files[place]!, state));
  }
  const place = (file: string) => breadcrumb(folderOf(file), turn.home);

  const end = await revert(turn, path, to);
  if (end.kind === "moved") {
    change({ path: end.path, name: nameOf(end.path), location: place(end.path), movedBack: true });
    if (end.isRenamed)
      say(
        turn,
        t("chatHome.engine.file.movedBackRenamed", { name: nameOf(end.path), folder: place(end.path) }),
      );
  } else if (end.kind === "changed") {
    change({ moveBack: undefined });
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
  const all = block.undoResult.leftovers?.items ?? [];
  const movable = all.filter((item): item is Leftover & { path: string; to: string } =>
    Boolean(item.path && item.to),
  );
  if (movable.length === 0) return say(turn, t("chatHome.engine.undo.movedBack.unavailable"));
  if (movable.some(({ path, to }) => saysBusy(turn, path) || saysBusy(turn, to))) return;

  const ends = new Map<Leftover, RevertEnd>();
  for (const item of movable)
    if (!turn.signal.aborted) ends.set(item, await revert(turn, item.path, item.to));
  const moved = [...ends.values()].filter((end) => end.kind === "moved");
  const changed = all.filter((item) => ends.get(item)?.kind === "changed");
  const items = all
    .filter((item) => ends.get(item)?.kind !== "moved")
    .map((item) =>
      changed.includes(item)
        ? { ...item, to: undefined, detail: t("chatHome.engine.undo.leftover.changed") }
        : item,
    );
  turn.update(block.id, "undoResult", (result) => {
    result.leftovers =
      items.length > 0 ? { intro: t("chatHome.engine.undo.leftover.introRemaining"), items } : undefined;
    result.actions = leftoverActions(items);
    countMoreBack(result, moved.length);
  });

  say(
    turn,
    ...movedBackSentences(moved, turn.home),
    ifAny("chatHome.engine.undo.movedBack.changed", changed.length),
  );
  const failed = ends.size - moved.length - changed.length;
  if (failed > 0) sayError(turn, t("chatHome.engine.undo.movedBack.failed", { count: failed }));
}

function movedBackSentences(moved: { path: string; isRenamed: boolean }[], home: string): string[] {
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
  if (renamed === moved.length) return [ifAny("chatHome.engine.undo.movedBack.several", renamed)];
  return [
    ifAny("chatHome.engine.undo.movedBack.severalPlain", moved.length),
    ifAny("chatHome.engine.undo.movedBack.someRenamed", renamed),
  ];
}

type RevertEnd =
  | { kind: "moved"; path: string; isRenamed: boolean }
  | { kind: "changed" }
  | { kind: "gone" }
  | { kind: "failed"; error: string };

// Only the very file that Quorva moved goes back. Where its place is taken it gets another name.
async function revert(turn: TurnContext, currentPath: string, targetPath: string): Promise<RevertEnd> {
  const file = { currentPath, targetPath, requireUnchanged: true };
  const folders = [currentPath, targetPath].map(folderOf);
  try {
    const { fileChanged, canProceed } = await call("preflight_file_revert", file);
    if (fileChanged || !canProceed) return { kind: fileChanged ? "changed" : "gone" };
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
