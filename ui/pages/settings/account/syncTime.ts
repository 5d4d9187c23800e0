import { locale, t } from "../../../text/language.svelte";

// "May 1, 2026, 12:05 PM"
export function syncTime(time: string | null): string {
  if (!time) return t("syncSettings.noActivity");
  const date = new Date(time);
  if (Number.isNaN(date.getTime())) return time;
  return date.toLocaleString(locale.current, { dateStyle: "medium", timeStyle: "short" });
}
