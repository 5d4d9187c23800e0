// Lists the recent changes that can be put back.
import { call } from "../../bridge/bridge";
import type { SessionOperation, HistoryEntry } from "../../generated/commands";
import { folderOf, nameOf } from "../../lib/paths";
import type { Folder, UndoList } from "../model/blocks";
import { folderIcon, isOrIsInside } from "../model/folders";
import { isUndoable, readSessionsUntil, ruleOf, sessionKind, timeOf } from "../model/sessions";
import { say, sayError, untilStopped, type TurnContext } from "../model/turn";
import { daysAgo, moment } from "../words/when";
import { hasGivenTags } from "../../rules/givenTags";
import { clauses, sentences } from "../../text/language.svelte";
import { sayFailure } from "../../text/say";
import { sayStaysInClio } from "../../undo/staysInClio";
import { ifAny, t } from "../words/words";

export interface UndoRequest {
  folder?: Folder | null | undefined;
  folderName?: string | undefined; // When no such folder is known.
  sessionIds?: string[];
  complaint?: boolean | undefined;
  last?: number | undefined; // So many changes, and no others.
  isYesterday?: boolean; // "What did you do yesterday?"
  isQuiet?: boolean; // Only the card, without words around it.
}

// Answers the card's block and its sessions, or why there is none.
export async function showUndoOptions(
  turn: TurnContext,
  request: UndoRequest,
): Promise<{ blockId?: string; sessions: HistoryEntry[]; error?: string }> {
  const isAsked = isAskedFor(request);
  const reading = readSessionsUntil((read) =>
    read.some((session) => isUndoable(session) && isAsked(session)),
  );
  const history = await untilStopped(turn, reading.catch(sayFailure));
  if (typeof history === "string") {
    const error = t("chatHome.engine.undo.loadFailed", { error: history });
    sayError(turn, error, (turn) => showUndoOptions(turn, request));
    return { sessions: [], error };
  }
  const areMissing = history.some((session) => session.isGone && isAsked(session));
  const { sessions, lead } = chooseSessions(history.filter(isUndoable), request, areMissing);
  if (!request.isQuiet) say(turn, request.complaint && t("chatHome.engine.undo.sorry"), lead);
  if (!sessions[0]) return { sessions };

  const items = await untilStopped(turn, Promise.all(sessions.map(itemOf)));
  const leaveTags = await untilStopped(turn, Promise.all(sessions.map(hasGivenTags)));
  const undoList: UndoList = {
    items,
    footnote: sentences([
      t("chatHome.engine.undo.footnote", { moment: moment("moment", timeOf(sessions[0].createdAt)) }),
      leaveTags.includes(true) && t("automations.tagsStay"),
      sayStaysInClio(sessions),
    ]),
    status: "ready",
  };
  return { blockId: turn.add({ kind: "undoList", undoList }), sessions };
}

// Of the button for all that is left; none for a single one, which has its own.
export function allLabelOf({ items }: UndoList): string | undefined {
  const n = items.filter(({ status }) => status !== "undone").length;
  return n > 1 ? t(`chatHome.engine.undo.all.${n === 2 ? "both" : "count"}`, { n }) : undefined;
}

const nameIn = ({ folder, folderName }: UndoRequest) => folder?.name ?? folderName ?? "";

function isAskedFor(request: UndoRequest) {
  const { folder, sessionIds } = request;
  const name = nameIn(request).toLowerCase();
  return ({ id, folderPath }: HistoryEntry) => {
    if (sessionIds) return sessionIds.includes(id);
    return folder
      ? isOrIsInside(folderPath, folder.path)
      : !name || nameOf(folderPath).toLowerCase() === name;
  };
}

