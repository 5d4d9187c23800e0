import { isBack } from "../disk";
import type { WalkedPage } from "../walkedPage";

export default {
  path: "/history",
  words: ["bill", "date"],
  likes: /^Undo$/,
  avoids: /^Overwrite$/, // It gives a file up, as it says.

  // Files only go back to where they once lay, and only in the folder that the question names. A backup is copied.
  async announced({ page, button, folders, earlierPlaces }) {
    if (button === "Restore from backup") return (from, to) => from === to;
    const title = await page.locator("[aria-modal=true] h2").first().innerText();
    const named = folders.find((folder) => title.includes(folder.split("/").at(-1)!)) ?? "";
    return (from, to) => from === to || (from.startsWith(named) && isBack(to, earlierPlaces));
  },
} satisfies WalkedPage;
