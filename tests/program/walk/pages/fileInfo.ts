import { existsSync, statSync } from "node:fs";
import { basename } from "node:path";
import { expect } from "vitest";
import type { WalkedPage } from "../walkedPage";
import { checkFound } from "./search";

export default {
  path: "/info",
  isWindow: true,
  address: ({ file }) => `/info?path=${encodeURIComponent(file)}`,

  async check({ page }) {
    await checkFound(page); // The files like it.
    const path = (await page.locator("h1").getAttribute("title"))!;
    const [name, facts] = await page.locator("header :is(h1, p)").allInnerTexts();
    expect(name).toBe(basename(path));
    const isUnreadable = (await page.getByRole("status").count()) > 0;
    expect(isUnreadable, `${path} cannot be read`).toBe(!existsSync(path));
    if (!isUnreadable) expect(facts).toContain(`${statSync(path).size} B · `);
  },
} satisfies WalkedPage;
