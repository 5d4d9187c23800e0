// What the chat's answers are made of. A block is plain data: it is stored as it is, and a card draws it.
import type { IconName } from "../../components/icons";

export interface Folder {
  path: string;
  name: string;
}

export interface SortOptions {
  rename: boolean;
  duplicates: boolean;
  subfolders: boolean;
}

// "emptied": folders that the sort leaves empty go, too. Only the card has it.
export type OptionId = keyof SortOptions | "emptied";

export type StepStatus = "running" | "done" | "warn" | "failed" | "pending";

export interface Steps {
  status: "running" | "done" | "stopped" | "failed";
  startedAt: number;
  finishedAt?: number;
  stopReason?: "user" | "safety";
  steps: { text: string; status: StepStatus; asksModel?: boolean }[];
}

export interface SafetyLine {
  status: "warning" | "passed";
  lead: string;
  text: string;
}

export interface Safety {
  title: string;
  body: string;
  meters: { label: string; value: number; total: number }[];
  footnote: string;
}

export type PlanKind = "sort" | "rename" | "moves" | "duplicates" | "setAside";

type PlanStatus = "ready" | "applying" | "applied" | "undoing" | "undone" | "cancelled" | "failed" | "stale";

export interface Applied {
  sessionId: string; // Empty when Activity has no entry of it.
  at: number;
  filesMoved?: number;
  foldersCreated?: number;
  filesRenamed?: number;
  renamed?: number; // Without moving.
  failed: number;
}

export interface PlanOption {
  id: OptionId;
  label: string;
  on: boolean;
  busy?: boolean;
}

// What undos have done with the files that a card or an entry of Activity has moved.
export interface Back {
  restored?: number | undefined;
  copiesDeleted?: number | undefined; // By the person, from _Duplicates.
  namesKept?: number | undefined; // Of the restored ones: a person has given them new names.
  undoneLeft?: number | undefined; // The others.
}

export const hadNothingToPutBack = ({ restored, copiesDeleted }: Back) => !restored && !!copiesDeleted;

// What happens to a card after it was shown, whatever its plan does.
export interface CardState extends Back {
  planId: string;
  revision: number;
  status: PlanStatus;
  rebuilding?: boolean;
  progress?: { phase: "backup" | "move" | "putBack"; done: number; total: number } | undefined;
  applied?: Applied | undefined;
  reveal?: { path: string; label: string } | undefined;
  error?: string | undefined;
  replaced?: boolean;
  begunAt?: number; // When "Apply" was pressed.
  wasReadyAt?: number; // When the program ended. It may have died just after "Apply".
  restartedAt?: number; // When the program began anew after that. Its run, if there was one, is older.
  mayHaveMoved?: boolean; // It ended midway: only Activity knows what moved.
  next?: string; // What else was wished. It is offered once this is applied.
}

export type ItemKind = "file" | "folder" | "app" | "package";

export interface TreeNode {
  path: string;
  name: string;
  summary?: boolean; // It stands for several folders.
  fileCount: number;
  open: boolean;
  children: TreeNode[];
  leaves: { from: string; to?: string; kind?: Exclude<ItemKind, "package"> }[];
  moreLeaves: number;
}

export interface AskedMove {
  item: string;
  to: string;
}

export interface GivenName {
  from: string;
  to: string;
}

export interface SetAsideFilters {
  modifiedBefore: string | null; // "2024-03-05"
  largerThanMb: number | null;
  kinds: ("documents" | "images" | "videos" | "audio" | "archives" | "installers")[];
  extensions: string[];
}

export type DateSource = "taken" | "created";
export type DateFormat = "YYYY-MM-DD" | "DD-MM-YYYY" | "MMMM D, YYYY";

export interface PlanContent {
  title: string;
  folder: Folder;
  counts: {
    moving: number;
    newFolders: number;
    renamed: number; // Also of those that move,
    onlyRenamed?: number; // and without them.
    leftInPlace: number;
  };
  renamedNoun: "photos" | "files";
  tree: TreeNode[];
  options: PlanOption[];
  safety: SafetyLine;
  notCovered?: { folders: number; apps: string[]; appCount?: number; packages: number };
  cleanup?: { into: string; space: string; kept?: number };
  // From this a card that is out of date is made anew.
  request: {
    instruction: string;
    ownWords?: string | undefined; // What the person wrote, when a model has retold it.
    options: Partial<SortOptions>;
    allowedFolders?: string[] | undefined;
    moves?: AskedMove[];
    duplicates?: true;
    setAside?: SetAsideFilters & { to: string; unwanted?: boolean };
  };
}

export interface RenameContent {
  title: string;
  subtitle: string;
  folder?: Folder;
  rows: (GivenName & { badge?: string })[];
  moreRows: number;
  areFolders?: boolean | "some"; // What gets new names.
  options: PlanOption[];
  safety: SafetyLine;
  dateFormat?: { value: DateFormat; options: { value: DateFormat; label: string }[] };
  request: {
    instruction: string;
    subfolders: boolean;
    dateSource?: DateSource | undefined;
    dateFormat?: DateFormat | undefined;
    names?: GivenName[] | undefined;
  };
}

