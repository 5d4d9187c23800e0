// "Where things go" on a card: the fullest folders of a plan, each with a few of its files.
import { folderNames } from "../../../plan/folderPaths";
import { buildPlanTree, kStays, kUnsorted, type PlanFolder, type PlanRow } from "../../../plan/planTree";
import type { ItemKind, PlanContent, TreeNode } from "../../model/blocks";
import { relativeFolder, withAncestors } from "../../model/folders";
import { isReservedFolder } from "../../safety/measures";
import { isYear } from "../../safety/verdicts";
import { t } from "../../words/words";

type Row = PlanRow & { kind?: ItemKind };

const kNouns = {
  client: "clients",
  customer: "customers",
  project: "projects",
  matter: "matters",
  vendor: "vendors",
  supplier: "vendors",
  company: "companies",
  person: "people",
  case: "cases",
  patient: "patients",
  month: "months",
  type: "types",
  topic: "topics",
  category: "categories",
} as const;
const kGrouping = new RegExp(String.raw`\b(?:each|per|by)\s+(${Object.keys(kNouns).join("|")})s?\b`, "i");

export const isRenamed = ({ rename, file }: PlanRow) => Boolean(rename) && rename !== file;

export function summariseTree(rows: readonly Row[], instruction = ""): TreeNode[] {
  const word = kGrouping.exec(instruction)?.[1]?.toLowerCase() as keyof typeof kNouns | undefined;

  function nodesIn(parent: PlanFolder, depth: number): TreeNode[] {
    const folders = fullestFirst(parent);
    const most = depth === 0 ? 6 : 4;
    if (folders.length <= most) return folders.map((folder) => nodeOf(folder, depth));
    const hidden = folders.splice(most - 1);
    const noun = hidden.every(({ name }) => isYear(name))
      ? "years"
      : depth > 0 && word
        ? kNouns[word]
        : "folders";
    const more: TreeNode = {
      path: `::more:${parent.path}`,
      name: t(`chatHome.sort.tree.more.${noun}`, { count: hidden.length }),
      summary: true,
      fileCount: hidden.reduce((sum, { fileCount }) => sum + fileCount, 0),
      open: false,
      children: hidden.slice(0, 50).map((folder) => nodeOf(folder, depth)),
      leaves: [],
      moreLeaves: 0,
    };
    return [...folders.map((folder) => nodeOf(folder, depth)), more];
  }

  function nodeOf(folder: PlanFolder, depth: number): TreeNode {
    const { path, fileCount } = folder;
    const name = nameOf(folder);
    const own = folder.files.map(({ row }) => row as Row);
    const leaves = [...own.filter(isRenamed), ...own.filter((row) => !isRenamed(row))]
      .slice(0, 3)
      .map(leafOf);
    const children = nodesIn(folder, depth + 1);
    return { path, name, fileCount, open: false, children, leaves, moreLeaves: own.length - leaves.length };
  }

  const nodes = nodesIn(buildPlanTree(rows), 0);
  const [first, second] = nodes;
  if (first) open(first);
  if (first && second && lineCount(first) <= 6) open(second);
  // Svelte makes no reactive proxy of an object without a prototype, nor of the hundreds of folders below it.
  return nodes.map((node) => Object.assign(Object.create(null), node));
}

// Those that leave the folder in which they lie. The others only get new names.
export function movingRows<Planned extends PlanRow>(rows: readonly Planned[], folder: string): Planned[] {
  return rows.filter(
    ({ sourcePath, targetFolder }) => !sourcePath || relativeFolder(sourcePath, folder) !== targetFolder,
  );
}

// The plan's folders at the top, the fullest first.
export function topFolders(rows: readonly PlanRow[]): string[] {
  return fullestFirst(buildPlanTree(rows)).map(nameOf);
}

// Every folder of the plan, and all above them.
export function foldersOf(rows: readonly PlanRow[]): string[] {
  const targets = new Set(rows.map(({ targetFolder }) => targetFolder));
  targets.delete(kStays);
  return [...new Set([...targets].flatMap((target) => withAncestors(folderNames(target).join("/"))))];
}

// How many folders the person gets, other than those that they have.
export function countNewFolders(rows: readonly PlanRow[], existing: Iterable<string>): number {
  const made = new Set(foldersOf(rows));
  for (const path of existing) made.delete(path);
  return made.size;
}

// What lies at the top of the folder and is no part of the plan.
export function notCovered(
  items: readonly { name: string; kind: ItemKind }[],
): Required<PlanContent>["notCovered"] {
  const names = (wanted: ItemKind) =>
    items.filter(({ name, kind }) => kind === wanted && !isReservedFolder(name)).map(({ name }) => name);
  const apps = names("app").sort();
  const appCount = apps.length > 10 && { appCount: apps.length };
  return {
    folders: names("folder").length,
    apps: apps.slice(0, 10),
    packages: names("package").length,
    ...appCount,
  };
}

const nameOf = ({ path, name }: PlanFolder) => (path === kUnsorted ? t("previewTree.unsorted") : name);

function fullestFirst({ folders }: PlanFolder): PlanFolder[] {
  return folders.toSorted((a, b) => b.fileCount - a.fileCount);
}

function leafOf(row: Row): TreeNode["leaves"][number] {
  const kind = row.kind && ({ kind: row.kind === "package" ? "file" : row.kind } as const);
  return { from: row.file, ...(isRenamed(row) && { to: row.rename! }), ...kind };
}

// A new name deep down is worth showing.
function open(node: TreeNode, depth = 0) {
  node.open = true;
  const [child] = node.children;
  if (child && depth < 2 && holdsRenamed(child)) open(child, depth + 1);
}

function holdsRenamed({ leaves, children }: TreeNode): boolean {
  return leaves.some(({ to }) => to) || children.some(holdsRenamed);
}

function lineCount({ open, leaves, moreLeaves, children }: TreeNode): number {
  if (!open) return 1;
  return children.reduce((sum, child) => sum + lineCount(child), 1 + leaves.length + Math.sign(moreLeaves));
}
