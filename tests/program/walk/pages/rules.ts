import { basename, dirname } from "node:path";
import { expect } from "vitest";
import { unnumbered } from "../disk";
import type { Announced, Scene, WalkedPage } from "../walkedPage";

// A file leaves only the folder that the page names, and only for a folder that the page names too.
export function byRule(
  { button, earlierPlaces }: Scene,
  isFolder: (path: string) => boolean,
  shown: string,
): Announced {
  const letters = (text: string) => text.replace(/\P{L}/gu, "");
  const isNamed = (to: string) => letters(shown).includes(letters(basename(dirname(to))));
  const hasLainAt = (place: string) => earlierPlaces(place).map(unnumbered).includes(unnumbered(place));
  if (button.startsWith("Undo")) return (from, to) => from === to || hasLainAt(to);
  return (from, to) => from === to || (isFolder(from) && isNamed(to));
}

export default {
  path: "/automations",
  likes: /^Run now$/,
  avoids: /^Use a saved rule/, // On the sort page the walk reads only plans.

  async prepare({ quorva }) {
    for (const [name, value] of Object.entries({ Texts: ".txt", Papers: ".pdf" })) {
      const conditions = { conditions: [{ field: "file.extension", comparator: "equals", value }] };
      const actions = [{ actionType: "MOVE", params: { destination: name } }];
      await quorva.call("create_rule", { rule: { id: name, name, enabled: true, conditions, actions } });
    }
  },

  async announced(scene) {
    const question = (await scene.page.locator("[aria-modal=true]").allInnerTexts()).join();
    const isFolder = (path: string) =>
      scene.folders.some(
        (folder) => path.startsWith(folder) && question.includes(`Run on ${basename(folder)}.`),
      );
    return byRule(scene, isFolder, (await scene.page.locator("main dl").allInnerTexts()).join());
  },

  async check({ page, quorva }) {
    const shown = await page.locator("main li.card:has([role=switch])").evaluateAll((cards) =>
      cards.map((card) => ({
        name: card.querySelector("h2")!.textContent.trim(),
        enabled: card.querySelector("[role=switch]")!.ariaChecked === "true",
      })),
    );
    if (shown.length === 0) return; // Another tab.
    const rules = await quorva.call("get_rules", {});
    expect(shown).toEqual(rules.map(({ name, enabled }) => ({ name: name.trim(), enabled })));
  },
} satisfies WalkedPage;
