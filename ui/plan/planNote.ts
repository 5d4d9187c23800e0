// What the core says about a whole plan (its `message`), for the review screen to show above the results, and why a
// file stays where it is:
//
//   {#if planNote(plan.message)}<p role="note">{planNote(plan.message)}</p>{/if}
import { t } from "../text/language.svelte";
import { planNotes } from "../text/planNotes";
import type { TextKey } from "../text/tables";

const kNotes = Object.entries(planNotes) as [TextKey, string][];

// In the person's language. One that is not known here is shown as it comes.
export function planNote(message: string | null | undefined): string {
  for (const [key, english] of message ? kNotes : []) {
    const [start, end] = english.split("{customer}") as [string, string?];
    if (message === start) return t(key);
    if (end && message!.startsWith(start) && message!.endsWith(end))
      return t(key, { customer: message!.slice(start.length, -end.length) });
  }
  return message ?? "";
}
