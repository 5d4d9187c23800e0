// State that outlives the page which shows it: a plan, a conversation, a draft. This is the one way to make it.
//
//   const keptSort = kept(() => new Sort());   // At the top of a module.
//
//   const sort = keptSort.get();               // Anywhere. The same one as before, for the same person.
//   const next = keptSort.renew();             // The one before is forgotten.
//
// A `$derived` or `$effect` belongs to the component during whose start or effect it was made, and ends with it: from
// then on a `$derived` answers its last value for ever, without a word. So never store a plain `new Sort()` from a
// component in a module.
import { auth } from "../account/account.svelte";

export interface Kept<State> {
  get(): State;
  renew(): State;
}

// `make` runs when the state is first asked for, and again for each person who signs in. It may start effects; they
// run until the state is made anew.
export function kept<State>(make: () => State): Kept<State> {
  let current: { state: State; end: () => void; email: string | null } | undefined;

  function renew(): State {
    current?.end();
    current = { ...inOwnRoot(make), email: auth.email };
    return current.state;
  }

  return { get: () => (current?.email === auth.email ? current.state : renew()), renew };
}

function inOwnRoot<State>(make: () => State) {
  let state!: State;
  const end = $effect.root(() => {
    state = make();
  });
  return { state, end };
}
