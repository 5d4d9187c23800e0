// What the list of recent sorts says of each.
import { ageOf } from "../../../lib/age";
import { thisMinute } from "../../../state/now";
import { t } from "../../../text/language.svelte";
import type { Job } from "./driveCalls";

const kAges = {
  seconds: "integrations.justNow",
  minutes: "integrations.minutesAgo",
  hours: "integrations.hoursAgo",
  days: "integrations.daysAgo",
} as const;

export const isPartlyUndone = (job: Job) => job.status === "undo_partial" || job.undo_retryable;

export function summaryOf(job: Job, now = thisMinute()): string {
  const moved = job.moved === undefined ? job.status : t("integrations.movedFiles", { count: job.moved });
  return `${moved} · ${stateOf(job, now)}`;
}

function stateOf(job: Job, now: number): string {
  if (isPartlyUndone(job)) return t("uiux.integrations.driveUndoPartial");
  if (job.status === "undone") return t("integrations.undoneRelative", { time: ago(job.undone_at, now) });
  if (!job.applied_at) return ago(job.created_at, now);
  const applied = t("integrations.appliedRelative", { time: ago(job.applied_at, now) });
  return job.status === "partial" ? `${applied} · ${t("drive.unfinished")}` : applied;
}

function ago(time: string | null, now: number): string {
  const age = ageOf(time ?? "", now, Math.round);
  return age ? t(kAges[age.unit], { count: age.count }) : "";
}
