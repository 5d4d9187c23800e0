// How long ago something was; after a while, its day.
import type { Space } from "../../../generated/commands";
import { locale, t } from "../../../text/language.svelte";

const [kMinute, kHour, kDay, kWeek, kMonth] = [60, 3_600, 86_400, 604_800, 2_592_000]; // Seconds.

export function spaceTimeAgo({ dateCreated: then }: Space, now = Date.now()): string {
  const seconds = Math.max(now / 1000 - then, 0);
  const inUnits = (unit: number) => ({ count: Math.floor(seconds / unit) });
  if (seconds < kMinute) return t("files.timeJustNow");
  if (seconds < kHour) return t("spaces.timeAgo.minutes", inUnits(kMinute));
  if (seconds < kDay) return t("spaces.timeAgo.hours", inUnits(kHour));
  if (seconds < kWeek) return t("spaces.timeAgo.days", inUnits(kDay));
  return new Date(then * 1000).toLocaleDateString(locale.current);
}

// The short form, of an ISO time.
export function ageText(time: string, now = Date.now()): string {
  const seconds = (now - Date.parse(time)) / 1000;
  if (Number.isNaN(seconds)) return time;
  const inUnits = (unit: number) => ({ count: Math.floor(seconds / unit) });
  if (seconds < kMinute) return t("files.timeJustNow");
  if (seconds < kHour) return t("files.timeMinutesAgo", inUnits(kMinute));
  if (seconds < kDay) return t("files.timeHoursAgo", inUnits(kHour));
  if (seconds < kWeek) return t("files.timeDaysAgo", inUnits(kDay));
  if (seconds < kMonth) return t("files.timeWeeksAgo", inUnits(kWeek));
  return new Date(time).toLocaleDateString(locale.current, { dateStyle: "medium" });
}
