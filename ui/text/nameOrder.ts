// The order of names in a list, as file managers have it: 2月 before 11月, and Chinese by its sound.
//
//   names.sort(nameOrder());
import type { Locale } from "./form/locales";
import { locale } from "./language.svelte";

const kCollators = new Map<Locale, Intl.Collator>(); // Each takes a while to build.

export function nameOrder(): (one: string, other: string) => number {
  const language = locale.current;
  let collator = kCollators.get(language);
  if (!collator) kCollators.set(language, (collator = new Intl.Collator(language, { numeric: true })));
  return collator.compare;
}
