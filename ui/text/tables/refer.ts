// The link with which somebody recommends Quorva.
import type { Texts } from "../form/texts";

export default {
  title: { en: "Refer a colleague" },
  subtitle: { en: "Your link leads to the page on which they make their own account." },
  helpContext: { en: "How do referrals work?" },
  linkLabel: { en: "Your referral link" },
  copy: { en: "Copy" },
  copied: { en: "Copied" },
  linkCopied: { en: "Referral link copied" },
  copyError: { en: "Could not copy. Select the link and copy manually." },
  shareByEmail: { en: "Share by email" },
  emailSubject: { en: "Thought you might like Quorva" },
  emailBody: {
    en: "I use Quorva to keep my files in order, and thought you might like it too. You can make an account here: {url}",
  },
  statInvited: { en: "Invited" },
  signUpClosed: {
    en: "This service takes new accounts by invitation only, so your link won't work until whoever runs it opens sign-up. An invitation to a team always works.",
  },
  loadError: { en: "Could not load your referral details." },
  tryAgain: { en: "Try again" },
} satisfies Texts;
