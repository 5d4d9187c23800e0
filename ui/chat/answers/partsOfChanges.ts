// Some files of what Quorva has changed, each of which can go back alone while the others stay.
import { call } from "../../bridge/bridge";
import { runTask } from "../../bridge/runTask";
import type { SessionOperation } from "../../generated/commands";
import { nameOf } from "../../lib/paths";
import { awayOf, placeOf } from "../../undo/awayFiles";
import { absolutePath, isOrIsInside, relativeFolder } from "../model/folders";
import { isUndoable, readSessionsUntil } from "../model/sessions";
import { follow, untilStopped, type TurnContext } from "../model/turn";
import { showFiles, type Candidate } from "./find";

const kMostFiles = 50;

// `items`: names of files, words of them, or the folders that they went into. Each is looked for in the newest change
// that knows it; with ids, only in these.
export async function showParts(
  turn: TurnContext,
  items: readonly string[],
  sessionIds: readonly string[],
  place?: string, // Only what came from this folder or went there.
): Promise<Candidate[]> {
  const sessions = (
    await untilStopped(
      turn,
      readSessionsUntil(() => false),
    )
  ).filter((session) => isUndoable(session) && (sessionIds.length === 0 || sessionIds.includes(session.id)));
  const found = new Map<string, Candidate>();
  let left = [...items];
  for (const { id: sessionId, folderPath, prompt } of sessions) {
    if (left.length === 0) break;
    const { operations } = await untilStopped(turn, call("get_session_details", { sessionId }));
    const standing = operations.filter(
      (operation) => !operation.undone && (!place || liesIn(operation, place)),
    );
    const meant = left.map((item) => {
      const path = item.startsWith("/") || item.startsWith("~") ? absolutePath(item, turn.home) : undefined;
      const inFolder = path ? standing.filter((operation) => liesIn(operation, path)) : [];
      return inFolder.length > 0 ? inFolder : meantBy(item, standing, folderPath);
    });
    left = left.filter((_, place) => meant[place]!.length === 0);
    const wanted = new Map(meant.flat().map((operation) => [operation.id, operation]));
    if (wanted.size === 0) continue;

    const check = await follow(turn, runTask("preflight_undo", { sessionId }));
    for (const file of awayOf(check)) {
      const operation = wanted.get(file.operationId);
      const path = placeOf(file);
      if (!operation || file.status === "missing" || found.has(path)) continue;
      const move = { ...operation, folderPath, prompt, currentPath: path, currentPathExists: true };
      found.set(path, { path, move, backTo: file.undoDestination });
    }
  }
  const files = [...found.values()].slice(0, kMostFiles);
  showFiles(turn, files, { areAskedBack: true });
  return files;
}

const liesIn = ({ sourcePath, targetPath }: SessionOperation, folder: string) =>
  [sourcePath, targetPath].some((path) => isOrIsInside(path, folder));

// The very name counts before a folder, and a folder before words of either.
function meantBy(item: string, operations: readonly SessionOperation[], root: string): SessionOperation[] {
  const plain = (text: string) => text.normalize("NFC").toLowerCase();
  const wanted = plain(item).replace(/^\/+|\/+$/g, "");
  const words = wanted.split(/[^\p{L}\p{N}]+/u).filter(Boolean);
  const namesOf = ({ sourcePath, targetPath }: SessionOperation) =>
    [sourcePath, targetPath].map(nameOf).map(plain);
  const folderOf = ({ targetPath }: SessionOperation) => plain(relativeFolder(targetPath, root));
  const hasAllWords = (text: string) => words.length > 0 && words.every((word) => text.includes(word));
  const ways = [
    (operation: SessionOperation) => namesOf(operation).includes(wanted),
    (operation: SessionOperation) =>
      [folderOf(operation), ...folderOf(operation).split("/")].includes(wanted),
    (operation: SessionOperation) => hasAllWords(namesOf(operation).join(" ")),
    (operation: SessionOperation) => hasAllWords([folderOf(operation), ...namesOf(operation)].join(" ")),
  ];
  return ways.map((isMeant) => operations.filter(isMeant)).find(({ length }) => length > 0) ?? [];
}
