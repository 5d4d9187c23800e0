import { isBack } from "../disk";
import { announcedBy, readPlanTree } from "../planTree";
import type { WalkedPage } from "../walkedPage";

export default {
  path: "/",
  words: [
    "sort my Downloads",
    "sort Documents and its subfolders",
    "sort my Downloads and set aside duplicates",
    "rename the files in my Downloads folder with the date",
    "undo that",
    "where is my May bill?",
  ],
  likes: /^(Send|Make a new plan|Review |Message Quorva|Tell Quorva)| file$/,
  avoids: /^(Open|Show in folder)\b(?! Activity| chat)/, // They start other programs.

  // Only one card waits at a time. Its own button, or the answer to a question below it, applies it.
  async announced({ page, button, folders, earlierPlaces }) {
    if (/^(Undo|Put|Try again|Move .*back)/.test(button))
      return (from, to) => from === to || isBack(to, earlierPlaces);

    const toggle = page.locator(".foot button[aria-expanded]:enabled");
    const card = page.getByRole("article").filter({ has: toggle });
    if ((await card.count()) === 0) return (from, to) => from === to;
    if ((await toggle.getAttribute("aria-expanded")) === "false") await toggle.dispatchEvent("click");
    await card.locator(".rows").evaluate((rows) => (rows.style.maxHeight = "none"));
    const rows = await readPlanTree(card.getByRole("tree"));

    const head = await card.locator(".chat-row-text").first().innerText();
    const folder = folders.find((path) => head.includes(path.split("/").at(-1)!))!;
    // A rename draws loose files below the name of the folder itself.
    const top = `${folder.split("/").at(-1)}/`;
    if (head.startsWith("Rename"))
      for (const row of rows) if (row.target.startsWith(top)) row.target = row.target.slice(top.length);
    const isPlanned = announcedBy(rows, folder);
    // Of the copies, the card only tells how many there are.
    const setsAside = await card.getByRole("switch", { name: /duplicate/i, checked: true }).count();
    const isCopy = (path: string) => setsAside > 0 && !rows.some(({ file }) => path === `${folder}/${file}`);
    return (from, to) => isPlanned(from, to) || (isCopy(from) && to.startsWith(`${folder}/_Duplicates/`));
  },

  // Of a conversation, all that was said, and how its plans stand.
  keeps: (page) => page.locator("main [role=log] :is(.bubble, .text, h2, .badge)").allInnerTexts(),
} satisfies WalkedPage;
