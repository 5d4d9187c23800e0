// What the core says about a whole plan (its `message`), for the review screen to show above the results:
//
//   {#if planNote(plan.message)}<p role="note">{planNote(plan.message)}</p>{/if}
import { t } from "../text/language.svelte";
import { englishText, type TextKey } from "../text/tables";

const kNotes: TextKey[] = ["sort.preview.noModel", "sort.preview.modelStopped"];

// In the person's language. One that is not known here is shown as it comes.
export function planNote(message: string | null | undefined): string {
  const key = kNotes.find((key) => englishText(key) === message);
  return key ? t(key) : (message ?? "");
}
