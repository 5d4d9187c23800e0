// What the five kinds of plan have in common. A plan never changes: another tick or option gives a new one.
import type { PlanRow } from "../../../plan/planTree";
import type {
  Applied,
  CardState,
  DateFormat,
  Folder,
  PlanContent,
  PlanKind,
  Question,
  RenameContent,
  OptionId,
} from "../../model/blocks";
import type { TurnContext } from "../../model/turn";
import type { Verdict } from "../../safety/verdicts";

export interface Plan {
  readonly kind: PlanKind;
  readonly folder: Folder;
  readonly scannedAt: number;
  readonly rows: readonly PlanRow[];
  readonly skipped: ReadonlySet<string>; // Keys of the rows that stay.
  readonly knownFolders: readonly string[];
  readonly leaving?: readonly string[]; // Of a sort: copies that are set aside before it begins.
  readonly verdict: Verdict;

  intro?(): string; // The sentence above the card, of a plan whose options change its numbers.
  content(): Omit<PlanContent, "safety"> | Omit<RenameContent, "safety">;
  withSkipped(keys: ReadonlySet<string>): Plan;
  without?(stayed: readonly string[]): Plan; // For the card, once the others have moved.
  withDateFormat?(format: DateFormat): Plan;
  // Looks at the folder again. Nothing when the turn has said why not; a Refusal is shown on the card.
  withOption?(
    turn: TurnContext,
    option: OptionId,
    on: boolean,
    isOverridden: boolean,
  ): Promise<Plan | undefined>;
  // What the person must still decide, after the safety check.
  nextQuestion?(consents: Consents): Promise<Confirmation | undefined>;
  apply(run: ApplyRun): Promise<Outcome>;
}

// What the person has agreed to. Any change of the card drops all of it.
export interface Consents {
  anyway?: boolean;
  unread?: boolean;
  backupMode?: "auto" | "force" | "skip";
}

export interface Confirmation {
  prompt: string;
  options: (Question["options"][number] & { gives?: Consents })[]; // One that gives nothing calls it off.
  track(choice: string): void;
}

export interface ApplyRun {
  turn: TurnContext;
  consents: Consents;
  showProgress(progress: CardState["progress"]): void;
}

// How an apply ended, by the status that its card takes.
export type Outcome =
  | {
      status: "applied";
      text: string;
      applied: Omit<Applied, "at">;
      reveal?: CardState["reveal"];
      stayed?: number; // Of the rows that the plan should have moved.
    }
  | { status: "ready"; text?: string; question?: Confirmation }
  | { status: "failed"; error: string }
  | { status: "stale"; text: string; mayHaveMoved?: boolean };

// A flow cannot go on. "retry" and "final" are shown as errors; "answer" is nobody's fault.
export class Refusal extends Error {
  constructor(
    text: string,
    readonly kind: "retry" | "final" | "answer" = "retry",
  ) {
    super(text);
  }
}

export function keptRows<Row extends PlanRow>(rows: readonly Row[], skipped: ReadonlySet<string>): Row[] {
  return rows.filter(({ sourcePath, file }) => !skipped.has(sourcePath ?? file));
}
