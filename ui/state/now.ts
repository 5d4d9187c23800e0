// The time, for what tells an age or shows a running clock: whatever reads it is drawn anew as time goes on. A window
// may stay open for days.
import { createSubscriber } from "svelte/reactivity";

function every(pause: number) {
  const follow = createSubscriber((update) => {
    const timer = setInterval(update, pause);
    return () => clearInterval(timer);
  });
  return () => {
    follow();
    return Date.now();
  };
}

export const now = every(1_000);
export const thisMinute = every(60_000);
