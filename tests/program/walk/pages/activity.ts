import { existsSync } from "node:fs";
import { expect } from "vitest";
import { isBack } from "../disk";
import type { WalkedPage } from "../walkedPage";

export default {
  path: "/history",
  words: ["bill", "date"],
  likes: /^(Undo|Show or hide activity details)$/,
  avoids: /^Overwrite$/, // It gives a file up, as it says.

  // Files only go back to where they once lay, and only in the folder that the question names. A backup is copied.
  async announced({ page, button, folders, earlierPlaces }) {
    if (button === "Restore from backup") return (from, to) => from === to;
    const title = await page.locator("[aria-modal=true] h2").first().innerText();
    const named = folders.find((folder) => title.includes(folder.split("/").at(-1)!)) ?? "";
    return (from, to) => from === to || (from.startsWith(named) && isBack(to, earlierPlaces));
  },

  // What the search finds lies where it says, and what it misses is gone.
  async check({ page }) {
    const found = await page.locator("section.card > ul > li").evaluateAll((rows) =>
      rows.map((row) => ({
        path: row.querySelector(".path")!.textContent,
        badge: row.querySelector(".badge")?.textContent.trim() ?? "",
      })),
    );
    const told = found.filter(({ badge }) => badge !== "moved back");
    expect(told).toEqual(
      told.map(({ path }) => ({ path, badge: existsSync(path) ? "" : "not at this path" })),
    );
  },

  // A search and another order end with the visit.
  async keeps(page) {
    const isWhole = "main:has([type=search]:placeholder-shown):has([value=desc]:checked)";
    if (!(await page.locator(isWhole).count())) return undefined;
    return page.locator("main li.card .title").allInnerTexts();
  },
} satisfies WalkedPage;
