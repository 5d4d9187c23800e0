// Whoever goes through a page by Tab sees what has the keyboard, also in a small window: no bar lies on it.
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { pages } from "../../ui/shell/pages";
import { useBrowser } from "./browser";
import { write } from "./folder";
import { makeHome, startSignedIn } from "./quorva";
import { moveTo, saveRule } from "./watchedFolder";

const newProfile = useBrowser();

// What lies on the control that has the keyboard: "" for nothing, null when the page has no such control.
function whatCovers(page: Page): Promise<string | null> {
  return page.evaluate(async () => {
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    const element = document.activeElement!;
    if (!element.closest("main")) return null;
    const { left, width, top, bottom, height } = element.getBoundingClientRect();
    const isTall = height > 60; // Of several lines, some are enough.
    const heights = isTall ? [(Math.max(top, 0) + Math.min(bottom, innerHeight)) / 2] : [top + 4, bottom - 4];
    // A bar, or what stands around the page; not the page's own next line.
    const covers = (at: Element | null) => {
      if (!at?.closest("main")) return true;
      for (let box = at; !box.contains(element); box = box.parentElement!)
        if (/sticky|fixed/.test(getComputedStyle(box).position)) return !element.contains(box);
      return false;
    };
    const above = heights.map((y) => document.elementFromPoint(left + width / 2, y)).find(covers);
    if (above === undefined) return "";
    return `${element.outerHTML.slice(0, 120)} is below ${above?.outerHTML.slice(0, 120)}`;
  });
}

// What the keyboard reaches in the page; with what lies on it, if something does.
async function goThrough(page: Page) {
  const covered: string[] = [];
  let count = 0;
  await page.locator("main").evaluate((main) => {
    main.tabIndex = -1;
    main.focus();
  });
  for (; count < 200; ++count) {
    await page.keyboard.press("Tab");
    const found = await whatCovers(page);
    if (found === null) break;
    if (found) covered.push(found);
  }
  return { count, covered };
}

test("no bar lies on what has the keyboard, on any page", async () => {
  const home = makeHome();
  const folder = `${home}/Downloads/letters`;
  write(folder, Object.fromEntries(Array.from({ length: 30 }, (_, number) => [`scan${number}.zip`, "zip"])));
  const quorva = await startSignedIn(home);
  await quorva.call("create_space", { name: "Letters", folderPath: folder, prompt: "" });
  const ruleId = await saveRule(quorva, ["zip"], { actions: [moveTo("Archives")] });
  const profile = await newProfile({ viewport: { width: 800, height: 600 }, reducedMotion: "reduce" });
  const page = await profile.newPage();
  const addresses = [
    ...pages.map(({ path }) => path),
    `/automations/create?edit=${ruleId}`,
    `/sort?folder=${encodeURIComponent(folder)}`,
    ...["ai", "team", "privacy", "appearance", "general", "language", "about"].map((id) => `/settings#${id}`),
  ];
  const found: Record<string, string[]> = {};
  let count = 0;
  for (const address of addresses) {
    const url = new URL(address, quorva.url);
    new URL(quorva.url).searchParams.forEach((value, key) => url.searchParams.set(key, value));
    await page.goto(url.href);
    await page.locator("main :is(h1, h2)").first().waitFor();
    await page.waitForLoadState("networkidle").catch(() => {});
    const { covered, ...more } = await goThrough(page);
    count += more.count;
    // What is added above a button moves it.
    for (const add of await page.getByRole("button", { name: /^Add (condition|group|action)$/ }).all()) {
      await add.press("Enter");
      const cover = await whatCovers(page);
      if (cover) covered.push(cover);
    }
    if (covered.length > 0) found[address] = covered;
  }
  expect(found).toEqual({});
  expect(count).toBeGreaterThan(addresses.length);
});
