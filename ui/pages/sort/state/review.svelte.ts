// The plan that the person looks at, and what they change in it: files left out, other destinations, copies that
// stay, and which of several similar folders is kept.
import { sayFailure } from "../../../text/say";
import { call } from "../../../bridge/bridge";
import { runTask, type Task } from "../../../bridge/runTask";
import { measureSort } from "../../../chat/safety/measures";
import type {
  DuplicateScanResult,
  FolderConsolidationPlan,
  SentSortingPlan,
} from "../../../generated/commands";
import { analytics } from "../../../analytics/analytics";
import { copiesIn, selectCopies } from "../../../plan/duplicates";
import { folderNames, folderProblem, placedFolder, plainFolder } from "../../../plan/folderPaths";
import { latest } from "../../../lib/latest";
import { folderOf, isInside, joinPath, nameOf } from "../../../lib/paths";
import {
  FileSet,
  isPlacedUnread,
  notLookedInto,
  rowToSend,
  skippedTogether,
  takenIn,
  unreadDocuments,
  withCompanions,
  type ReviewedPlan,
  type ReviewRow,
  type ScannedFile,
} from "../../../plan/planReview";
import { canMove, kStays, kUnsorted, rowKey } from "../../../plan/planTree";
import { fitsRoots, readPrompt } from "../../../plan/sortPrompt";
import { list, t } from "../../../text/language.svelte";
import { nameOrder } from "../../../text/nameOrder";
import { emptyFolders, type FolderConstraint } from "../logic/destinations";
import { Changes } from "./changes.svelte";

export type ReviewTab = "results" | "duplicates" | "merges";

export interface PlanToReview extends ReviewedPlan {
  folder: string; // The files stay within it.
  scanned: string; // Where they were looked for: that folder, or one in it.
  prompt: string;
  byNames?: boolean; // The person wants no model told of what is in the files.
  message: string; // What the planner has to say about the whole plan.
  askedFolders: readonly string[]; // Those that the person chose for this sort.
  files: readonly ScannedFile[]; // All that the scan has found.
  copiesTo?: string | null | undefined; // The folder that the wish names for exact copies: they are among the rows.
  neverEmpty?: readonly string[] | undefined; // Folders with something else.
  constraint?: FolderConstraint | undefined; // The folders that it was given.
  unread: readonly ScannedFile[]; // Whose contents were to decide, and are not known.
  options: string; // For which it was made.
}

// `targetFolder` is where the file will really lie. The core finds that place itself, from `plannedFolder`.
interface ShownRow extends ReviewRow {
  plannedFolder: string;
}

// A file's row, with what the person has said of it.
export interface RowState {
  row: ReviewRow;
  edit: string | undefined;
  isSkipped: boolean;
}
export type RowStates = ReadonlyMap<string, RowState>; // By the rows' keys.

const kMostFolders = 2_000;

const kNoPlan: PlanToReview = {
  rows: [],
  photosKept: 0,
  leftOut: new Set(),
  folder: "",
  scanned: "",
  prompt: "",
  message: "",
  askedFolders: [],
  files: [],
  unread: [],
  options: "",
};

export class Review {
  tab = $state<ReviewTab>("results");
  removesEmptied = $state(false); // Of the person's folders, those that the plan leaves empty.
  plan = $state.raw(kNoPlan);
  skipped = $state.raw<ReadonlySet<string>>(new Set()); // Keys of rows.
  edits = $state.raw<ReadonlyMap<string, string>>(new Map()); // New folders by the keys of their rows.
  #existingFolders = $state.raw<readonly string[]>([]);

  scan = $state.raw<DuplicateScanResult>(); // None while copies are not asked for.
  untickedCopies = $state.raw<ReadonlySet<string>>(new Set());

  #foundMerges = $state.raw<FolderConsolidationPlan>();
  areMergesLoading = $state(false);
  mergeError = $state("");

  readonly changes = new Changes(this);
  readonly #newestMerges = latest();
  #findingMerges: Task<FolderConsolidationPlan> | undefined;

  open(plan: PlanToReview) {
    this.plan = plan;
    this.skipped = plan.leftOut;
    void this.#findFolders(plan);
  }

