// No file replaces another: one whose name is taken in its new folder gets a number, "Invoice (1).pdf". This tells
// beforehand which files of a plan that will be, as far as the plan knows what lies where.
import { nameOf } from "../lib/paths";
import { rowKey, type PlanRow } from "./planTree";

// The new names, by the keys of their rows. Like the core, it goes through the rows in their order.
export function numberedNames(
  rows: readonly PlanRow[],
  skipped: ReadonlySet<string>,
  sortedFolder: string,
): Map<string, string> {
  const root = sortedFolder.replace(/\/+$/, "");
  const taken = new Set(rows.map(rowKey));
  const lastNumbers = new Map<string, number>(); // So that a thousand equal names are not counted up from 1 each.
  const names = new Map<string, string>();
  for (const row of rows) {
    const source = rowKey(row);
    if (skipped.has(source)) continue;
    const folder = row.targetFolder ? `${root}/${row.targetFolder}/` : `${root}/`;
    const name = row.rename || nameOf(source);
    const wanted = folder + name;
    if (wanted === source) continue;
    let place = wanted;
    if (taken.has(wanted)) {
      let number = lastNumbers.get(wanted) ?? 0;
      while (taken.has(place)) place = folder + numbered(name, ++number);
      lastNumbers.set(wanted, number);
      names.set(source, nameOf(place));
    }
    taken.add(place);
  }
  return names;
}

function numbered(name: string, number: number): string {
  const dot = name.lastIndexOf(".");
  return dot > 0 ? `${name.slice(0, dot)} (${number})${name.slice(dot)}` : `${name} (${number})`;
}
