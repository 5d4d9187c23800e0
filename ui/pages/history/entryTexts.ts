// What a run of the program says about itself in the list of Activity.
import type { HistoryEntry } from "../../generated/commands";
import { nameOf } from "../../lib/paths";
import { shownPrompt } from "../../plan/shownPrompt";
import { number, t } from "../../text/language.svelte";
import { countThings } from "../../undo/countThings";
import { isUndo, undoTitle } from "../../undo/undoTitle";

export interface EntryTexts {
  title: string; // Of a sort it is its folder's path.
  badge: string;
  subtitle: string;
  facts: string[];
  undo: string; // The button's text; empty where nothing can be undone.
}

export function describeEntry(entry: HistoryEntry): EntryTexts {
  const { status, sessionType, fileCount, duplicatesSetAside, opsLost = 0 } = entry;
  if (isUndo(entry)) {
    const subtitle = sessionType === "revert" ? nameOf(entry.folderPath) : t("history.restoredFiles");
    const facts = countThings(fileCount, entry.foldersMoved);
    return { title: undoTitle(entry), badge: badgeOf(sessionType), subtitle, facts, undo: "" };
  }

  const isOfDuplicates = sessionType === "duplicates";
  const copies = isOfDuplicates ? 0 : duplicatesSetAside;
  const facts = [
    ...(entry.onlyRenamed && !entry.foldersMoved // Which count among the files.
      ? [t("history.renamedCount", { count: fileCount })]
      : copies < fileCount || copies === 0
        ? countThings(fileCount - copies, entry.foldersMoved)
        : []),
    ...resultsOf(entry),
    ...(opsLost > 0 ? [t("history.placesLost", { count: opsLost })] : []),
    ...(copies > 0 ? [t("history.duplicatesSetAside", { count: copies })] : []),
  ];
  return {
    title: entry.folderPath,
    badge: endedEarly(entry)
      ? t("chatHome.ui.status.failed")
      : badgeOf(hadNothingToPutBack(entry) ? "completed" : status),
    subtitle: isOfDuplicates
      ? t("history.duplicatesSetAside", { count: fileCount })
      : shownPrompt(entry.prompt) || t("history.manualSort"),
    facts,
    undo: undoOf(entry),
  };
}

// With the program, before all its files had moved.
export const endedEarly = ({ status, wasCutOff }: HistoryEntry) => wasCutOff && status === "completed";

const kBadges = ["completed", "undone", "in_progress", "undo", "revert"] as const;

const hadNothingToPutBack = ({ opsTotal, copiesDeleted = 0 }: HistoryEntry) =>
  copiesDeleted > 0 && copiesDeleted === opsTotal;

function badgeOf(state: string): string {
  const known = kBadges.find((badge) => badge === state);
  return known ? t(`history.badge.${known}`) : state;
}

function resultsOf(entry: HistoryEntry): string[] {
  const {
    fileCount,
    copiesDeleted: deleted = 0,
    namesKept = 0,
    unchanged = 0,
    emptyFoldersGone: gone = 0,
  } = entry;
  const restored = entry.opsRestored - unchanged;
  const total = entry.opsTotal - deleted; // For those there is nothing to put back.
  if (hadNothingToPutBack(entry)) return [t("undoRun.onlyDeleted", { count: deleted })];
  const told = [
    ...(namesKept > 0 ? [t("history.namesKept", { count: namesKept })] : []),
    ...(deleted > 0 ? [t("history.duplicatesDeletedTitle", { count: deleted })] : []),
    ...(gone > 0 ? [t("history.emptyFoldersGone", { count: gone })] : []),
  ];
  if (total > 0 && restored >= total) return [t("history.allRestored"), ...told];
  if (total > 0 && restored > 0) {
    return [t("history.someRestored", { restored: number(restored), total: number(total) }), ...told];
  }
  if (entry.isGone) return [t("history.nothingToRestore"), ...told];
  return entry.opsTotal === 0 && fileCount === 0 ? [t("history.nothingMoved")] : told;
}

// What was looked for in vain may lie elsewhere by now, and is looked for again.
function undoOf({ status, opsTotal, reappliedAfterUndo }: HistoryEntry): string {
  if (opsTotal === 0) return "";
  if (status !== "undone") return t("history.undo");
  return reappliedAfterUndo ? t("history.undoAgain") : "";
}
