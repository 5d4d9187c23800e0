// A sort as the person sees and changes it.
import { nameOf } from "../../../lib/paths";
import { keeperOf } from "../../../plan/duplicates";
import { placedFolder } from "../../../plan/folderPaths";
import { skippedTogether, takenIn, type ReviewRow } from "../../../plan/planReview";
import { canMove, rowKey } from "../../../plan/planTree";
import type { Folder, PlanContent, PlanOption, SortOptions } from "../../model/blocks";
import { plainName } from "../../model/folders";
import type { TurnContext } from "../../model/turn";
import { readNaming } from "../../requests/reader";
import { folderKind, isPhoto } from "../../safety/fileKinds";
import { measureSort, type SortSafety } from "../../safety/measures";
import { judgeSort } from "../../safety/verdicts";
import { examples, ifAny, t } from "../../words/words";
import { keptRows, type Plan } from "../live/plan";
import { rememberUnticked } from "../live/registry";
import {
  countNewFolders,
  foldersOf,
  isRenamed,
  notCovered,
  summariseTree,
  topFolders,
  movingRows,
} from "../live/treeSummary";
import { applySort, nextQuestion } from "./applySort";
import type { SortPlanResult } from "./planning";
import { sentences as joined } from "../../../text/language.svelte";

export interface PlanEdits {
  excluded: ReadonlySet<string>; // Keys of the rows that the person unticked.
  // Rows that were held back and that the person ticked, with the reason that they saw.
  included: ReadonlyMap<string, string>;
  removesEmptied?: boolean | undefined; // Folders that the plan leaves empty go, too.
  lastChange?: RowChange | undefined; // Takes back what they have last changed in their own words.
}

// Other rows for some files, with their ticks and the wish that the whole plan then follows.
export interface RowChange {
  wish: string;
  instruction: string;
  rows: readonly ReviewRow[];
  leftOut: ReadonlySet<string>;
  edits: PlanEdits;
  earlier?: RowChange | undefined; // The one before it, when this one can be taken back.
}

export interface SortPlan extends Plan {
  readonly sort: SortPlanResult;
  readonly edits: PlanEdits;
  readonly kept: readonly ReviewRow[];
  readonly safety: SortSafety;
  intro(): string;
}

export interface SortContext {
  conversationId: string;
  replan(
    plan: SortPlan,
    turn: TurnContext,
    option: keyof SortOptions,
    on: boolean,
    isOverridden: boolean,
  ): Promise<Plan | undefined>;
}

export function sortPlan(sort: SortPlanResult, edits: PlanEdits, context: SortContext): SortPlan {
  const { folder, leftOut } = sort;
  const isTakenIn = (row: ReviewRow) => edits.included.get(rowKey(row)) === whyHeld(row);
  const stays = (row: ReviewRow) =>
    leftOut.has(rowKey(row)) ? !isTakenIn(row) : edits.excluded.has(rowKey(row));
  const skipped = new Set(sort.rows.filter(stays).map(rowKey));
  const planned = sort.rows.map((row) => (isTakenIn(row) ? takenIn(row) : row));
  const rows = placedRows(planned, folder);
  const kept = keptRows(rows, skipped);
  const safety = measure(sort, kept);

  const plan: SortPlan = {
    kind: "sort",
    folder,
    sort,
    edits,
    rows,
    kept,
    skipped,
    safety,
    scannedAt: sort.scan.scannedAt,
    leaving: extraCopies(sort),
    knownFolders: [...new Set([...foldersOf(rows), ...sort.existingFolders])].sort(),
    verdict: judgeSort(safety, folder, topFolders(kept)),
    intro: () => introOf(plan),
    content: () => contentOf(plan),
    withSkipped(keys) {
      const changed = editsFor(plan, skippedTogether(sort.rows, skipped, keys));
      rememberUnticked(context.conversationId, folder.path, changed.excluded);
      return sortPlan(sort, changed, context);
    },
    without: (stayed) => sortPlan(sort, editsFor(plan, new Set([...skipped, ...stayed])), context),
    async withOption(turn, option, on, isOverridden) {
      if (option !== "emptied") return context.replan(plan, turn, option, on, isOverridden);
      return sortPlan(sort, { ...edits, removesEmptied: on }, context);
    },
    nextQuestion: (consents) => nextQuestion(sort, keptRows(planned, skipped), consents),
    apply: (run) => {
      const emptied = edits.removesEmptied ? safety.emptiedFolders : [];
      return applySort(run, sort, keptRows(planned, skipped), emptied);
    },
  };
  return plan;
}

function whyHeld({ reason, reasonPhrase }: ReviewRow): string {
  return JSON.stringify(reasonPhrase ?? reason ?? null);
}

// With the folders in which the files will really lie.
function placedRows(rows: readonly ReviewRow[], folder: Folder): ReviewRow[] {
  const targets = new Set(rows.map(({ targetFolder }) => targetFolder));
  const places = new Map([...targets].map((target) => [target, placedFolder(folder.path, target)]));
  return rows.map((row) => {
    const place = places.get(row.targetFolder)!;
    return place === row.targetFolder ? row : { ...row, targetFolder: place };
  });
}

