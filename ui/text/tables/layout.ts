// The frame around every page.
import type { Texts } from "../form/texts";

export default {
  navHome: { en: "Home" },
  navIntegrations: { en: "Integrations" },
  navRefer: { en: "Refer" },
  navSort: { en: "Sort" },
  search: { en: "Search" },
  pageSettings: { en: "Settings" },
  mainNavigation: { en: "Main" },
  collapseSidebar: { en: "Collapse sidebar" },
  expandSidebar: { en: "Expand sidebar" },
  account: { en: "Account" },
  loading: { en: "Quorva is starting" },
  indexingProgress: { en: "Indexing {current}/{total}: {file}" },
  aiLabel: { en: "AI: {label}" },
  tokensPerSec: { en: "{rate} tok/s" },
  whatIsThisPage: { en: "What is this page?" },
  feedback: { en: "Feedback" },
  feedbackPicking: { en: "Pick something…" },
  signInToApply: { en: "Create your account to keep organizing." },
  sessionExpired: { en: "Your session expired. Please sign in again to continue." },
  notFound: { en: "This page doesn't exist." },
} satisfies Texts;
