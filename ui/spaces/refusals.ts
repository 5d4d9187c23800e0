// Why a folder is not watched, as a text for the person. The core says it in English.
import { t } from "../text/language.svelte";
import type { TextKey } from "../text/tables";

const kReasons: [words: string, TextKey][] = [
  ["— it is the filesystem root.", "duplicates.error.protectedRoot"],
  ["— it is your home folder.", "duplicates.error.protectedHome"],
  ["— it is a system folder.", "duplicates.error.protectedSystem"],
  ["— it is a protected system folder.", "duplicates.error.protectedSystem"],
  ["— it is a system folder on a mounted volume.", "duplicates.error.protectedSystem"],
  ["— it is your personal app-data folder.", "duplicates.error.protectedAppData"],
  ["— it is a package or library folder.", "duplicates.error.protectedPackage"],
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
