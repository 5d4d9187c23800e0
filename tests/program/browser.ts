// One browser for the tests of a file, with a fresh profile for each test.
import { mkdtempSync, rmSync } from "node:fs";
import { chromium, type Browser, type BrowserContextOptions } from "playwright-core";
import { afterAll, beforeAll, onTestFinished } from "vitest";

const kWasHereBefore = `if (location.protocol === "http:") {
  localStorage.setItem("quorva_has_launched", "true");
  localStorage.setItem("quorva_source_asked", "1");
}`;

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

  // Only somebody new meets the first launch, and is asked how they found Quorva.
  return async ({ isNew = false, ...options }: BrowserContextOptions & { isNew?: boolean } = {}) => {
    const profile = await browser.newContext({ locale: "en-US", ...options });
    profile.setDefaultTimeout(120_000); // Below the test's own limit, so that whatever is waited for in vain is named.
    if (!isNew) await profile.addInitScript(kWasHereBefore);
    onTestFinished(() => profile.close());
    return profile;
  };
}
