// Finds the file that each row of a streamed plan means. The service knows only names, and two files may share
// one: then nothing is guessed.
import type { ScannedFile } from "../../../plan/planReview";
import { relativePath } from "./fileDescriptor";
import type { Plan } from "./planStream";

interface Row {
  file: string;
  sourcePath?: string | null | undefined;
}

export function withSources(plan: Plan, files: readonly ScannedFile[], folder: string): Plan {
  const { sortingPlan, leftInPlace = [] } = plan;
  const paths = matchSources([...sortingPlan, ...leftInPlace], files, folder);
  const atPath = <Item extends Row>(row: Item, place: number) => ({ ...row, sourcePath: paths[place]! });
  return {
    ...plan,
    sortingPlan: sortingPlan.map(atPath),
    leftInPlace: leftInPlace.map((row, place) => atPath(row, sortingPlan.length + place)),
  };
}

// The path that each row means. Throws when one fits no file, or several.
export function matchSources(rows: readonly Row[], files: readonly ScannedFile[], folder: string): string[] {
  const byPath = new Map<string, string | undefined>();
  const note = (name: string, path: string) => {
    if (name) byPath.set(name, byPath.has(name) && byPath.get(name) !== path ? undefined : path);
  };
  for (const { path } of files) {
    note(path, path);
    note(relativePath(path, folder), path);
  }
  const found = rows.map(({ file, sourcePath }) => byPath.get(sourcePath ?? file));

  const used = new Set(found);
  const byName = new Map<string, string | undefined>();
  for (const { name, path } of files) {
    if (!used.has(path)) byName.set(name, byName.has(name) ? undefined : path);
  }
  return rows.map((row, place) => {
    const path = found[place] ?? byName.get(row.file);
    if (!path) throw new Error("Preview could not identify a source file unambiguously");
    if (!found[place]) byName.delete(row.file);
    return path;
  });
}
