// Reads a drawn plan (SortPreviewTree) as a person would, for every page that shows one.
import type { Locator } from "playwright-core";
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
    while (tree.ariaBusy === "true") await painted(); // The core is asked for the final names.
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

// Ticked rows go where they are drawn, and nothing else moves.
export function announcedBy(rows: DrawnRow[], folder: string): Announced {
  const drawn = new Map(rows.map((row) => [`${folder}/${row.file}`, row]));
  return (from, to) => {
    const row = drawn.get(from);
    return to === (row?.isTicked ? `${folder}/${row.target}` : from);
  };
}
