import { existsSync, readdirSync } from "node:fs";
import type { Locator } from "playwright-core";
import { expect } from "vitest";
import type { Quorva } from "../../quorva";
import { isBack } from "../disk";
import type { WalkedPage } from "../walkedPage";
import { byRule } from "./rules";

let core: Quorva;

const titlesOf = (elements: Locator) =>
  elements.evaluateAll((all) => all.map((element) => element.getAttribute("title")!));

export default {
  path: "/spaces",
  address: ({ folder }) => `/spaces?path=${encodeURIComponent(folder)}`,
  words: ["ann", "bill"],
  likes: /^(Contents|Revert to|Last activity$|Preview rules$)/,
  // The first let files move by themselves, also when an arrow key chooses them. The last gives a file up, as it says.
  avoids:
    /^(Manually|When I open this|When files are added|Run automatically|AI step$|Replace existing file)/,

  // The rules are those that the page of rules has prepared.
  async prepare({ quorva, folders }) {
    core = quorva;
    for (const folderPath of folders) {
      const name = folderPath.split("/").at(-1)!;
      await quorva.call("create_space", { name, folderPath, prompt: "", ruleIds: ["Texts"], kgIngest: true });
    }
  },

  async announced(scene) {
    const { page, button, earlierPlaces } = scene;
    if (button === "Confirm Revert") {
      const [file, place] = await page.locator("[aria-modal=true] dd").allTextContents();
      return (from, to) => (from === file ? to === place && isBack(to, earlierPlaces) : from === to);
    }
    // Without a question only the names of the rules are shown. Each stands for what that rule says now: the
    // walk may have edited it.
    const folder = await page.locator("main header p").innerText();
    const shown = await page.getByRole("tabpanel").locator("li, [role=table]").allInnerTexts();
    const named = (await core.call("get_rules", {})).filter(({ name }) => shown.join().includes(name.trim()));
    return byRule(scene, (path) => path.startsWith(`${folder}/`), shown.join() + JSON.stringify(named));
  },

  async check({ page, quorva }) {
    const folder = await page.locator("main header p").innerText();
    if (!folder.startsWith("/")) {
      const listed = await titlesOf(page.locator("main .card-interactive [title]"));
      const spaces = await quorva.call("get_spaces", {});
      return expect(listed.sort()).toEqual(spaces.map(({ folderPath }) => folderPath).sort());
    }
    const [, ...way] = await page.locator("[role=tabpanel] nav.row button").allInnerTexts();
    const entries = page.locator("[role=tabpanel] .listing [role=listitem]");
    if ((await entries.count()) > 0) {
      const onDisk = readdirSync([folder, ...way].join("/")).filter((name) => !name.startsWith("."));
      expect((await entries.locator(".grow").allInnerTexts()).sort(), "the folder's files").toEqual(
        onDisk.sort(),
      );
    }
    const chosen = await titlesOf(page.locator("[role=tabpanel] .columns h2[title]"));
    expect(
      chosen.filter((path) => !existsSync(path)),
      "a file that is shown and gone",
    ).toEqual([]);
  },

  keeps: (page) => page.locator("main :is(h1, .card-interactive .title)").allInnerTexts(),
} satisfies WalkedPage;
