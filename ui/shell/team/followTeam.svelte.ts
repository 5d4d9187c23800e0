// Keeps the team of the main window true: after each sign-in, and then every half minute, so that new locks
// arrive and a removed member is back in their personal account.
import { untrack } from "svelte";
import { auth } from "../../account/account.svelte";
import { resolveTeam } from "../../account/membership.svelte";

const kPause = 30_000; // ms

// For as long as the component lives that calls it.
export function followTeam() {
  // A service out of reach changes nothing, and is asked again.
  const look = () => void resolveTeam().catch(() => {});
  const person = $derived(auth.signInRequest ? null : auth.email);

  $effect(() => {
    if (!person) return;
    untrack(look);
    const timer = setInterval(look, kPause);
    return () => clearInterval(timer);
  });
}
