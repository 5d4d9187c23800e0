// What only a browser that lays the sort page out can show: nothing covers what is needed, and nothing jumps.
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { useBrowser } from "./browser";
import { byLetter, isClear, isFine, openFolder, press, startSorting } from "./sorting";

const newProfile = useBrowser();
const newSmallProfile = () => newProfile({ viewport: { width: 800, height: 600 }, reducedMotion: "reduce" });

const scans = (count: number) => Array.from({ length: count }, (_, number) => `scan${number}.zip`);

async function start(files: string[]) {
  const started = await startSorting(newSmallProfile, files);
  await started.models.play([isFine, isClear, byLetter]);
  await openFolder(started);
  return started.page;
}

const isUncovered = (element: Locator) =>
  element.evaluate((element) => {
    const { x, y, width, height } = element.getBoundingClientRect();
    return element.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  });

async function topsOfTabs(page: Page) {
  const tops = new Set<number>();
  for (const tab of await page.getByRole("tab").all()) {
    await tab.click();
    tops.add(Math.round((await tab.boundingBox())!.y));
  }
  return tops;
}

// Toasts go by a timer of the page.
const keepToasts = (page: Page) =>
  page.evaluate(() => {
    const wait = window.setTimeout.bind(window);
    const isToast = (delay?: number) => (delay ?? 0) >= 4_000;
    Object.assign(window, {
      setTimeout: (run: () => void, delay?: number) => (isToast(delay) ? 0 : wait(run, delay)),
    });
  });

test("a toast leaves the main button free, and the options keep their tabs in place", async () => {
  const page = await start(scans(8));
  await keepToasts(page);
  await press(page, "Turn on Rename");
  await page.getByRole("alert").waitFor();
  const button = page.getByRole("button", { name: "Preview changes" });
  await button.evaluate((button) => button.scrollIntoView({ block: "end" })); // Where toasts are.
  await expect.poll(() => isUncovered(button)).toBe(true);

  await page.getByRole("button", { name: "Files & scope" }).click();
  expect((await topsOfTabs(page)).size).toBe(1);
});

test("a toast leaves the buttons of a dialog free", async () => {
  const page = await start(scans(8));
  await keepToasts(page);
  await press(page, "Turn on Rename");
  await page.getByRole("link", { name: "Activity" }).click();
  await press(page, "Help & getting started");
  await page.getByRole("alert").waitFor();
  await expect.poll(() => isUncovered(page.getByRole("button", { name: "Got it" }))).toBe(true);
});

test("a double click shows the plan and applies nothing; its rows, bar and tabs stay clear of each other", async () => {
  const page = await start(scans(40));
  await page.getByRole("button", { name: "Preview changes" }).dblclick({ delay: 200 });
  await page.getByText("40 of 40 files will be moved").waitFor();

  await page.locator("main").evaluate((main) => main.scrollTo(0, main.scrollHeight));
  await page.getByRole("tab", { name: "Results" }).evaluate((tab) => tab.focus({ preventScroll: true }));
  await page.keyboard.press("Tab");
  await expect.poll(() => isUncovered(page.locator("[role=treeitem][aria-selected=true]"))).toBe(true);

  const showsRowBelowBar = await page.locator("main").evaluate((main) => {
    const { x, width, bottom } = main.getBoundingClientRect();
    return document.elementFromPoint(x + width / 2, bottom - 6)!.closest("[role=tree]") !== null;
  });
  expect(showsRowBelowBar).toBe(false);

  await page.getByRole("tablist").evaluate((tabs) => tabs.scrollIntoView());
  expect((await topsOfTabs(page)).size).toBe(1);
});

test("the live feed of a fast, large plan shows rows in every frame", async () => {
  const page = await start(scans(1_500));
  const watching = page.evaluate(async () => {
    const frames = { filled: 0, empty: 0 };
    while (!document.querySelector("[role=tree]")) {
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      const box = document.querySelector(".feed")?.getBoundingClientRect();
      if (!box) continue;
      // Not between two rows, as the newest one slides in.
      const isFilled = document
        .elementFromPoint(box.x + 40, box.y + box.height / 2 - 4)
        ?.closest("[role=listitem]");
      ++frames[isFilled ? "filled" : "empty"];
    }
    return frames;
  });
  await press(page, "Preview changes");
  expect((await watching).empty).toBe(0);
});

test("a double click on a button marks no words elsewhere", async () => {
  const page = await start(scans(8));
  await page.getByRole("button", { name: "By file type" }).dblclick();
  expect(await page.evaluate(() => getSelection()!.toString())).toBe("");
});
