// Somebody new makes an account: they start in Quorva's window, and go on in their browser.
import { spawnSync } from "node:child_process";
import type { Page } from "playwright-core";
import { kHost } from "./programs";
import { environmentOf, kEmail, kPassword } from "./quorva";

// The desktop starts Quorva with the link, and the one that runs takes it over.
export function followLink(home: string, link: string) {
  spawnSync(kHost, [link], { env: environmentOf(home) });
}

export async function fillIn(page: Page) {
  await page.getByLabel("Email").fill(kEmail);
  await page.getByLabel("Password").fill(kPassword);
}

// `openBrowser` shows the address that Quorva has opened.
export async function signUp(
  home: string,
  window: Page,
  openBrowser: () => Promise<Page>,
  { hasAgreed = false } = {},
) {
  if (!hasAgreed) await window.getByRole("checkbox").check();
  await window.getByRole("button", { name: "Sign up with email" }).click();
  await (await openBrowser()).close(); // By mistake.
  await window.getByRole("button", { name: "Open the page again" }).click();
  const browser = await openBrowser();
  await fillIn(browser);
  await browser.getByRole("button").click();
  const link = await browser.getByRole("link", { name: "Open Quorva" }).getAttribute("href");
  followLink(home, link!);
}
