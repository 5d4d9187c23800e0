// The menu of teams in the title bar.
export default {
  tooltip: "The team that you work in",
  personal: "Personal",
  personalAccount: "Personal account",
  personalRole: "Your corrections go to nobody",
  loading: "Loading teams...",
  noTeams: "No teams yet",
  noTeamsHint: "Create one in Settings.",
  manageTeam: "Manage team",
  retry: "Retry",
  errorLoad: "Failed to load teams",
  errorSwitch: "Failed to switch teams",
};
