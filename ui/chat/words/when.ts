// Moments in everyday words: "Today at 9:05 AM", "on Monday". What is today will be yesterday, so no text holds them:
// it has a mark there, which `inWords` replaces whenever the text is shown.
//
//   say(turn, t("chatHome.engine.find.lead.sort", { day: moment("day", move.createdAt) }));
//   <p>{inWords(text)}</p>
import { thisMinute } from "../../state/now";
import { locale } from "../../text/language.svelte";
import { t } from "./words";

const kForms = {
  time: (at: number, now: number) => (daysAgo(at, now) === 0 ? clockTime(at) : whenText("", at, now)), // "9:05 AM"
  when: (at: number, now: number) => whenText("", at, now), // "Yesterday at 9:05 AM"
  whenLower: (at: number, now: number) => whenText("Lower", at, now), // In the middle of a sentence.
  day: dayText, // "today", "on Monday"
  moment: momentText, // "at 9:05 AM", "on Monday at 9:05 AM"
};

export function moment(form: keyof typeof kForms, at: number): string {
  return `⟪${form} ${at}⟫`;
}

export function inWords(text: string): string {
  return text.replace(/⟪(\w+) (\d+)⟫/g, (mark, form, at) => {
    return Object.hasOwn(kForms, form) ? kForms[form as keyof typeof kForms](Number(at), thisMinute()) : mark;
  });
}

export function daysAgo(at: number, now: number): number {
  const midnight = (time: number) => new Date(time).setHours(0, 0, 0, 0);
  return Math.round((midnight(now) - midnight(at)) / 86_400_000); // Rounded: not every day has 24 hours.
}

function whenText(form: "" | "Lower", at: number, now: number): string {
  const { kind, day } = dayOf(at, now);
  if (kind === "otherYear") return day;
  const key = kind === "today" || kind === "yesterday" ? (`${kind}${form}` as const) : kind;
  return t(`chatHome.engine.when.${key}`, { time: clockTime(at), day, date: day });
}

function dayText(at: number, now: number): string {
  const { kind, day } = dayOf(at, now);
  return t(`chatHome.engine.day.${kind === "otherYear" ? "date" : kind}`, { day });
}

function momentText(at: number, now: number): string {
  const { kind, day } = dayOf(at, now);
  return t(`chatHome.engine.moment.${kind === "otherYear" ? "date" : kind}`, { day, time: clockTime(at) });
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

function clockTime(at: number): string {
  return format(at, { timeStyle: "short" });
}

function format(at: number, options: Intl.DateTimeFormatOptions): string {
  return new Intl.DateTimeFormat(locale.current, options).format(at).replace(/[\u202f\u00a0]/g, " ");
}
