// Moments in everyday words: "Today at 9:05 AM", "on Monday".
import { locale } from "../../text/language.svelte";
import { t } from "./words";

export function clockTime(at: number): string {
  return format(at, { timeStyle: "short" });
}

// "Yesterday at 9:05 AM"; in the middle of a sentence `isLower`.
export function whenText(at: number, { isLower = false, now = Date.now() } = {}): string {
  const { kind, day } = dayOf(at, now);
  if (kind === "otherYear") return day;
  const key = isLower && (kind === "today" || kind === "yesterday") ? (`${kind}Lower` as const) : kind;
  return t(`chatHome.engine.when.${key}`, { time: clockTime(at), day, date: day });
}

// "today", "on Monday"
export function dayText(at: number, now = Date.now()): string {
  const { kind, day } = dayOf(at, now);
  return t(`chatHome.engine.day.${kind === "otherYear" ? "date" : kind}`, { day });
}

// The minute before something began: "at 9:04 AM", "on Monday at 9:04 AM"
export function momentBefore(start: number, now = Date.now()): string {
  const at = new Date(start - 60_000).setSeconds(0, 0);
  const { kind, day } = dayOf(at, now);
  return t(`chatHome.engine.moment.${kind === "otherYear" ? "date" : kind}`, { day, time: clockTime(at) });
}

export function daysAgo(at: number, now = Date.now()): number {
  const midnight = (time: number) => new Date(time).setHours(0, 0, 0, 0);
  return Math.round((midnight(now) - midnight(at)) / 86_400_000); // Rounded: not every day has 24 hours.
}

function dayOf(at: number, now: number) {
  const days = daysAgo(at, now);
  if (days <= 1) return { kind: days === 1 ? "yesterday" : "today", day: "" } as const;
  if (days < 7) return { kind: "weekday", day: format(at, { weekday: "long" }) } as const;
  const date = { month: "short", day: "numeric" } as const;
  if (new Date(at).getFullYear() === new Date(now).getFullYear()) {
    return { kind: "date", day: format(at, date) } as const;
  }
  return { kind: "otherYear", day: format(at, { ...date, year: "numeric" }) } as const;
}

function format(at: number, options: Intl.DateTimeFormatOptions): string {
  return new Intl.DateTimeFormat(locale.current, options).format(at).replace(/[\u202f\u00a0]/g, " ");
}
