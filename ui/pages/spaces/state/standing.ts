// What a Space does at present, in one word. "On" is said only of a folder that is really watched.
import type { Space } from "../../../generated/commands";

export type Standing =
  | "paused"
  | "unwatched" // It should be watched, and is not.
  | "indexing"
  | "filing" // Rules run on new files, but none is read.
  | "idle";

export function standingOf(space: Space, isUnwatched: boolean, readsContents: boolean): Standing {
  if (space.paused) return "paused";
  if (isUnwatched) return "unwatched";
  if (space.kgIngest && readsContents) return "indexing";
  return space.autoRunOnChange ? "filing" : "idle";
}
