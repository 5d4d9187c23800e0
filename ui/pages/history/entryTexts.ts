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
  const { status, sessionType, fileCount, duplicatesSetAside } = entry;
  const facts = countThings(fileCount, entry.foldersMoved);
  if (isUndo(entry)) {
    const subtitle = sessionType === "revert" ? nameOf(entry.folderPath) : t("history.restoredFiles");
    return { title: undoTitle(entry), badge: badgeOf(sessionType), subtitle, facts, undo: "" };
  }

  const isOfDuplicates = sessionType === "duplicates";
  const result = resultOf(entry);
  if (result) facts.push(result);
  if (!isOfDuplicates && duplicatesSetAside > 0)
    facts.push(t("history.duplicatesSetAside", { count: duplicatesSetAside }));
  return {
    title: entry.folderPath,
    badge: endedEarly(entry) ? t("chatHome.ui.status.failed") : badgeOf(status),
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

function badgeOf(state: string): string {
  const known = kBadges.find((badge) => badge === state);
  return known ? t(`history.badge.${known}`) : state;
}

function resultOf(entry: HistoryEntry): string | undefined {
  const { fileCount, opsTotal: total, opsRestored: restored } = entry;
  if (total > 0 && restored >= total) return t("history.allRestored");
  if (total > 0 && restored > 0) {
    return t("history.someRestored", { restored: number(restored), total: number(total) });
  }
  if (entry.isGone) return t("history.nothingToRestore");
  return total === 0 && fileCount === 0 ? t("history.nothingMoved") : undefined;
}

function undoOf({ status, opsTotal, reappliedAfterUndo, isGone }: HistoryEntry): string {
  if (opsTotal === 0 || isGone) return "";
  if (status !== "undone") return t("history.undo");
  return reappliedAfterUndo ? t("history.undoAgain") : "";
}
