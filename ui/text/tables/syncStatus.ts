// The sync pill in the title bar.
import type { Texts } from "../form/texts";

export default {
  title: { en: "Sync status" },
  pill: { en: "Sync: {label}" },
  labelSync: { en: "Sync" },
  labelSyncing: { en: "Syncing…" },
  labelFailed: { en: "{count} failed" },
  labelPending: { en: "{count} pending" },
  labelSynced: { en: "Synced" },
  lastSync: { en: "Last sync" },
  pendingRules: { en: "Pending rules" },
  failedRules: { en: "Failed rules" },
  kgEvents: { en: "Knowledge changes" },
  lastFailure: { en: "Last failure {time}" },
  syncNow: { en: "Sync now" },
  syncing: { en: "Syncing…" },
  viewHistory: { en: "View sync activity" },
  never: { en: "Never" },
  justNow: { en: "just now" },
  secondsAgo: { en: "{count}s ago" },
  minutesAgo: { en: "{count} min ago" },
  "hoursAgo.one": { en: "{count} hour ago" },
  "hoursAgo.other": { en: "{count} hours ago" },
  "daysAgo.one": { en: "{count} day ago" },
  "daysAgo.other": { en: "{count} days ago" },
} satisfies Texts;
