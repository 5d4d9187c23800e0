import { existsSync } from "node:fs";
import { expect } from "vitest";
import type { WalkedPage } from "../walkedPage";
import { byRule } from "./rules";

export default {
  path: "/automations/create",
  address: () => "/automations/create?edit=Texts&review=true",
  complains: /^Failed to load rule: Rule not found: Texts/, // The walk may have deleted it.
  words: [".txt", ".pdf", "Kept"],
  likes: /^(Browse|Preview rule|Or build manually)$/,
  avoids: /^Save (Rule|Changes)$/, // The stage after it runs a rule that it does not show.

  async announced(scene) {
    const { page } = scene;
    const folder = await page.locator("#test-folder").getAttribute("title");
    const fields = await page.getByLabel("Destination folder").all();
    const destinations = await Promise.all(fields.map((field) => field.inputValue()));
    return byRule(scene, (path) => path.startsWith(`${folder}/`), destinations.join());
  },

  // The preview speaks of files that are there.
  async check({ page }) {
    const files = await page
      .locator(".files th[title]")
      .evaluateAll((cells) => cells.map((cell) => cell.getAttribute("title")!));
    expect(
      files.filter((file) => !existsSync(file)),
      "files of the preview that are gone",
    ).toEqual([]);
  },
} satisfies WalkedPage;
