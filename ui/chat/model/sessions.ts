// The entries of Activity, as the chat reads them.
import { call } from "../../bridge/bridge";
import type { HistoryEntry } from "../../generated/commands";

export async function readSessions(limit: number, offset = 0): Promise<HistoryEntry[]> {
  return (await call("get_sort_history", { limit, offset, search: null, order: "desc" })).sessions;
}

const kPage = 100;
const kFurthest = 2_000;

// The newest first, and as many as it takes: a watched folder leaves an entry for each of its files.
export async function readSessionsUntil(hasEnough: (read: HistoryEntry[]) => boolean) {
  const read: HistoryEntry[] = [];
  for (let isEnd = false; !isEnd && read.length < kFurthest; isEnd ||= hasEnough(read)) {
    const page = await readSessions(kPage, read.length);
    read.push(...page);
    isEnd = page.length < kPage;
  }
  return read;
}

export function isUndo({ sessionType, id }: HistoryEntry): boolean {
  return sessionType === "undo" || sessionType === "revert" || id.startsWith("restore-all-");
}

export function isUndoable(session: HistoryEntry): boolean {
  const { status, opsTotal, opsRestored, opsLost = 0, reappliedAfterUndo, isGone } = session;
  if (isUndo(session) || opsTotal === 0 || isGone) return false;
  return reappliedAfterUndo || (status !== "undone" && opsRestored + opsLost < opsTotal);
}

// The name of the rule that ran, if one did.
export function ruleOf(prompt: string | null): string | undefined {
  return /^Rule: (.+) \([^()]*\)$/.exec(prompt ?? "")?.[1];
}

export type SessionKind = "undo" | "duplicates" | "rename" | "moves" | "rule" | "merge" | "sort";

export function sessionKind(session: HistoryEntry): SessionKind {
  const { sessionType, duplicatesSetAside, fileCount } = session;
  const prompt = session.prompt ?? "";
  if (isUndo(session)) return "undo";
  if (sessionType === "duplicates" || (fileCount > 0 && duplicatesSetAside >= fileCount)) return "duplicates";
  if (sessionType === "rename" || prompt.startsWith("Rename: ")) return "rename";
  if (prompt.startsWith("Move: ") || prompt === "Move items") return "moves";
  return ruleOf(prompt) ? "rule" : prompt === "[folder_consolidation]" ? "merge" : "sort";
}

// Milliseconds since 1970. A time without a zone is in UTC; no time is 0.
export function timeOf(text: string | null): number {
  const isZoneless = /^\d{4}-\d\d-\d\d[ T]\d\d:\d\d(?::\d\d(?:\.\d+)?)?$/.test(text ?? "");
  return Date.parse(isZoneless ? `${text!.replace(" ", "T")}Z` : (text ?? "")) || 0;
}

export function endOf({ createdAt, durationMs }: HistoryEntry): number {
  return timeOf(createdAt) + (durationMs ?? 0);
}
