// The time, for what shows an age or a running clock: whatever reads it is drawn anew each second.
import { createSubscriber } from "svelte/reactivity";

const everySecond = createSubscriber((update) => {
  const timer = setInterval(update, 1_000);
  return () => clearInterval(timer);
});

export function now(): number {
  everySecond();
  return Date.now();
}
