import { ageOf } from "../../../lib/age";
import { t } from "../../../text/language.svelte";

const kTexts = {
  seconds: "history.justNow",
  minutes: "automations.minAgo",
  hours: "automations.hoursAgo",
  days: "automations.daysAgo",
} as const;

export function lastRunText(time: string | null, now = Date.now()): string {
  const age = ageOf(time ?? "", now);
  if (!age) return t("automations.never");
  return t(kTexts[age.unit], { count: age.count });
}
