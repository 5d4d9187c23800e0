// The menu of teams in the title bar.
import type { Texts } from "../form/texts";

export default {
  tooltip: { en: "The team that you work in" },
  personal: { en: "Personal" },
  personalAccount: { en: "Personal account" },
  personalRole: { en: "No team's corrections or locks" },
  loading: { en: "Loading teams..." },
  noTeams: { en: "No teams yet" },
  noTeamsHint: { en: "Create one in Settings." },
  manageTeam: { en: "Manage team" },
  retry: { en: "Retry" },
  errorLoad: { en: "Failed to load teams" },
  errorSwitch: { en: "Failed to switch teams" },
} satisfies Texts;
