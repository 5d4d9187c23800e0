import { locale, t } from "../../text/language.svelte";

// How long ago it was; after a week, the day.
export function relativeTime(time: string, now = Date.now()): string {
  const date = new Date(time);
  const seconds = Math.floor((now - date.getTime()) / 1000);
  if (Number.isNaN(seconds)) return time;
  if (seconds < 60) return t("history.justNow");
  if (seconds < 3_600) return t("history.minutesAgo", { count: Math.floor(seconds / 60) });
  if (seconds < 86_400) return t("history.hoursAgo", { count: Math.floor(seconds / 3_600) });
  if (seconds < 604_800) return t("history.daysAgo", { count: Math.floor(seconds / 86_400) });
  return new Intl.DateTimeFormat(locale.current, { dateStyle: "short" }).format(date);
}