// `undoable` has the newest first, the answer the oldest.
function chooseSessions(
  undoable: readonly HistoryEntry[],
  request: UndoRequest,
  areMissing: boolean, // The files of other changes.
  now = Date.now(),
) {
  const { sessionIds, last } = request;
  const name = nameIn(request);
  const asked = undoable.filter(isAskedFor(request));
  if (request.isYesterday) {
    const sessions = asked.filter(({ createdAt }) => daysAgo(timeOf(createdAt), now) === 1).reverse();
    const key = sessions.length > 0 ? "lead.picked" : "nothing.yesterday";
    return { sessions, lead: t(`chatHome.engine.undo.${key}`) };
  }
  const pool = asked.length > 0 || sessionIds ? asked : undoable;
  if (pool.length === 0)
    return {
      sessions: [],
      lead: t(`chatHome.engine.undo.nothing.${areMissing ? "missing" : name ? "folder" : "all"}`, {
        folder: name,
      }),
    };
  if (sessionIds) return { sessions: asked.toReversed(), lead: t("chatHome.engine.undo.lead.picked") };

  // Rules run often: they are the first to make room.
  const today = pool.filter(({ createdAt }) => daysAgo(timeOf(createdAt), now) <= 0);
  const isRule = ({ prompt }: HistoryEntry) => Number(ruleOf(prompt) !== undefined);
  const picked =
    today.length >= (last ?? 1)
      ? today.toSorted((a, b) => isRule(a) - isRule(b)).slice(0, last ?? 6)
      : pool.slice(0, last ?? 3);
  const key =
    asked.length === 0
      ? "otherFolders"
      : last
        ? "picked"
        : (`${today.length > 0 ? "today" : "recent"}${name ? "Folder" : ""}` as const);
  return {
    sessions: pool.filter((session) => picked.includes(session)).reverse(),
    lead: t(`chatHome.engine.undo.lead.${key}`, { folder: name }),
  };
}

const kTitles = {
  duplicates: "duplicates",
  rule: "rule",
  merge: "merged",
  rename: "renamed",
  moves: "moved",
  sort: "sorted",
  undo: "sorted",
} as const;

export function titleOf(session: HistoryEntry, kind = sessionKind(session)): string {
  return t(`chatHome.engine.undo.item.${kTitles[kind]}`, {
    folder: nameOf(session.folderPath),
    rule: ruleOf(session.prompt) ?? "",
  });
}

async function itemOf(session: HistoryEntry): Promise<UndoList["items"][number]> {
  const details = await call("get_session_details", { sessionId: session.id }).catch(() => undefined);
  const { fileCount, duplicatesSetAside, opsRestored: restored, opsTotal, copiesDeleted = 0 } = session;
  const { moved, renamed, copies } = details
    ? countOpen(details.operations)
    : { moved: fileCount - duplicatesSetAside, renamed: 0, copies: duplicatesSetAside };
  const isOnlyCopies = copies > 0 && moved <= 0 && renamed === 0;
  const told = sessionKind(session);
  const kind = isOnlyCopies ? "duplicates" : told === "sort" && renamed > 0 && moved === 0 ? "rename" : told;
  const parts =
    restored > 0
      ? [t("history.someRestored", { restored, total: opsTotal - copiesDeleted })]
      : [
          ifAny("chatHome.engine.undo.count.moved", moved),
          ifAny(`chatHome.engine.undo.count.${moved > 0 ? "renamedToo" : "renamedOnly"}`, renamed),
          ifAny(`chatHome.engine.undo.count.${isOnlyCopies ? "toDuplicates" : "duplicatesToo"}`, copies),
        ];
  const [when, what] = [moment("when", timeOf(session.createdAt)), clauses(parts)];
  return {
    sessionId: session.id,
    title: titleOf(session, kind),
    detail: what ? t("chatHome.engine.undo.detail", { when, what }) : when,
    icon:
      kind === "duplicates"
        ? "copy"
        : kind === "rule"
          ? "workflow"
          : kind === "rename"
            ? "pencil"
            : folderIcon(nameOf(session.folderPath)),
    status: "ready",
  };
}

function countOpen(operations: readonly SessionOperation[]) {
  const open = operations.filter(({ undone }) => !undone);
  const moves = open.filter(({ operationType }) => operationType !== "duplicate_move");
  // Several rules may have changed a file one after another. Where it lay first, by where it lies now.
  const files = new Map<string, string>();
  for (const { sourcePath, targetPath } of moves) {
    const first = files.get(sourcePath) ?? sourcePath;
    files.delete(sourcePath);
    files.set(targetPath, first);
  }
  const changing = (part: (path: string) => string) =>
    [...files].filter(([now, first]) => part(now) !== part(first)).length;
  return { moved: changing(folderOf), renamed: changing(nameOf), copies: open.length - moves.length };
}
