import { t } from "../text/language.svelte";

// How long ago a sync was, to the second at first: the person may just have pressed its button.
export function timeAgo(time: string | null, now = Date.now()): string {
  if (!time) return t("syncStatus.never");
  const seconds = Math.round((now - Date.parse(time)) / 1000);
  if (Number.isNaN(seconds)) return time;
  if (seconds < 5) return t("syncStatus.justNow");
  if (seconds < 60) return t("syncStatus.secondsAgo", { count: seconds });
  const minutes = Math.round(seconds / 60);
  if (minutes < 60) return t("syncStatus.minutesAgo", { count: minutes });
  const hours = Math.round(minutes / 60);
  if (hours < 24) return t("syncStatus.hoursAgo", { count: hours });
  return t("syncStatus.daysAgo", { count: Math.round(hours / 24) });
}
