import { existsSync } from "node:fs";
import type { Page } from "playwright-core";
import { expect } from "vitest";
import type { WalkedPage } from "../walkedPage";

// Each file that is found lies where the page says, and is there once.
export async function checkFound(page: Page) {
  const paths = await page
    .locator(".lines .path")
    .evaluateAll((all) => all.map((path) => path.getAttribute("title")!));
  expect(
    paths.filter((path) => !existsSync(path)),
    "files that are found and gone",
  ).toEqual([]);
  expect(paths, "found files").toEqual([...new Set(paths)]);
}

export default {
  path: "/search",
  words: ["bill", "a", '"(* OR', "2024-03", "ann", "letters"],
  avoids: /^(Open|Show in folder) /, // They start other programs.

  // What is searched has been read.
  async prepare({ quorva, folders }) {
    for (const key of ["tos_accepted", "content_analysis_enabled"])
      await quorva.call("save_setting", { key, value: "true" });
    for (const directory of folders) await quorva.call("ingest_directory", { directory, deviceId: "d" });
  },

  check: ({ page }) => checkFound(page),
} satisfies WalkedPage;
