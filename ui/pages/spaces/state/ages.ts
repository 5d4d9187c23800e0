// How long ago something was; after a while, its day.
import type { Space } from "../../../generated/commands";
import { ageOf } from "../../../lib/age";
import { thisMinute } from "../../../state/now";
import { locale, t } from "../../../text/language.svelte";

const kTexts = {
  seconds: "files.timeJustNow",
  minutes: "spaces.timeAgo.minutes",
  hours: "spaces.timeAgo.hours",
  days: "spaces.timeAgo.days",
} as const;

const kShortTexts = {
  seconds: "files.timeJustNow",
  minutes: "files.timeMinutesAgo",
  hours: "files.timeHoursAgo",
  days: "files.timeDaysAgo",
} as const;

export function spaceTimeAgo({ dateCreated }: Space, now = thisMinute()): string {
  const then = dateCreated * 1000;
  const age = ageOf(then, now);
  if (!age || (age.unit === "days" && age.count >= 7))
    return new Date(then).toLocaleDateString(locale.current);
  return t(kTexts[age.unit], { count: age.count });
}

// The short form, of an ISO time.
export function ageText(time: string, now = thisMinute()): string {
  const age = ageOf(time, now);
  if (!age) return time;
  if (age.unit !== "days" || age.count < 7) return t(kShortTexts[age.unit], { count: age.count });
  if (age.count < 30) return t("files.timeWeeksAgo", { count: Math.floor(age.count / 7) });
  return new Date(time).toLocaleDateString(locale.current, { dateStyle: "medium" });
}
