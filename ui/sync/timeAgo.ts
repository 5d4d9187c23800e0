import { ageOf } from "../lib/age";
import { thisMinute } from "../state/now";
import { t } from "../text/language.svelte";

const kTexts = {
  seconds: "syncStatus.secondsAgo",
  minutes: "syncStatus.minutesAgo",
  hours: "syncStatus.hoursAgo",
  days: "syncStatus.daysAgo",
} as const;

// How long ago a sync was, to the second at first: the person may just have pressed its button.
export function timeAgo(time: string | null, now = thisMinute()): string {
  if (!time) return t("syncStatus.never");
  const age = ageOf(time, now, Math.round);
  if (!age) return time;
  if (age.unit === "seconds" && age.count < 5) return t("syncStatus.justNow");
  return t(kTexts[age.unit], { count: age.count });
}
