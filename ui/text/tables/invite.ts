// Accepting an invitation to a team.
export default {
  loading: "Loading invite...",
  unavailable: "Invite unavailable",
  invalidOrExpired: "This invite is invalid or has expired.",
  malformed: "Malformed invite response",
  otherService:
    "This Quorva uses its own service, on this computer. If the invite is from a shared service, open its link in your browser again and follow the first step there.",
  openHome: "Open Quorva home",
  alreadyAcceptedTitle: "Already accepted",
  alreadyAcceptedBody: "This invite has already been accepted. Try signing in.",
  openSignIn: "Open sign-in",

  joinTitle: "Join {team} on Quorva",
  invitedBy: "Invited by {inviter}, role: {role}",
  aTeammate: "a teammate",
  whichPassword:
    "If {email} already has an account here, enter that account's password. If not, choose one now.",
  yourAddress: "your address",
  signsOut: "Accepting signs {email} out on this computer.",
  passwordTooShort: "Must be at least 8 characters.",
  accept: "Accept invite",
  accepting: "Accepting...",
  notNow: "Not now",
  welcomeTitle: "Welcome to {team}!",
  takingYouToQuorva: "Taking you to Quorva...",

  errorExpired: "This invite has expired. Ask whoever invited you to send a new one.",
  errorAlreadyAccepted: "This invite has already been accepted. Try signing in instead.",
  errorPassword: "This address already has an account, and that is not its password.",
  errorTooMany: "Too many attempts. Wait a few minutes and try again.",
  errorGeneric: "Could not accept invite. Please try again.",
};
