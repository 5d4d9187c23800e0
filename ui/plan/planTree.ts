// A plan of a sort as the tree of folders that it will make. It is made for plans of any size: what lies in a
// folder is only sorted by name when somebody looks.
//
//   const tree = buildPlanTree(rows);
//   tree.folders[0]!.files[0]!.row.file
import type { SaidPhrase } from "../generated/commands";
import { nameOrder } from "../text/nameOrder";
import { folderNames } from "./folderPaths";

export interface PlanRow {
  file: string;
  targetFolder: string;
  sourcePath?: string | null;
  rename?: string | null;
  reason?: string | null;
  reasonPhrase?: SaidPhrase | null | undefined;
  nameOnly?: boolean; // Placed by its name alone.
  leftInPlace?: boolean;
  meantFolder?: string; // Of a file that stays: where the planner had it. At the top it is "".
}

export interface PlanFile {
  id: number; // Its place in the plan.
  key: string;
  row: PlanRow;
}

export const kUnsorted = "(unsorted)"; // Where files stand that stay at the top, with new names.

export const kStays = "(stays)"; // Where files stand that stay where they are, behind all folders.

// Rows of the same file have the same one.
export function rowKey({ sourcePath, file }: Pick<PlanRow, "sourcePath" | "file">): string {
  return sourcePath ?? file;
}

// The core moves no file whose name it could not write into History.
export function canMove({ reasonPhrase }: Pick<PlanRow, "reasonPhrase">): boolean {
  return reasonPhrase?.code !== "sort.name_is_no_text";
}

export class PlanFolder {
  #folders = new Map<string, PlanFolder>();
  #files: PlanFile[] = [];
  #sortedFolders?: PlanFolder[] | undefined;
  #isSorted = true;
  fileCount = 0; // At any depth.

  constructor(
    readonly name = "",
    readonly path = "",
  ) {}

  get folders(): readonly PlanFolder[] {
    if (!this.#sortedFolders) {
      const compare = nameOrder();
      const isLast = ({ path }: PlanFolder) => Number(path === kStays);
      this.#sortedFolders = [...this.#folders.values()].sort(
        (a, b) => isLast(a) - isLast(b) || compare(a.name, b.name),
      );
    }
    return this.#sortedFolders;
  }

  get files(): readonly PlanFile[] {
    if (!this.#isSorted) {
      const compare = nameOrder();
      this.#files.sort((a, b) => compare(a.row.file, b.row.file) || a.id - b.id);
      this.#isSorted = true;
    }
    return this.#files;
  }

  get ownFileCount(): number {
    return this.#files.length;
  }

  *allFiles(): Generator<PlanFile> {
    yield* this.#files;
    for (const folder of this.#folders.values()) yield* folder.allFiles();
  }

  // How many of the files with these keys lie beneath each folder; folders without one are missing.
  count(keys: ReadonlySet<string>, counts = new Map<PlanFolder, number>()): Map<PlanFolder, number> {
    if (keys.size === 0) return counts;
    let found = 0;
    for (const { key } of this.#files) if (keys.has(key)) ++found;
    for (const folder of this.#folders.values()) found += folder.count(keys, counts).get(folder) ?? 0;
    return found ? counts.set(this, found) : counts;
  }

  folder(name: string): PlanFolder {
    let folder = this.#folders.get(name);
    if (!folder) {
      folder = new PlanFolder(name, this.path ? `${this.path}/${name}` : name);
      this.#folders.set(name, folder);
      this.#sortedFolders = undefined;
    }
    return folder;
  }

  add(file: PlanFile) {
    this.#files.push(file);
    this.#isSorted = false;
  }
}

// The folder that stands for the sorted one.
export function buildPlanTree(rows: readonly PlanRow[]): PlanFolder {
  const root = new PlanFolder();
  const ways = new Map<string, PlanFolder[]>(); // Many rows go to the same folder.
  rows.forEach((row, id) => {
    let way = ways.get(row.targetFolder);
    if (!way) {
      const names = folderNames(row.targetFolder);
      way = [root];
      for (const name of names.length ? names : [kUnsorted]) way.push(way.at(-1)!.folder(name));
      ways.set(row.targetFolder, way);
    }
    way.at(-1)!.add({ id, key: rowKey(row), row });
    for (const folder of way) ++folder.fileCount;
  });
  return root;
}
