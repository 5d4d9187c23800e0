// Tells how an undo ended.
import type { PreflightEntry } from "../../generated/commands";
import { folderOf, nameOf } from "../../lib/paths";
import { placeOf } from "../../undo/awayFiles";
import { thingsOf } from "../../undo/countThings";
import type { Leftover, UndoCounts, UndoResult } from "../model/blocks";
import { say, type TurnContext } from "../model/turn";
import { sentences } from "../../text/language.svelte";
import { say as sayReason } from "../../text/say";
import { breadcrumb, ifAny, t } from "../words/words";
import { titleOf } from "./undoOptions";
import type { LeftFile, UndoRun } from "./undoRun";

export function tellUndo(
  turn: TurnContext,
  run: UndoRun,
  things: UndoCounts["things"] = run.sessions.some(({ foldersMoved }) => foldersMoved) ? "items" : "files",
) {
  const { isStopped, restored, total, undone, blocked, error } = run;
  const isNothingDone = restored === 0 && undone.length + blocked.length === 0 && !error;
  if (isStopped && isNothingDone) return say(turn, t("chatHome.engine.undo.stopped"));
  if (isNothingDone && total === 0 && run.alreadyUndone.length > 0) {
    return say(turn, t(`chatHome.engine.undo.alreadyUndone${run.wereAllBack ? "" : "Partly"}`));
  }
  const undoResult = isStopped ? stoppedResult(run) : resultOf(run, things, turn.home);
  turn.add({ kind: "undoResult", undoResult });
  for (const other of run.others) say(turn, other);
  // It stays below the card, also when that counts more as back later on.
  say(turn, t(`chatHome.engine.undo.closing${isStopped ? "Stopped" : ""}`));
}

function leftoverActions(items: readonly Leftover[]): Required<UndoResult>["actions"] {
  const reveal = {
    id: "revealLeftovers",
    label: t("chatHome.engine.undo.action.reveal"),
  } as const;
  const moveBack = { id: "moveLeftoversBack", label: t("chatHome.engine.undo.action.moveBack") } as const;
  return [
    ...(items.some(({ path }) => path) ? [reveal] : []),
    ...(items.some(({ path, to }) => path && to) ? [moveBack] : []),
  ];
}

// The others have gone home since, most by "Move them back".
export function keepLeftovers(result: UndoResult, items: Leftover[]) {
  const { counts, leftovers } = result;
  if (counts) counts.restored += (leftovers?.items.length ?? 0) - items.length;
  const away = counts ? counts.total - counts.restored : 0;
  const isPart = away > items.length; // Not all are listed.
  const intro = isPart
    ? t("chatHome.engine.undo.leftover.introMore", { ...thingsOf(away, 0), shown: items.length })
    : t("chatHome.engine.undo.leftover.introRemaining");
  result.leftovers = items.length > 0 ? { intro, items } : undefined;
  result.actions = leftoverActions(items);
  if (!counts) return;
  if (counts.things === "names") counts.things = "files"; // They may be called "Letter (restored).txt".
  result.detail = detailOf(counts);
  if (items.length === 0 && counts.restored >= counts.total)
    Object.assign(result, { tone: "success", title: result.detail, detail: "" });
}

function stoppedResult({ restored, total }: UndoRun): UndoResult {
  const detail = t(`chatHome.engine.undo.result.stopped.${restored < total ? "detailOf" : "detailAll"}`, {
    restored,
    total,
  });
  return { tone: "partial", title: t("chatHome.engine.undo.result.stopped.title"), detail };
}

function resultOf(run: UndoRun, things: UndoCounts["things"], home: string): UndoResult {
  const { restored, total, names, error, sessions } = run;
  const counts = { things, restored, total, names, error };
  const hasTrouble = run.error !== undefined || run.blocked.length > 0 || restored < total;
  const tone =
    restored === 0 && hasTrouble && !sessions.some(({ opsRestored }) => opsRestored > 0)
      ? "failed"
      : hasTrouble || run.leftovers.length + run.unexplained > 0
        ? "partial"
        : "success";
  const folders = [...new Set(sessions.map(({ folderPath }) => folderPath))];
  if (tone === "success" && total === 0 && run.copiesDeleted > 0)
    return { tone, title: t("undoRun.onlyDeleted", { count: run.copiesDeleted }), detail: "" };
  const leftovers = leftoversOf(run, home);
  const deleted =
    run.copiesDeleted > 0 && t("history.duplicatesAlreadyDeleted", { count: run.copiesDeleted });
  const namesKept = ifAny("chatHome.engine.undo.result.detail.namesKept", run.namesKept);
  const detail =
    restored === 0 && !error && total + run.blocked.length === 0
      ? t("chatHome.engine.undo.result.detail.nothingLeft")
      : detailOf(counts);
  return {
    tone,
    counts,
    // Nobody knows what else has happened to the folder since. So it isn't said to be as it was.
    ...(tone === "success"
      ? { title: detail, detail: sentences([deleted, namesKept]) }
      : {
          title: t(`chatHome.engine.undo.result.${tone}.${folders.length === 1 ? "folder" : "all"}`, {
            folder: nameOf(folders[0] ?? ""),
          }),
          detail: sentences([detail, deleted, namesKept]),
        }),
    leftovers,
    actions: leftoverActions(leftovers?.items ?? []),
  };
}

