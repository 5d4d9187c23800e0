// What the start view tells somebody who comes back: their last sort, and what has arrived in its folder since.
import { call } from "../../bridge/bridge";
import type { HistoryEntry } from "../../generated/commands";
import { folderOf } from "../../lib/paths";
import type { Folder } from "../model/blocks";
import { folderAt } from "../model/folders";
import { endOf, isUndoable, sessionKind, timeOf } from "../model/sessions";
import { moment } from "../words/when";
import { ifAny, t } from "../words/words";

export interface SinceItem {
  id: string;
  kind: "newFiles" | "lastSort";
  title: string;
  detail: string;
  folder: Folder;
  sessionId: string;
}

// Those that files went into, whether they were new or not.
async function countFolders({ id: sessionId }: HistoryEntry): Promise<number | undefined> {
  const details = await call("get_session_details", { sessionId }).catch(() => undefined);
  if (!details) return undefined;
  const moves = details.operations.filter(
    ({ operationType, sourcePath, targetPath }) =>
      operationType !== "duplicate_move" && folderOf(sourcePath) !== folderOf(targetPath),
  );
  return new Set(moves.map(({ targetPath }) => folderOf(targetPath))).size;
}

export async function sinceLastTime(sessions: readonly HistoryEntry[]): Promise<SinceItem[]> {
  const last = sessions.find(
    (session) =>
      isUndoable(session) &&
      sessionKind(session) === "sort" &&
      (session.opsRestored === 0 || session.reappliedAfterUndo),
  );
  if (!last) return [];
  const folders = await countFolders(last);
  if (folders === 0) return []; // Its files only got new names.
  const folder = folderAt(last.folderPath);
  const entries = await call("browse_directory", { path: folder.path, showHidden: false }).catch(() => []);
  const count = entries.filter(
    ({ isDirectory, modified }) => !isDirectory && timeOf(modified) > endOf(last),
  ).length;
  const facts = {
    count,
    folder: folder.name,
    day: moment("day", timeOf(last.createdAt)),
    folders: ifAny("chatHome.engine.count.folders", folders ?? 0),
  };
  const item = (kind: SinceItem["kind"], detail: string): SinceItem => {
    return {
      id: `${kind}:${last.id}`,
      kind,
      title: t(`chatHome.engine.since.${kind}.title`, facts),
      detail,
      folder,
      sessionId: last.id,
    };
  };
  const sorted = item(
    "lastSort",
    t(`chatHome.engine.since.lastSort.detail${facts.folders ? "" : "NoFolders"}`, {
      ...facts,
      count: last.fileCount - last.duplicatesSetAside,
    }),
  );
  return count > 0 ? [item("newFiles", t("chatHome.engine.since.newFiles.detail", facts)), sorted] : [sorted];
}
