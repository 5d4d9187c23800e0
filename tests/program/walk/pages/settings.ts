import type { WalkedPage } from "../walkedPage";

export default {
  path: "/settings",
  words: ["sk-1", "llama3.2"],
  avoids: /^(Sign Out|Delete my account)$/i,
} satisfies WalkedPage;
