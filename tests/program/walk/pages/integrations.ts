import type { WalkedPage } from "../walkedPage";

export default {
  path: "/integrations",
  words: ["drive", "Notion", " "],
  likes: /^(Request|Submit|Connect)/,
  keeps: (page) =>
    page.locator("main .cards li, main .mine li, main article h3, main article footer").allInnerTexts(),
} satisfies WalkedPage;