// The end of a text's key: "Rename 2 files", "2 folders", or "2 items" where it is some of both.
export const namedThings = (areFolders: RenameContent["areFolders"]) =>
  areFolders === "some" ? "Items" : areFolders ? "Folders" : "";

export type PlanCard = CardState & PlanContent;
export type RenameCard = CardState & RenameContent;

export interface Question {
  questionId: string;
  prompt: string;
  variant: "radio" | "folders";
  options: { id: string; label: string; hint?: string | undefined; icon?: IconName }[];
  extraAction?: { label: string; icon: IconName };
  answerId?: string; // Also "expired" and "retired", when it can no longer be answered.
}

export interface Alternatives {
  options: { id: string; title: string; detail: string; icon: IconName; recommended?: boolean }[];
  anyway?: { label: string; hint: string };
  chosenId?: string;
}

interface UndoItem extends Back {
  sessionId: string;
  title: string;
  detail: string;
  icon: IconName;
  status: "ready" | "undoing" | "undone" | "failed";
}

export interface UndoList {
  items: UndoItem[];
  footnote: string;
  status: "ready" | "undoing" | "done";
}

export function statusOfList({ items }: UndoList): UndoList["status"] {
  if (items.some(({ status }) => status === "undoing")) return "undoing";
  return items.every(({ status }) => status === "undone") ? "done" : "ready";
}

export interface Leftover {
  name: string;
  detail: string;
  isFolder?: boolean | undefined;
  path?: string | undefined; // Where it lies now,
  to?: string | undefined; // and where it belongs.
  mustStay?: boolean; // When the core was asked last.
  row?: { sessionId: string; operationId: string }; // By which the core knows it. Older conversations hold none.
}

export interface UndoResult {
  tone: "success" | "partial" | "failed";
  title: string;
  detail: string;
  counts?: UndoCounts; // Of which the detail tells.
  leftovers?: { intro: string; items: Leftover[] } | undefined;
  actions?: { id: "revealLeftovers" | "moveLeftoversBack"; label: string }[];
}

export interface UndoCounts {
  things: "files" | "items" | "names"; // What came back.
  restored: number;
  total: number;
  names: number; // Old names that came back.
  error?: string | undefined;
}

export interface FoundFile {
  path: string;
  name: string;
  location: string;
  icon: IconName;
  moveBack?: { to: string; isRename?: boolean } | undefined; // It may only get its old name back.
  movedBack?: boolean;
  isAskedBack?: boolean; // Then one button moves all such files back.
}

// No flow proposes one any more, but a stored conversation may hold it.
export interface RuleCard {
  draftId: string;
  title: string;
  subtitle?: string;
  status: "draft" | "enabling" | "enabled" | "failed";
  plainWords: string;
  rows: { file: string; dest: string }[];
  safety: SafetyLine;
  setupInBuilder?: boolean;
  isOnce?: boolean; // It shall run, and not be kept.
  alsoIn?: string[]; // Further folders in which its files lie.
  error?: string;
}

export interface Payloads {
  text: string;
  steps: Steps;
  plan: PlanCard;
  rename: RenameCard;
  question: Question;
  safety: Safety;
  alternatives: Alternatives;
  undoList: UndoList;
  undoResult: UndoResult;
  files: FoundFile[];
  rule: RuleCard;
  error: { text: string; retry?: boolean };
}

export type BlockKind = keyof Payloads;

// The payload is named after the kind: { kind: "plan", plan: {…} }
export type NewBlock = {
  [Kind in BlockKind]: { kind: Kind; tone?: "note" } & { [Name in Kind]: Payloads[Kind] };
}[BlockKind];

export type ChatBlock = NewBlock & { id: string };

// The card of any of the five kinds of plan.
export function cardOf(block: ChatBlock | undefined): PlanCard | RenameCard | undefined {
  return block?.kind === "plan" ? block.plan : block?.kind === "rename" ? block.rename : undefined;
}

// Files of some kind are gathered in one folder, and nobody wants to get rid of them.
export function isGathering({ request }: Pick<PlanContent, "request">): boolean {
  return request.setAside !== undefined && !request.setAside.unwanted;
}

// Copies that a sort sets aside do move.
export function onlyRenames({ counts, request }: Pick<PlanContent, "counts" | "request">): boolean {
  return counts.moving === 0 && Boolean(counts.onlyRenamed) && !request.options.duplicates;
}

export function planKindOf({ request }: PlanContent): Exclude<PlanKind, "rename"> {
  if (request.moves) return "moves";
  return request.duplicates ? "duplicates" : request.setAside ? "setAside" : "sort";
}
