// One browser for the tests of a file, with a fresh profile for each test.
import { chromium, type Browser, type BrowserContextOptions } from "playwright-core";
import { afterAll, beforeAll, onTestFinished } from "vitest";

export function useBrowser() {
  let browser: Browser;
  beforeAll(async () => void (browser = await chromium.launch({ executablePath: "/usr/bin/chromium" })));
  afterAll(() => browser.close());

  return async (options: BrowserContextOptions = {}) => {
    const profile = await browser.newContext({ locale: "en-US", ...options });
    onTestFinished(() => profile.close());
    return profile;
  };
}
