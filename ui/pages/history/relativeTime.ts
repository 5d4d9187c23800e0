import { ageOf } from "../../lib/age";
import { thisMinute } from "../../state/now";
import { locale, t } from "../../text/language.svelte";

const kTexts = {
  seconds: "history.justNow",
  minutes: "history.minutesAgo",
  hours: "history.hoursAgo",
  days: "history.daysAgo",
} as const;

// How long ago it was; after a week, the day.
export function relativeTime(time: string, now = thisMinute()): string {
  const age = ageOf(time, now);
  if (!age) return time;
  if (age.unit === "days" && age.count >= 7)
    return new Intl.DateTimeFormat(locale.current, { dateStyle: "short" }).format(new Date(time));
  return t(kTexts[age.unit], { count: age.count });
}
