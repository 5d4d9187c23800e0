// How long ago something was, in the largest unit that it fills. Each place has its own words for that.
export interface Age {
  unit: "seconds" | "minutes" | "hours" | "days";
  count: number;
}

// Nothing for a time that is none. With Math.round, 90 minutes are 2 hours.
export function ageOf(time: string | number, now: number, round = Math.floor): Age | undefined {
  const seconds = round((now - new Date(time).getTime()) / 1000);
  if (Number.isNaN(seconds)) return undefined;
  if (seconds < 60) return { unit: "seconds", count: seconds };
  const minutes = round(seconds / 60);
  if (minutes < 60) return { unit: "minutes", count: minutes };
  const hours = round(minutes / 60);
  if (hours < 24) return { unit: "hours", count: hours };
  return { unit: "days", count: round(hours / 24) };
}
