// Reads a drawn plan (SortPreviewTree) as a person would, for every page that shows one.
import type { Locator } from "playwright-core";
import { unnumbered } from "./disk";
import type { Announced } from "./walkedPage";

export interface DrawnRow {
  file: string; // Below the sorted folder.
  target: string; // Too, with the file's name.
  isTicked: boolean;
}

// Opens all its folders for that. The window must be high enough for all rows.
export function readPlanTree(tree: Locator): Promise<DrawnRow[]> {
  return tree.evaluate(async (tree) => {
    const painted = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    const closed = () => tree.querySelector<HTMLElement>('[role=treeitem][aria-expanded="false"]');
    for (await painted(); closed(); await painted()) closed()!.click();
    const way: string[] = [];
    return [...tree.querySelectorAll("[role=treeitem]")].flatMap((row) => {
      const text = (part: string) => row.querySelector(part)?.textContent.trim();
      way.length = Number(row.ariaLevel) - 1;
      if (row.ariaExpanded) {
        way.push(text(".name")!);
        return [];
      }
      // A copy is shown by its name, with its path behind it.
      const hasPath = way[0] === "_Duplicates" && row.querySelectorAll(".reason").length > 1;
      const file = text(hasPath ? ".reason" : ".name")!;
      const name = text(".new")?.replace("→ ", "") ?? file.split("/").at(-1);
      const target = [...way.filter((folder) => folder !== "(unsorted)"), name].join("/");
      return [{ file, target, isTicked: row.ariaChecked === "true" }];
    });
  });
}

// Ticked rows go where they are drawn, and nothing else moves. Only a file that is in no row can take a name unseen.
export function announcedBy(rows: DrawnRow[], folder: string, files: string[]): Announced {
  const drawn = new Map(rows.map((row) => [`${folder}/${row.file}`, row]));
  const unseen = new Set(files.filter((file) => !drawn.has(file)).map(unnumbered));
  return (from, to) => {
    const row = drawn.get(from);
    if (!row?.isTicked) return to === from;
    const target = `${folder}/${row.target}`;
    return to === target || (unseen.has(unnumbered(target)) && unnumbered(to) === unnumbered(target));
  };
}
