// How long the sort page takes to open the review of a plan: the script time from the checked plan to the painted
// review, of 10,000 rows beside that of 100.
import { chromium } from "playwright-core";
import { openPage, report, timeScript } from "./pages.mjs";

const kRounds = 9;

async function openReview(browser, count) {
  const { page } = await openPage(browser, "/sort?folder=/home/t/in", count);
  const preview = page.getByRole("button", { name: "Preview changes" });
  await preview.waitFor();
  const plan = async () => {
    await preview.click();
    await page.getByText(`${count.toLocaleString("en")} of`).waitFor();
  };
  return timeScript(page, plan, "quorva:plan-checked").finally(() => page.close());
}

const browser = await chromium.launch({ executablePath: "/usr/bin/chromium" });
await openReview(browser, 100); // Whoever is first pays for the start.
const times = { 100: [], 10_000: [] };
for (let round = 0; round < kRounds; ++round) {
  for (const count of [100, 10_000]) times[count].push(await openReview(browser, count));
}
await browser.close();
report("Opening a review, 10,000 rows against 100", times[10_000], times[100], 2);
