import { ageOf } from "../../../lib/age";
import { thisMinute } from "../../../state/now";
import { t } from "../../../text/language.svelte";

const kTexts = {
  seconds: "history.justNow",
  minutes: "automations.minAgo",
  hours: "automations.hoursAgo",
  days: "automations.daysAgo",
} as const;

export function lastRunText(time: string | null, now = thisMinute()): string {
  const age = ageOf(time ?? "", now);
  if (!age) return t("automations.never");
  return t(kTexts[age.unit], { count: age.count });
}
