// The person's team in the settings, and what goes wrong when the service is asked about teams.
export default {
  "onlyHere.account": "Your rules reach your other computers only through a shared service.",
  "onlyHere.team":
    "Your colleagues can only join a team on a shared service, which their computers can reach, too.",
  "onlyHere.refer":
    "Inviting people needs a shared service. Nobody else can sign up at the one that runs on this computer.",
  "onlyHere.rules":
    "Exchanging rules with other people needs a shared service, which their computers can reach, too.",
  "onlyHere.assistants":
    "ChatGPT and Claude call from the internet, and cannot reach a service that runs only on this computer.",
  "onlyHere.guide": "How to run a shared service",

  checkingTeams: "Checking your team...",
  errorLoadTeams: "Couldn't check which team you're in. Check your connection and try again.",
  retry: "Retry",
  existingHeading: "You're already on a team",
  existingText: "Your account is in the teams below. Pick the one to use on this computer.",
  useTeamButton: "Use this team",

  noTeamHeading: "You don't have a team yet",
  noTeamText:
    "A team shares what its members correct by hand in People & topics, and its owner can lock some settings for everybody. To join a team, ask its owner for an invitation link.",
  nameLabel: "Team name",
  namePlaceholder: "Harbor Studio",
  billingEmailLabel: "Billing email",
  create: "Create team",
  creating: "Creating...",
  errorNameEmailRequired: "Team name and billing email are required.",
  errorCreate: "Could not create team. Try again.",

  membership: "You are {role} of team {team}.",
  errorLoadRoster: "Could not load team roster.",
  "column.email": "Email",
  "column.role": "Role",
  "column.status": "Status",
  "column.joined": "Joined",
  you: "(you)",
  "role.owner": "owner",
  "role.admin": "admin",
  "role.member": "member",
  "status.active": "active",
  "status.pending": "pending",
  "status.suspended": "suspended",
  inviteHeading: "Nobody else is here yet",
  inviteFromConsole: "Invite teammates from the admin console.",
  openConsole: "Open admin console",
  manage: "Manage team",
  teamId: "Team ID",
  copyTeamId: "Copy team ID",
  copied: "Copied!",
  sharedNote:
    'What you correct in People & topics while you work in this team goes to all its members, with "Sync now" under Account. What you correct in your personal account or in another team doesn\'t, nor do your files and rules. And what you have corrected in your personal account stays for you as you wrote it, whatever colleagues call it.',
  policyNote: "Some settings on this page are managed by your team policy. Locked items show a lock icon.",
  switchLeaveNote:
    "The menu in the title bar changes between your teams and your personal account. To leave this team for good, ask its owner.",

  "client.failed": "Request failed ({status})",
  "client.signIn": "Authentication required",
  "client.signInToCreate": "You must be signed in to create a team.",
  "client.expiredCreate": "Your session has expired. Sign in again to create a team.",
  "client.invalid": "Invalid team details. Check the team name and billing email.",
  "client.exists": "A team with that name or billing email already exists.",
  "client.notMember": "Not a member of this team",
  "client.notMemberOfThat": "Not a member of that team.",
  "client.notFound": "Team not found",
  "client.faultCreate": "The server hit an error creating the team. Try again in a moment.",
  "client.faultList": "The server hit an error loading your teams. Try again in a moment.",
  "client.faultLoad": "The server hit an error loading the team. Try again in a moment.",
  "client.faultSwitch": "The server hit an error switching teams. Try again in a moment.",
  "client.malformedTeam": "Malformed team response",
  "client.malformedTeams": "Malformed teams response",
  "client.malformedSwitch": "Malformed switch-team response",
};
