// One browser for the tests of a file, with a fresh profile for each test.
import { mkdtempSync, rmSync } from "node:fs";
import { chromium, type Browser, type BrowserContextOptions } from "playwright-core";
import { afterAll, beforeAll, onTestFinished } from "vitest";

export function useBrowser() {
  const home = mkdtempSync("/tmp/quorva-browser-");
  let browser: Browser;
  beforeAll(async () => {
    browser = await chromium.launch({
      executablePath: "/usr/bin/chromium",
      env: { ...process.env, HOME: home },
    });
  });
  afterAll(async () => {
    await browser.close();
    rmSync(home, { recursive: true, force: true });
  });

  return async (options: BrowserContextOptions = {}) => {
    const profile = await browser.newContext({ locale: "en-US", ...options });
    onTestFinished(() => profile.close());
    return profile;
  };
}
