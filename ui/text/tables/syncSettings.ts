// The sync block in the account section of the settings.
export default {
  title: "Sync",
  description:
    "Keeps your rules in your account, for each computer that can sign in to it. Your files are never sent.",
  when: "When would I use this?",
  help: "Rules sync by themselves when Quorva starts and when you open Rules. Press “Sync now” to send or fetch a change at once.\n\nIn a team, and only then, “Sync now” also shares the people and topics that you edited while working in it, with their details, and brings those of your colleagues. All others stay here.",
  signIn: "Sign in to sync with your account.",
  needsAttention: "Sync needs attention",
  checking: "Checking sync status…",
  pending: "Rules waiting to sync: {count}",
  noPending: "No rules waiting to sync",
  corrections: "Corrections waiting for your team: {count}",
  correctionsElsewhere: "Corrections waiting until you work in their team again: {count}",
  lastActivity: "Last sync activity: {when}",
  noActivity: "No activity yet",
  retry: "Retry sync",
  nothingLost: "Your changes are safe on this computer.",
  viewActivity: "View sync activity",
  activity: "Sync activity",
  activityDescription:
    "Changes recorded on this computer, and rules that could not be sent. A recorded change may not have reached your team yet.",
  graphChanges: "Recorded changes to People & topics",
  recorded: "Recorded",
};
