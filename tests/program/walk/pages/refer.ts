import { expect } from "vitest";
import { serviceOf } from "../../quorva";
import type { WalkedPage } from "../walkedPage";

export default {
  path: "/refer",

  async check({ page, quorva }) {
    expect(await page.locator("#referral-link").inputValue()).toMatch(await serviceOf(quorva));
  },

  keeps: (page) => page.locator("#referral-link").inputValue(),
} satisfies WalkedPage;
