// What the check before an undo has found, and what the person decides about it.
import type { ConflictResolution, PreflightEntry, PreflightResult } from "../../generated/commands";
import { folderOf, nameOf } from "../../lib/paths";
import { awayOf } from "../../undo/awayFiles";

export type Action = ConflictResolution["action"];
export type Choices = Readonly<Record<string, Action>>; // By the id of their operation.

// Nobody has to decide: conflicts are skipped, and what a later sort has moved on comes back.
export function defaultChoices({ operations }: PreflightResult): Choices {
  const actions: Record<string, Action> = { conflict: "skip", moved_by_later_sort: "revert" };
  return Object.fromEntries(
    operations.flatMap(({ operationId, status, waitsFor }) => {
      const action = waitsFor ? undefined : actions[status];
      return action ? [[operationId, action]] : [];
    }),
  );
}

export const asksAnything = (check: PreflightResult) => Object.keys(defaultChoices(check)).length > 0;

export function chooseFor(choices: Choices, entries: PreflightEntry[], action: Action): Choices {
  return { ...choices, ...Object.fromEntries(entries.map(({ operationId }) => [operationId, action])) };
}

export function toResolutions(choices: Choices): ConflictResolution[] {
  return Object.entries(choices).map(([operationId, action]) => ({ operationId, action }));
}

export function countRestorable(check: PreflightResult, choices: Choices): number {
  return awayOf(check).filter(({ operationId, status, waitsFor }) => {
    return (waitsFor || status !== "missing") && choices[waitsFor ?? operationId] !== "skip";
  }).length;
}

// Where several files had one name, with the folder and the name that each had got: "2024/scan (1).pdf".
export function namesOf(entries: readonly PreflightEntry[]): string[] {
  const counts = new Map<string, number>();
  for (const { fileName } of entries) counts.set(fileName, (counts.get(fileName) ?? 0) + 1);
  return entries.map(({ fileName, recordedTarget }) =>
    counts.get(fileName) === 1 ? fileName : `${nameOf(folderOf(recordedTarget))}/${nameOf(recordedTarget)}`,
  );
}

export function groupEntries({ operations }: PreflightResult) {
  const having = (status: string) => operations.filter((entry) => entry.status === status);
  const missing = (reason?: PreflightEntry["missingReason"]) =>
    having("missing").filter(({ missingReason }) => missingReason === reason);
  return {
    missing: missing(),
    elsewhere: missing("found_elsewhere"),
    deletedCopies: missing("deleted_from_duplicates"),
    found: having("traced_and_found"),
    movedOn: having("moved_by_later_sort").filter(({ waitsFor }) => !waitsFor),
    modified: operations.filter(({ isModified }) => isModified),
    conflicts: having("conflict"),
  };
}
