// Tells the pages of this window that a sync has ended, well or not. What they show may be old now:
//
//   onDestroy(onSyncCompleted(() => rules.load()));

const kEvent = "sync-completed";

export function sendSyncCompleted() {
  dispatchEvent(new Event(kEvent));
}

export function onSyncCompleted(listener: () => unknown): () => void {
  addEventListener(kEvent, listener);
  return () => removeEventListener(kEvent, listener);
}
