// History, as a person uses it on the Activity page.
import type { HistoryEntry } from "../../../ui/generated/commands";
import type { Quorva } from "../quorva";

const isUndo = ({ sessionType }: HistoryEntry) => ["undo", "revert"].includes(sessionType);

// The newest first.
export async function undoableEntries({ call }: Quorva) {
  const { sessions } = await call("get_sort_history", { limit: 10_000 });
  return sessions.filter((entry) => !isUndo(entry) && entry.opsTotal > 0 && entry.status !== "undone");
}

// Whether each undo was of the run that was the newest then. In another order a file may, rarely, end in a sorted
// place that several files had in turn.
export async function wasUndoneInOrder({ call }: Quorva) {
  const { sessions } = await call("get_sort_history", { limit: 10_000 });
  const isInOrder = ({ parentSessionId, createdAt: time }: HistoryEntry) => {
    const undone = sessions.find(({ id }) => id === parentSessionId)!;
    const isNewer = (run: HistoryEntry) => run.createdAt > undone.createdAt && run.createdAt < time;
    return sessions.every((run) => isUndo(run) || !isNewer(run) || (run.undoneAt && run.undoneAt < time));
  };
  return sessions.filter(isUndo).every(isInOrder);
}

// Whatever lies in a file's old place stays there, and the file comes back beside it.
export async function undo({ call }: Quorva, { id: sessionId }: HistoryEntry) {
  const { operations } = await call("preflight_undo", { sessionId });
  const resolutions = operations.map(({ operationId }) => ({
    operationId,
    action: "rename_on_restore" as const,
  }));
  return call("execute_undo", { sessionId, resolutions });
}

// For the report of a failure: every move, the oldest first.
export async function tellHistory({ call }: Quorva, folder: string) {
  const { sessions } = await call("get_sort_history", { limit: 10_000, order: "asc" });
  const lines = sessions.map(async ({ id, prompt, sessionType, status, createdAt }) => {
    const { operations } = await call("get_session_details", { sessionId: id });
    const moves = operations.map(
      ({ sourcePath, targetPath, undone }) =>
        `    ${sourcePath} -> ${targetPath}${undone ? " (undone)" : ""}`,
    );
    return [`  ${createdAt} ${sessionType} "${prompt}", ${status}`, ...moves].join("\n");
  });
  return (await Promise.all(lines)).join("\n").replaceAll(`${folder}/`, "");
}
