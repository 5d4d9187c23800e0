// The lines of the preview tree that can be seen when it is scrolled: each folder, what lies in open ones, and
// the group of exact copies.
import type { PlanFolder } from "./planTree";

interface Place {
  level: number;
  place: number; // Among the rows with the same parent, from 1 on.
  siblings: number;
}

export type TreeRow = Place &
  (
    | { kind: "folder"; folder: PlanFolder; isOpen: boolean }
    | { kind: "file"; folder: PlanFolder; index: number }
    | { kind: "copies"; isOpen: boolean }
    | { kind: "copy"; index: number }
  );

interface Copies {
  count: number;
  isOpen: boolean;
}

export function treeRows(
  root: PlanFolder,
  isOpen: (folder: PlanFolder) => boolean,
  copies: Copies,
): TreeRow[] {
  const rows: TreeRow[] = [];
  const hasCopies = copies.count > 0;

  const addAllIn = (folder: PlanFolder, level: number, siblings: number) => {
    let place = 0;
    for (const inner of folder.folders) {
      const open = isOpen(inner);
      rows.push({ kind: "folder", folder: inner, isOpen: open, level, place: ++place, siblings });
      if (open) addAllIn(inner, level + 1, inner.folders.length + inner.ownFileCount);
    }
    for (let index = 0; index < folder.ownFileCount; ++index) {
      rows.push({ kind: "file", folder, index, level, place: ++place, siblings });
    }
  };

  const groups = root.folders.length + (hasCopies ? 1 : 0);
  addAllIn(root, 1, groups);
  if (!hasCopies) return rows;
  rows.push({ kind: "copies", isOpen: copies.isOpen, level: 1, place: groups, siblings: groups });
  for (let index = 0; copies.isOpen && index < copies.count; ++index) {
    rows.push({ kind: "copy", index, level: 2, place: index + 1, siblings: copies.count });
  }
  return rows;
}

// Also in another tree, in which a row may have moved.
export function isSameRow(one: TreeRow, other: TreeRow): boolean {
  return rowName(one) === rowName(other);
}

function rowName(row: TreeRow): string {
  const place = "index" in row ? row.index : "";
  return `${row.kind} ${place} ${"folder" in row ? row.folder.path : ""}`;
}
