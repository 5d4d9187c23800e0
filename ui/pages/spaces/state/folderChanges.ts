// Hears that the watcher has done something in a Space, with a debounce: once when a burst is over, and every few
// seconds while one lasts.
import { listen } from "../../../bridge/bridge";

const kQuiet = 750; // ms
const kLongestWait = 3_000;
const kEvents = [
  "watcher-rules-ran",
  "watcher-file-indexed",
  "watcher-file-removed",
  "watcher-file-renamed",
] as const;

// The answer ends it.
export function onFolderChanges(spaceId: string, refresh: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let burstBegan: number | undefined;

  function endBurst() {
    burstBegan = undefined;
    refresh();
  }

  function hear({ payload }: { payload: { space_id: string } }) {
    if (payload.space_id !== spaceId) return;
    burstBegan ??= Date.now();
    clearTimeout(timer);
    timer = setTimeout(endBurst, Math.min(kQuiet, burstBegan + kLongestWait - Date.now()));
  }

  const listening = kEvents.map((event) => listen(event, hear));
  return () => {
    clearTimeout(timer);
    for (const release of listening) void release.then((end) => end());
  };
}
