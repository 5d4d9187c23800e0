// What fits nowhere else: help badges, the assistant, locks of a team.
export default {
  "helpBadge.label": "What is this?",
  "chatFab.open": "Open chat assistant",
  "chatFab.close": "Close chat assistant",
  "policyLock.tooltip": "Locked by team admin. Contact your team owner to change this.",
  "policyLock.iconLabel": "Locked by team policy",
};