  async #findFolders(plan: PlanToReview) {
    const where = { path: plan.folder, maxDepth: 8, maxEntries: kMostFolders };
    const folders = await call("list_folder_tree", where).catch((): string[] => []);
    if (this.plan === plan) this.#existingFolders = folders;
  }

  // The person has changed something in the plan.
  get isTouched(): boolean {
    const { plan, skipped, edits, untickedCopies, changes } = this;
    return skipped !== plan.leftOut || edits.size + untickedCopies.size > 0 || changes.last !== undefined;
  }

  get hasFolders(): boolean {
    return this.#existingFolders.length > 0;
  }

  clear() {
    this.changes.clear();
    this.tab = "results";
    this.removesEmptied = false;
    this.plan = kNoPlan;
    this.skipped = new Set();
    this.edits = new Map();
    this.#existingFolders = [];
    this.forgetMerges();
  }

  // What is drawn, counted and applied.
  readonly rows: readonly ShownRow[] = $derived.by(() => {
    const places = new Map<string, string>();
    return this.plan.rows.map((planned) => {
      const key = rowKey(planned);
      const edited = this.edits.get(key);
      const stays =
        planned.leftInPlace && (this.skipped.has(key) || (edited ?? planned.meantFolder) === undefined);
      const row = planned.leftInPlace && !stays ? takenIn(planned) : planned;
      const target = (!stays && edited) || row.targetFolder;
      let place = places.get(target);
      if (place === undefined) places.set(target, (place = placedFolder(this.plan.folder, target)));
      return { ...row, targetFolder: place, plannedFolder: target };
    });
  });

  readonly #unread = $derived(new FileSet(unreadDocuments(this.plan.unread)));

  readonly #toRead = $derived(notLookedInto(this.plan.unread));

  // Some files stay, and might not if somebody looked into them.
  readonly hasMoreToRead: boolean = $derived(
    this.rows.some((row) => row.leftInPlace && this.#toRead.has(row)),
  );

  readonly #ofOtherKind = $derived(
    new FileSet(this.plan.unread.filter(({ readinessReason }) => readinessReason === "unsupported_type")),
  );

  readonly #placeOf = ({ targetFolder }: ShownRow) =>
    targetFolder ? joinPath(this.plan.folder, targetFolder) : this.plan.folder;

  readonly counts = $derived.by(() => {
    const counts = {
      all: this.rows.length,
      planned: 0, // To move, before the person chose.
      selected: 0,
      onlyRenamed: 0, // Of these: they stay in their folder.
      leftInPlace: 0, // Of those that can move.
      unanswered: 0, // Among those left in place.
      leftUnread: 0, // Among those left in place.
      leftUnclear: 0, // Among those left in place: only their names are known, and don't tell what they are.
      leftGuessed: 0, // Among those left in place: only their new names were guesses.
      leftOfOtherKind: 0, // Among those left in place: their contents were to decide, and nobody can read them.
      nameOnly: 0,
    };
    for (const row of this.rows) {
      if (!canMove(row)) continue; // Its reason stands beside it, and no note has an advice for it.
      if (!row.leftInPlace) ++counts.planned;
      if (!row.leftInPlace && !this.skipped.has(rowKey(row))) {
        ++counts.selected;
        if (row.sourcePath && folderOf(row.sourcePath) === this.#placeOf(row)) ++counts.onlyRenamed;
      }
      if (row.nameOnly) ++counts.nameOnly;
      const hasOwnReason = row.reason && !row.reasonPhrase; // The model's words: "Nobody asked for it".
      if (row.leftInPlace && !hasOwnReason && row.reasonPhrase?.code !== "sort.no_answer") {
        if (this.#unread.has(row)) ++counts.leftUnread;
        else if (this.#ofOtherKind.has(row)) ++counts.leftOfOtherKind;
        else if (row.reasonPhrase?.code === "sort.name_is_unclear") ++counts.leftUnclear;
      }
      if (row.reasonPhrase?.code === "sort.no_answer") ++counts.unanswered;
      if (row.leftInPlace) ++counts.leftInPlace;
      if (row.leftInPlace && row.rename) ++counts.leftGuessed;
    }
    return counts;
  });

  // Nearly every file gets a new folder of its own: hardly what somebody wants, but models do it. A folder that only
  // moves along is none.
  readonly isScattered = $derived.by(() => {
    const moving = this.rows.filter((row) => !row.leftInPlace);
    const made = new Set(
      moving
        .filter(({ sourcePath, targetFolder }) => nameOf(folderOf(sourcePath ?? "")) !== nameOf(targetFolder))
        .map(({ targetFolder }) => targetFolder),
    );
    for (const folder of this.#existingFolders) made.delete(folder);
    return moving.length >= 10 && made.size >= moving.length * 0.8;
  });

  // Every folder of the plan and all above them.
  readonly folders: readonly string[] = $derived.by(() => {
    const folders = new Set<string>();
    for (const target of new Set(this.rows.map(({ targetFolder }) => targetFolder))) {
      if (target === kStays) continue;
      const names = folderNames(target);
      names.forEach((_, last) => folders.add(names.slice(0, last + 1).join("/")));
    }
    return [...folders];
  });

  // Where a file can be sent: also what is there already.
  readonly knownFolders: readonly string[] = $derived(
    [...new Set([...this.folders, ...this.#existingFolders])].sort(nameOrder()),
  );

  // Those that aren't there yet. Nobody knows them where there are more folders than a look lists.
  readonly newFolders: ReadonlySet<string> = $derived.by(() => {
    const existing = new Set(this.#existingFolders);
    if (existing.size === 0 || existing.size >= kMostFolders) return new Set();
    return new Set(this.folders.filter((folder) => !existing.has(folder)));
  });

  readonly emptyFolders = $derived(
    this.plan.askedFolders.length ? emptyFolders(this.plan.askedFolders, this.folders) : [],
  );

  readonly copies = $derived(copiesIn(this.scan?.groups ?? []));
  readonly tickedCopies = $derived(this.copies.filter(({ key }) => !this.untickedCopies.has(key)).length);

  // Copies that are set aside before the sort begins.
  readonly leaving: readonly string[] = $derived(
    this.copies
      .filter(({ key }) => !this.untickedCopies.has(key))
      .map(({ relPath }) => joinPath(this.plan.scanned, relPath)),
  );

  // A folder into which the plan puts files is wanted, so it isn't merged away.
  readonly merges: FolderConsolidationPlan | undefined = $derived.by(() => {
    if (!this.#foundMerges) return undefined;
    const { folder: root } = this.plan;
    const filled = this.chosenRows.map(({ targetFolder }) => joinPath(root, targetFolder));
    const isWanted = (folder: string) => filled.some((path) => path === folder || isInside(path, folder));
    const clusters = this.#foundMerges.clusters.filter(
      ({ folders, canonicalIndex }) => !folders.toSpliced(canonicalIndex, 1).some(isWanted),
    );
    return { clusters };
  });

  // The person's own folders that the chosen rows leave without a file. Those that are merged go with that.
  readonly emptiedFolders: readonly string[] = $derived.by(() => {
    if (this.plan.files.every(({ path }) => folderOf(path) === this.plan.folder)) return []; // They lie in none.
    const targets = new Map<string, string>();
    for (const { sourcePath, targetFolder, leftInPlace } of this.rows)
      if (sourcePath && !leftInPlace && !this.skipped.has(sourcePath)) targets.set(sourcePath, targetFolder);
    const { folder: root, scanned, neverEmpty } = this.plan;
    const files = this.plan.files.map(({ path }) => path);
    const copies = new Set(this.leaving);
    const { emptiedFolders } = measureSort({ root, files, targets, copies, neverEmpty });
    const merged = new Set(
      this.merges?.clusters.flatMap(({ folders, canonicalIndex }) => folders.toSpliced(canonicalIndex, 1)),
    );
    const below = this.#existingFolders.filter((folder) =>
      emptiedFolders.some((emptied) => folder.startsWith(`${emptied}/`)),
    );
    return [...new Set([...emptiedFolders, ...below])].sort(nameOrder()).filter((folder) => {
      const path = joinPath(root, folder);
      return isInside(path, scanned) && !merged.has(path);
    });
  });

  readonly #reading = $derived(readPrompt(this.plan.prompt));

  // The core refuses a whole plan for one row that breaks what the prompt fixes, so no such row is let in.
  problemWith = (folder: string): string | undefined => {
    const problem = folderProblem(folder, this.plan.folder);
    if (problem) return t(`sort.folder.${problem}`);
    if (fitsRoots(this.#reading, plainFolder(folder))) return undefined;
    const { roots } = this.#reading;
    return !folderNames(folder).includes(".") && roots.length
      ? t("sort.preview.outsideRoots", { folders: list(roots) })
      : t("sort.preview.notAFolder");
  };

  sendFolder = (from: string, to: string) => {
    const edits = new Map(this.edits);
    for (const row of this.rows) {
      const folder = plainFolder(row.targetFolder) || kUnsorted;
      if (folder !== from && !folder.startsWith(`${from}/`)) continue;
      edits.set(rowKey(row), plainFolder(to + folder.slice(from.length)));
    }
    this.edits = edits;
    analytics.trackSort("destination_edited", { scope: "folder" });
  };

  sendFile = (key: string, folder: string) => {
    const edits = new Map(this.edits);
    for (const each of withCompanions(this.plan.rows, [key])) edits.set(each, plainFolder(folder));
    this.edits = edits;
    analytics.trackSort("destination_edited", { scope: "file" });
  };

  // What stays because nobody has read it goes where its name says. Answers whether the plan knows such places.
  placeByNames(): boolean {
    const placed = new Set(this.plan.rows.filter(isPlacedUnread).map(rowKey));
    if (placed.size === 0) return false;
    const rows = this.plan.rows.map((row) =>
      placed.has(rowKey(row)) ? { ...takenIn(row), nameOnly: true } : row,
    );
    this.plan = { ...this.plan, rows, unread: [] };
    this.skipped = new Set([...this.skipped].filter((key) => !placed.has(key)));
    return true;
  }

  resetEdits() {
    const isHomeless = ({ leftInPlace, meantFolder }: ReviewRow) => leftInPlace && meantFolder === undefined;
    this.skipped = new Set([...this.skipped, ...this.plan.rows.filter(isHomeless).map(rowKey)]);
    this.edits = new Map();
  }

  get states(): RowStates {
    const { plan, edits, skipped } = this;
    const stateOf = (row: ReviewRow, key: string) => ({
      row,
      edit: edits.get(key),
      isSkipped: skipped.has(key),
    });
    return new Map(plan.rows.map((row) => [rowKey(row), stateOf(row, rowKey(row))]));
  }

  // Gives some rows another state. What the person has done by hand since `since` stays, and stands on top of it.
  // Answers what they were.
  replace(states: RowStates, since: RowStates): RowStates {
    const before = new Map<string, RowState>();
    const [edits, skipped] = [new Map(this.edits), new Set(this.skipped)];
    const now = this.states;
    const rows = this.plan.rows.map((row) => {
      const key = rowKey(row);
      const [state, old, known] = [states.get(key), now.get(key)!, since.get(key)];
      if (!state) return row;
      before.set(key, old);
      if (known?.edit === old.edit) {
        if (state.edit === undefined) edits.delete(key);
        else edits.set(key, state.edit);
      }
      if (known?.isSkipped === old.isSkipped) {
        if (state.isSkipped) skipped.add(key);
        else skipped.delete(key);
      }
      return state.row;
    });
    this.plan = { ...this.plan, rows };
    this.edits = edits;
    this.skipped = skipped;
    return before;
  }

  skip = (skipped: ReadonlySet<string>) => {
    this.skipped = skippedTogether(this.plan.rows, this.skipped, skipped);
  };

  // Beside the planning; applying waits for it.
  async findMerges(folder: string) {
    const isCurrent = this.#newestMerges();
    this.removesEmptied = true; // Whoever makes one folder of several wants no empty ones.
    this.areMergesLoading = true;
    try {
      this.#findingMerges = runTask("preview_folder_consolidations", { basePath: folder });
      const merges = await this.#findingMerges.result;
      if (isCurrent()) this.#foundMerges = merges;
    } catch (failure) {
      if (isCurrent()) this.mergeError = sayFailure(failure);
    } finally {
      if (isCurrent()) this.areMergesLoading = false;
    }
  }

  forgetMerges() {
    this.#newestMerges();
    void this.#findingMerges?.stop().catch((failure) => console.warn("[sort] stop:", failure));
    this.#foundMerges = undefined;
    this.areMergesLoading = false;
    this.mergeError = "";
  }

  // All but what stays.
  restoreAll() {
    this.skipped = new Set(this.rows.filter(({ leftInPlace }) => leftInPlace).map(rowKey));
  }

  skipMerge(place: number) {
    const skipped = this.merges!.clusters[place];
    this.#foundMerges = { clusters: this.#foundMerges!.clusters.filter((cluster) => cluster !== skipped) };
  }

  keepFolder(place: number, canonicalIndex: number) {
    const cluster = this.merges!.clusters[place]!;
    const suggestedCanonical = nameOf(cluster.folders[canonicalIndex]!);
    const clusters = this.#foundMerges!.clusters.map((other) =>
      other === cluster ? { ...cluster, canonicalIndex, suggestedCanonical } : other,
    );
    this.#foundMerges = { clusters };
  }

  get chosenRows(): SentSortingPlan[] {
    return this.rows
      .filter((row) => !row.leftInPlace && !this.skipped.has(rowKey(row)))
      .map((row) => rowToSend(row, row.plannedFolder));
  }

  get chosenCopies() {
    return (
      this.scan && {
        scanId: this.scan.scanId,
        selections: selectCopies(this.scan.groups, this.untickedCopies),
      }
    );
  }
}
