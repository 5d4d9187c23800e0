// The folders that a person builds by hand.

// Folders that the person has built by hand, and what belongs into each.
export interface Structure {
  folders: string[];
  notes: Record<string, string>;
}

export interface Branch {
  id: string;
  name: string;
  note: string; // What belongs into it, when it holds no others.
  children: Branch[];
}

export interface Leaf {
  path: string;
  note: string;
}

export function newBranch(name = "", note = ""): Branch {
  return { id: crypto.randomUUID(), name, note, children: [] };
}

export function growTree({ folders, notes }: Structure): Branch[] {
  const roots: Branch[] = [];
  for (const path of folders) {
    let level = roots;
    let last: Branch | undefined;
    for (const name of path.split("/").filter(Boolean)) {
      last = level.find((branch) => branch.name === name);
      if (!last) level.push((last = newBranch(name)));
      level = last.children;
    }
    if (last) last.note = notes[path] ?? "";
  }
  return roots.length ? roots : [newBranch()];
}

// Folders without a name are left out, with all that is in them.
export function leavesOf(branches: readonly Branch[], above = ""): Leaf[] {
  return branches.flatMap(({ name, note, children }) => {
    const plain = name.replace(/[/\\]+/g, " ").trim();
    if (!plain) return [];
    const inner = leavesOf(children, `${above}${plain}/`);
    return inner.length ? inner : [{ path: above + plain, note: note.trim() }];
  });
}

export function findDouble(leaves: readonly Leaf[]): string | undefined {
  return leaves.find(({ path }, place) => leaves.findIndex((other) => other.path === path) !== place)?.path;
}

// What fits into none of them stays where it is.
export function toStructure(leaves: readonly Leaf[]): Structure {
  const folders = leaves.map(({ path }) => path);
  const notes = Object.fromEntries(leaves.filter(({ note }) => note).map(({ path, note }) => [path, note]));
  return { folders, notes };
}
