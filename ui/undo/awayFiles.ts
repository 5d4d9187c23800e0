// Where the files lie that an undo is about. Those that the person has taken home have no way to go.
import type { PreflightEntry, PreflightResult } from "../generated/commands";

export function placeOf({ actualLocation, recordedTarget }: PreflightEntry): string {
  return actualLocation ?? recordedTarget;
}

export function awayOf({ operations }: Pick<PreflightResult, "operations">): PreflightEntry[] {
  return operations.filter((file) => placeOf(file) !== file.undoDestination);
}
