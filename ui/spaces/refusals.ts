// Why a folder is not watched, as a text for the person. The core says it in English.
import { kProtected } from "../plan/duplicates";
import { t } from "../text/language.svelte";
import type { TextKey } from "../text/tables";

const kReasons: [words: string, TextKey][] = [
  ...Object.entries(kProtected).map(([what, key]): [string, TextKey] => [`— it is ${what}.`, key]),
  [": it was moved or deleted, or its drive is not connected", "spaces.unwatched.gone"],
  [": its drive does not answer", "spaces.unwatched.silent"],
  [
    ": this computer allows no more watched folders (raise fs.inotify.max_user_watches)",
    "spaces.unwatched.tooMany",
  ],
];

export function whyNotWatched(error: string): string {
  const key = kReasons.find(([words]) => error.includes(words))?.[1];
  return key ? t(key) : error;
}
