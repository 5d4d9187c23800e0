// The rows of a review: which file goes to which matter. They are never changed, only replaced.
import type { ClioFileMatch, ClioMatterMatch, EnqueueDecision } from "../../generated/commands";
import { nameOf } from "../../lib/paths";
import { bareMatter, numberOf, type Matter } from "./matters";

const [kNear, kLikely, kSure] = [0.45, 0.65, 0.85];

export interface Row {
  path: string;
  action: "upload" | "skip";
  matter?: Matter | undefined;
  confidence?: number | null; // The model's, and only for the matter that it chose.
  choices?: readonly ClioMatterMatch[]; // All that the model has named, the likeliest first.
  isOpen?: boolean; // That matter is likely, but a person has to say so.
  rationale?: string | undefined;
  suggestedName?: string | null;
  categoryId?: string | null;
  categoryName?: string | null;
  isUnreadable?: boolean; // So it goes by its name and folder alone.
}

export const matterOf = ({ matter, matter_id }: ClioMatterMatch) => matter ?? bareMatter(matter_id);

// Of two clients with one name, the person says which is meant.
export function rowOfMatch(match: ClioFileMatch): Row {
  const best = match.is_tie ? undefined : match.matches[0];
  return {
    path: match.file_path,
    action: match.default_action === "skip" ? "skip" : "upload",
    matter: best && matterOf(best),
    choices: match.matches,
    confidence: match.top_confidence,
    isOpen: match.default_action === "skip" && (match.top_confidence ?? 0) >= kNear,
    rationale: best?.rationale,
    suggestedName: match.suggested_name,
    categoryId: match.category_id,
    categoryName: match.category_name,
  };
}

// Surely, and be it that nobody knows to which of another client's matters.
export function belongsElsewhere(match: ClioFileMatch, { id }: Matter): boolean {
  const { matches, default_action, is_tie, top_confidence } = match;
  if (default_action === "upload") return matches[0]?.matter_id !== id;
  const mayBeOurs = matches.some(({ matter_id, confidence }) => matter_id === id && isLikely(confidence));
  return is_tie && (top_confidence ?? 0) >= kSure && !mayBeOurs;
}

export function pickedByHand(row: Row, matter: Matter | undefined): Row {
  return {
    ...row,
    matter,
    action: matter ? "upload" : "skip",
    confidence: null,
    isOpen: false,
    rationale: undefined,
  };
}

export const isReady = ({ action, matter }: Row) => action === "upload" && matter !== undefined;

export const isLikely = (confidence: number | null | undefined) => (confidence ?? 0) >= kLikely;
export const isNear = (confidence: number | null | undefined) =>
  (confidence ?? 0) >= kNear && !isLikely(confidence);

export function isNearMiss({ action, matter, isOpen = false }: Row): boolean {
  return action === "skip" && matter !== undefined && isOpen;
}

export function toneOf(confidence: number) {
  return confidence >= kSure ? "success" : isLikely(confidence) ? "warning" : "danger";
}

export function countsOf(rows: readonly Row[]) {
  const counts = { ready: 0, needMatter: 0, nearMiss: 0, toSkip: 0 };
  for (const row of rows) {
    ++counts[!row.matter ? "needMatter" : isReady(row) ? "ready" : isNearMiss(row) ? "nearMiss" : "toSkip"];
  }
  return counts;
}

// By matter, the largest group first.
export function nearMissGroups(rows: readonly Row[]): Row[][] {
  const groups = new Map<string, Row[]>();
  for (const row of rows.filter(isNearMiss)) {
    const { id } = row.matter!;
    if (!groups.get(id)?.push(row)) groups.set(id, [row]);
  }
  return [...groups.values()].sort((a, b) => b.length - a.length);
}

export function decisionOf(row: Row): EnqueueDecision {
  return {
    file_path: row.path,
    file_name: nameOf(row.path),
    matter_id: numberOf(row.matter!),
    confidence: row.confidence ?? null,
    file_hash: null,
    category_id: row.categoryId ?? null,
    document_name: row.suggestedName ?? null,
  };
}
