import { existsSync } from "node:fs";
import { expect } from "vitest";
import type { WalkedPage } from "../walkedPage";

export default {
  path: "/entities",
  words: ["Ann", " ", "Kestrel Mining Ltd"],
  likes: /^(Person|Organization|List$|Graph$|View in graph)/,

  async check({ page, quorva }) {
    const shown = await page.locator("main [role=listitem] .name").allInnerTexts();
    const known = (await quorva.call("get_all_entities_cmd", {})).map(({ name }) => name);
    expect(known, "whom Quorva knows").toEqual(expect.arrayContaining(shown));
    const files = await page
      .locator("[aria-modal=true] .file")
      .evaluateAll((buttons) => buttons.map((button) => button.getAttribute("title")!));
    expect(
      files.filter((file) => !existsSync(file)),
      "files that mention it and are gone",
    ).toEqual([]);
  },
} satisfies WalkedPage;
