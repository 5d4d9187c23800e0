import { expect } from "vitest";
import type { WalkedPage } from "../walkedPage";

export default {
  path: "/refer",

  // The service on this computer could welcome nobody else.
  async check({ page }) {
    await page.getByText("How to run a shared service").waitFor();
    expect(await page.locator("#referral-link").count()).toBe(0);
  },

  keeps: (page) => page.locator("main").innerText(),
} satisfies WalkedPage;