function extraCopies({ copies }: SortPlanResult): string[] {
  const extra = copies?.groups.flatMap((group) => group.files.toSpliced(keeperOf(group), 1)) ?? [];
  return extra.map(({ path }) => path);
}

function measure(sort: SortPlanResult, kept: readonly ReviewRow[]): SortSafety {
  const words = plainName(sort.ownWords ?? sort.instruction); // A model that names a folder skips no check.
  return measureSort({
    root: sort.folder.path,
    files: sort.scan.files.map(({ path }) => path),
    targets: new Map(kept.map((row) => [rowKey(row), row.targetFolder])),
    copies: new Set(extraCopies(sort)),
    neverEmpty: sort.scan.neverEmpty,
    named: sort.from?.filter((folder) => words.includes(plainName(nameOf(folder)))),
    beyondCap: sort.scan.beyondCap,
    folders: sort.existingFolders,
  });
}

function editsFor({ sort, edits }: SortPlan, skipped: ReadonlySet<string>): PlanEdits {
  const excluded = new Set(edits.excluded); // Also files that this plan does not have.
  const included = new Map<string, string>();
  for (const row of sort.rows) {
    const key = rowKey(row);
    const isHeld = sort.leftOut.has(key);
    if (!skipped.has(key)) excluded.delete(key);
    else if (!isHeld) excluded.add(key);
    if (isHeld && !skipped.has(key) && canMove(row) && row.meantFolder !== undefined)
      included.set(key, whyHeld(row));
  }
  return { ...edits, excluded, included };
}

// A file that keeps its folder only gets a new name.
function introOf(plan: SortPlan): string {
  const { kept, rows } = plan;
  if (kept.length === 0)
    return ifAny("chatHome.sort.text.left", rows.length) || t("chatHome.sort.text.nothingPlanned");
  const moving = movingRows(kept, plan.folder.path);
  const tops = topFolders(moving);
  const renamed = kept.filter(isRenamed);
  const facts = { count: moving.length, total: tops.length, folder: tops[0]!, folders: examples(tops) };
  const sentences = [
    ifAny(
      `chatHome.sort.text.intro.${tops.length === 1 ? "single" : tops.length <= 3 ? "few" : "many"}`,
      moving.length,
      facts,
    ),
    ifAny(
      `chatHome.sort.text.renamed${renamed.every(({ file }) => isPhoto(file)) ? "Photos" : ""}`,
      renamed.length,
    ),
    ifAny("chatHome.sort.text.copies", plan.sort.copies?.duplicateFiles ?? 0),
    ifAny("chatHome.sort.text.left", rows.length - kept.length),
  ];
  return joined(sentences);
}

function contentOf(plan: SortPlan): Omit<PlanContent, "safety"> {
  const { sort, rows, kept, folder } = plan;
  const moving = movingRows(kept, plan.folder.path).length;
  const { instruction, ownWords, options, allowedFolders, existingFolders } = sort;
  const used = new Set(foldersOf(kept));
  const renamed = kept.filter(isRenamed);
  const untouched = existingFolders
    .filter((path) => !path.includes("/") && !used.has(path))
    .map((name) => ({ name, kind: folderKind(name) }))
    .filter(({ kind }) => kind !== "folder" || !options.subfolders);
  return {
    title: t("chatHome.sort.plan.title", { folder: folder.name }),
    folder,
    counts: {
      moving,
      newFolders: countNewFolders(kept, existingFolders),
      renamed: renamed.length,
      onlyRenamed: kept.length - moving,
      leftInPlace: rows.length - kept.length,
    },
    renamedNoun: renamed.length > 0 && renamed.every(({ file }) => isPhoto(file)) ? "photos" : "files",
    tree: summariseTree(kept, instruction),
    options: optionsOf(plan, renamed.length > 0),
    notCovered: notCovered(untouched),
    request: { instruction, ownWords, options, allowedFolders },
  };
}

function optionsOf(
  { sort: { folder, instruction, options, copies, message }, safety, edits }: SortPlan,
  hasNewNames: boolean,
): PlanOption[] {
  const { onlyDates, media } = readNaming(instruction, folder.name);
  const dates = onlyDates ? (media === "photo" ? "PhotosDate" : "Date") : "";
  const duplicates = copies
    ? ifAny("chatHome.sort.option.duplicatesCount", copies.duplicateFiles) ||
      t("chatHome.sort.option.duplicatesNone")
    : t("chatHome.sort.option.duplicates");
  const emptied = ifAny("chatHome.sort.option.emptied", safety.emptiedFolders.length);
  const givesNames = options.rename && (hasNewNames || !message); // Without a model all names stay.
  return [
    { id: "rename", label: t(`chatHome.sort.option.rename${dates}`), on: givesNames },
    { id: "duplicates", label: duplicates, on: options.duplicates },
    { id: "subfolders", label: t("chatHome.sort.option.subfolders"), on: options.subfolders },
    ...(emptied ? [{ id: "emptied" as const, label: emptied, on: edits.removesEmptied === true }] : []),
  ];
}
