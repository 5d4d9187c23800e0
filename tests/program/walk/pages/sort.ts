import { expect } from "vitest";
import { announcedBy, readPlanTree } from "../planTree";
import type { WalkedPage } from "../walkedPage";

export default {
  path: "/sort",
  address: ({ folder }) => `/sort?folder=${folder}`,
  words: ["Sort by date", "Sort by file type", "Papers", "Papers/2026", "Documents"],
  likes:
    /^(Preview changes|Drop a folder|Done|Include subfolders|Set aside dup|Merge similar|Undo in|Sort more)| file$/i,

  async announced({ page, folders }) {
    // Whoever picks something to give feedback about cannot open a tab meanwhile.
    if (await page.getByText("Click anything to give feedback").count()) await page.keyboard.press("Escape");
    const openTab = (name: string) => page.locator("[role=tab]", { hasText: name }).dispatchEvent("click");
    const treeOfTab = async (name: string) => {
      await openTab(name);
      const tree = page.locator("[role=tabpanel]:not([hidden]) [role=tree]");
      return (await tree.count()) ? readPlanTree(tree) : [];
    };
    const shownName = await page.locator("main section.card strong").first().innerText();
    const folder = folders.find((path) => path.endsWith(`/${shownName.trim()}`))!;
    const copies = (await treeOfTab("Duplicates")).filter(({ isTicked }) => isTicked);
    await openTab("Merges");
    const merged = await page.locator("[role=tabpanel] .chip > span:not(.icon)").allInnerTexts();
    const rows = await treeOfTab("Results");

    const ticked = rows.filter(({ isTicked }) => isTicked).length;
    expect(await page.locator("main").innerText()).toContain(
      `${ticked} of ${rows.length} files will be moved`,
    );

    const isPlanned = announcedBy(rows, folder);
    const isCopy = (path: string) => copies.some(({ file }) => path === `${folder}/${file}`);
    const isMerged = (path: string) => merged.some((name) => path.startsWith(`${folder}/${name.trim()}/`));
    return (from, to) => {
      if (isCopy(from)) return to.startsWith(`${folder}/_Duplicates/`);
      return isPlanned(from, to) || (isMerged(from) && isMerged(to));
    };
  },

  keeps: async (page) => {
    if (await page.getByText("Sort More Files").count()) return undefined; // Its result has been seen.
    return page
      .locator("main :is(h1, section.card strong, textarea)")
      .evaluateAll((all) =>
        all.map((part) => (part as HTMLTextAreaElement).value ?? part.textContent.trim()),
      );
  },
} satisfies WalkedPage;
