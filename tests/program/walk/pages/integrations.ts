import type { WalkedPage } from "../walkedPage";

export default {
  path: "/integrations",
  words: ["drive", "Notion", " "],
  likes: /^(Request|Submit|Connect)/,
  // A search and the choice of what is installed end with the visit.
  async keeps(page) {
    const isWhole = await page.locator("main:has(input[type=search]:placeholder-shown)").count();
    const isAll = await page.getByRole("tab", { name: "All", selected: true }).count();
    if (!isWhole || !isAll) return undefined;
    return page
      .locator("main .cards li, main .mine li, main article h3, main article footer")
      .allInnerTexts();
  },
} satisfies WalkedPage;
