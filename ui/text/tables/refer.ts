// The link with which somebody recommends Quorva.
export default {
  title: "Refer a colleague",
  subtitle: "Your link leads to a page on which your colleague can create an account.",
  helpContext: "How do referrals work?",
  linkLabel: "Your referral link",
  copy: "Copy",
  copied: "Copied",
  linkCopied: "Referral link copied",
  copyError: "Could not copy. Select the link and copy manually.",
  shareByEmail: "Share by email",
  emailSubject: "Thought you might like Quorva",
  emailBody:
    "I use Quorva to keep my files in order, and thought you might like it too. You can make an account here: {url}",
  statInvited: "Invited",
  signUpClosed:
    "This service takes new accounts by invitation only, so your link won't work until whoever runs it opens sign-up. An invitation to a team always works.",
  loadError: "Could not load your referral details.",
  tryAgain: "Try again",
};
