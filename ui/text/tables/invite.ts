// Accepting an invitation to a team.
import type { Texts } from "../form/texts";

export default {
  loading: { en: "Loading invite..." },
  unavailable: { en: "Invite unavailable" },
  invalidOrExpired: { en: "This invite is invalid or has expired." },
  malformed: { en: "Malformed invite response" },
  otherService: {
    en: "This Quorva uses its own service, on this computer. If the invite is from a shared service, open its link in your browser again and follow the first step there.",
  },
  openHome: { en: "Open Quorva home" },
  alreadyAcceptedTitle: { en: "Already accepted" },
  alreadyAcceptedBody: { en: "This invite has already been accepted. Try signing in." },
  openSignIn: { en: "Open sign-in" },

  joinTitle: { en: "Join {team} on Quorva" },
  invitedBy: { en: "Invited by {inviter}, role: {role}" },
  aTeammate: { en: "a teammate" },
  whichPassword: {
    en: "If {email} already has an account here, enter that account's password. If not, choose one now.",
  },
  yourAddress: { en: "your address" },
  signsOut: { en: "Accepting signs {email} out on this computer." },
  passwordTooShort: { en: "Must be at least 8 characters." },
  accept: { en: "Accept invite" },
  accepting: { en: "Accepting..." },
  notNow: { en: "Not now" },
  welcomeTitle: { en: "Welcome to {team}!" },
  takingYouToQuorva: { en: "Taking you to Quorva..." },

  errorExpired: { en: "This invite has expired. Ask whoever invited you to send a new one." },
  errorAlreadyAccepted: { en: "This invite has already been accepted. Try signing in instead." },
  errorPassword: { en: "This address already has an account, and that is not its password." },
  errorTooMany: { en: "Too many attempts. Wait a few minutes and try again." },
  errorGeneric: { en: "Could not accept invite. Please try again." },
} satisfies Texts;
