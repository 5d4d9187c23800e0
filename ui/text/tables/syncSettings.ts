// The sync block in the account section of the settings.
import type { Texts } from "../form/texts";

export default {
  title: { en: "Sync" },
  description: {
    en: "Keeps your rules in your account, so that each computer that signs in to it has the same ones. Your files are never sent.",
  },
  when: { en: "When would I use this?" },
  help: {
    en: "Rules sync by themselves when Quorva starts and when you open Rules. Press Sync now to send or fetch a change at once.\n\nIn a team, and only then, Sync now also shares the entries that you edit by hand in People & topics, with their details, and brings those of your colleagues. All other entries stay here.",
  },
  signIn: { en: "Sign in to sync with your account." },
  needsAttention: { en: "Sync needs attention" },
  checking: { en: "Checking sync status…" },
  pending: { en: "Rules waiting to sync: {count}" },
  noPending: { en: "No rules waiting to sync" },
  lastActivity: { en: "Last sync activity:" },
  noActivity: { en: "No activity yet" },
  retry: { en: "Retry sync" },
  nothingLost: { en: "Your changes are safe on this computer." },
  viewActivity: { en: "View sync activity" },
  activity: { en: "Sync activity" },
  activityDescription: {
    en: "Changes recorded on this computer, and rules that could not be sent. A recorded change may not have reached your team yet.",
  },
  graphChanges: { en: "Knowledge changes recorded" },
  recorded: { en: "Recorded" },
} satisfies Texts;
