// "2 files" and "1 folder", of what was moved or put back. The core counts each whole folder among the files.
import { list, t } from "../text/language.svelte";

export function countThings(all: number, folders = 0): string[] {
  const files = Math.max(0, all - folders);
  return [
    ...(files > 0 || folders === 0 ? [t("history.fileCount", { count: files })] : []),
    ...(folders > 0 ? [t("chatHome.engine.count.folders", { count: folders })] : []),
  ];
}

// For a sentence about them.
export const thingsOf = (all: number, folders?: number) => ({
  count: all,
  things: list(countThings(all, folders)),
});
