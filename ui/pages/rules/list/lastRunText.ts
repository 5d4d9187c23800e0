import { t } from "../../../text/language.svelte";

export function lastRunText(time: string | null, now = Date.now()): string {
  const minutes = Math.max(0, Math.floor((now - Date.parse(time ?? "")) / 60_000));
  if (Number.isNaN(minutes)) return t("automations.never");
  if (minutes < 60) return t("automations.minAgo", { count: minutes });
  if (minutes < 24 * 60) return t("automations.hoursAgo", { count: Math.floor(minutes / 60) });
  return t("automations.daysAgo", { count: Math.floor(minutes / (24 * 60)) });
}
