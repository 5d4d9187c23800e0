// The core repeats the whole plan in each "sort-progress" event only while it is short. Of a long one it sends
// the rows that changed; here they are joined, so that every page reads the whole `feed`.
import type { PlannedFile, SortProgress } from "../generated/commands";

// For one listener, from its first event on.
export function joinFeeds(): (progress: SortProgress) => SortProgress {
  const feeds = new Map<string, PlannedFile[]>(); // By task: two sorts may be planned at once.
  return ({ feedAt = 0, feedCut = Infinity, ...progress }) => {
    if (!progress.feed) return progress;
    const task = progress.taskId ?? "";
    const old = feeds.get(task) ?? [];
    const feed = old.slice(0, feedAt).concat(progress.feed, old.slice(feedAt + feedCut));
    feeds.set(task, feed);
    return { ...progress, feed };
  };
}