function detailOf({ things, restored, total, names, error }: UndoCounts): string {
  if (restored === 0 && error) return t("chatHome.engine.undo.result.detail.error", { error });
  if (restored === 0)
    return t(
      `chatHome.engine.undo.result.detail.none${({ files: "", items: "Items", names: "Names" } as const)[things]}`,
    );
  const wording =
    things === "names" ? "NamesOnly" : things === "items" ? "Items" : names > 0 && total > 1 ? "Names" : "";
  const count = wording === "Names" ? names : total;
  const told = t(`chatHome.engine.undo.result.detail.${restored >= total ? "all" : "some"}${wording}`, {
    restored,
    total,
    count,
  });
  return error ? `${told} ${t("chatHome.engine.undo.result.detail.errorAfter", { error })}` : told;
}

function leftoversOf(
  { leftovers, blocked, sessions, unexplained }: UndoRun,
  home: string,
): UndoResult["leftovers"] {
  const describe = (file: LeftFile) => leftoverOf(file, home);
  const mayGo = (file: LeftFile) => isFound(file) || Boolean(file.waitsFor); // With its photo.
  const files = [
    ...leftovers.filter(mayGo).slice(0, 50),
    ...leftovers.filter((file) => !mayGo(file)).slice(0, 5),
  ].map(describe);
  const entries = blocked.map(({ id, reason }) => {
    const session = sessions.find((session) => session.id === id);
    return {
      name: session ? titleOf(session) : t("chatHome.engine.undo.item.unknown"),
      detail: t("chatHome.engine.undo.leftover.blocked", { reason }),
    };
  });
  const items = [...files, ...entries];
  if (items.length === 0)
    return unexplained > 0
      ? { intro: ifAny("chatHome.engine.undo.leftover.unexplained", unexplained), items }
      : undefined;
  const key = leftovers.length > files.length ? "introMore" : files.length > 0 ? "intro" : "introBlocked";
  return {
    intro: t(`chatHome.engine.undo.leftover.${key}`, {
      ...thingsOf(leftovers.length, leftovers.filter(({ isFolder }) => isFolder).length),
      shown: files.length,
    }),
    items,
  };
}

function isFound({ status, missingReason, actualLocation }: PreflightEntry): boolean {
  return status === "conflict" || (missingReason === "found_elsewhere" && actualLocation !== null);
}

export function leftoverOf(file: LeftFile, home: string): Leftover {
  const { undoDestination: to, sessionId, operationId, isFolder, whyItStays } = file;
  const path = placeOf(file);
  const places = { original: breadcrumb(folderOf(to), home), current: breadcrumb(folderOf(path), home) };
  const names = [...new Set([to, path].map(nameOf))]; // A person may have given it another one.
  const known = { name: names.join(" → "), isFolder, row: { sessionId, operationId } };
  if (file.status === "conflict") {
    const kind = file.conflictDetail?.existingFileSize === null ? "Folder" : "";
    return { ...known, path, to, detail: t(`chatHome.engine.undo.leftover.conflict${kind}`, places) };
  }
  if (isFound(file)) {
    const original = breadcrumb(folderOf(file.recordedTarget), home); // Which it has left since the sort.
    return { ...known, path, detail: t("chatHome.engine.undo.leftover.elsewhere", { ...places, original }) };
  }
  const reason = whyItStays && sayReason(whyItStays, file.whyItStaysPhrase);
  if (reason && file.missingReason) return { ...known, path, to, mustStay: true, detail: reason };
  if (file.status === "missing")
    return { ...known, detail: reason ?? t("chatHome.engine.undo.leftover.missing", places) };
  return { ...known, path, to, detail: "" }; // Its way is free by now.
}
