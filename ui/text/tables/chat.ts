// The assistant's panel, and feedback.
import type { Texts } from "../form/texts";

export default {
  title: { en: "Quorva Assistant" },
  newChat: { en: "New chat" },
  close: { en: "Close" },
  send: { en: "Send" },
  typing: { en: "The assistant is writing" },
  welcomeOnPagePrefix: { en: "You’re on" },
  welcomeOnPageSuffix: { en: ". Ask me anything about this page, or about Quorva." },
  inputPlaceholder: { en: "Ask a question…" },
  notAuthenticated: { en: "Not authenticated. Please sign in." },
  errorPrefix: { en: "Sorry, something went wrong: {error}" },

  "rating.helpful": { en: "Helpful" },
  "rating.notHelpful": { en: "Not helpful" },
  "rating.why": { en: "What went wrong?" },
  "rating.inaccurate": { en: "Inaccurate" },
  "rating.didnt-answer": { en: "Didn't answer" },
  "rating.too-pushy": { en: "Too pushy" },
  "rating.thanks": { en: "Thanks for the feedback." },

  feedbackTitle: { en: "Feedback" },
  feedbackHint: { en: "Click anything to give feedback about it · Esc to cancel" },
  feedbackOpener: { en: "You picked “{label}” on {page}. What would you like to say about it?" },
  feedbackOpenerNoLabel: { en: "You picked {label} on {page}. What would you like to say about it?" },
  feedbackPlaceholder: { en: "What works, and what doesn’t?" },
  feedbackDone: { en: "Thanks, sent to the team." },
  feedbackDoneHere: { en: "Saved on this computer." },
  feedbackClosed: { en: "This feedback session is closed. Start a new chat to send more." },
  feedbackSignIn: { en: "Please sign in to send feedback." },
  feedbackTooMany: { en: "Too many requests. Please wait a moment and try again." },
  feedbackNotStarted: { en: "Could not start feedback" },
  feedbackNotSent: { en: "Could not send feedback" },
  feedbackNoId: { en: "Feedback session id missing from response" },
} satisfies Texts;
