// The home chat, which is the first page that people see: how much it loads, and how its script time and its heap
// grow with large plans and long conversations.
import { readdirSync } from "node:fs";
import { chromium } from "playwright-core";
import { openPage, report, timeScript } from "./pages.mjs";

const kMostLoaded = 250; // KB
const kRounds = 5;
const kSort = "sort /home/t/in";
const kWaitingCard = "article:has([data-moves-files])";

// Runs in the page, so that no search of the driver's counts as its script time. It ends when an element that fits
// `awaited` is there that was not before.
async function typeAndWait({ text, awaited }) {
  const field = document.querySelector("main textarea");
  const old = new Set(document.querySelectorAll(awaited));
  field.value = text;
  field.dispatchEvent(new Event("input", { bubbles: true }));
  await new Promise((resolve) => setTimeout(resolve, 50));
  performance.mark("sent");
  field.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true }));
  await new Promise((resolve) => {
    new MutationObserver((changes, observer) => {
      const added = changes.flatMap(({ addedNodes }) => [...addedNodes]).filter((node) => node.matches);
      const fitting = added.map((node) => (node.matches(awaited) ? node : node.querySelector(awaited)));
      if (!fitting.some((element) => element && !old.has(element))) return;
      performance.mark("answered");
      observer.disconnect();
      resolve();
    }).observe(document.body, { childList: true, subtree: true });
  });
}

async function openChat(count, stored) {
  const opened = await openPage(browser, "/", count, stored);
  await opened.page.locator("main textarea").waitFor();
  return opened;
}

const send = (page, text, awaited) => page.evaluate(typeAndWait, { text, awaited });

async function timePlan(count) {
  const { page } = await openChat(count);
  const card = await timeScript(
    page,
    () => send(page, kSort, kWaitingCard),
    "quorva:chat-planned",
    "answered",
  );
  await page.getByRole("button", { name: /^Review all/ }).click();
  const file = page.locator("[role=treeitem]:not([aria-expanded])").first();
  const closed = page.locator("[role=treeitem][aria-expanded=false]").first();
  await page.getByRole("treeitem").first().waitFor();
  while (!(await file.count())) await closed.click();
  const row = await file.elementHandle();
  const untick = () => row.evaluate((row) => void setTimeout(() => (performance.mark("tick"), row.click())));
  const tick = await timeScript(page, untick, "tick");
  await page.locator("[role=treeitem][aria-checked=false]").first().waitFor();
  await page.close();
  return { card, tick };
}

async function timeBlock(length) {
  const messages = Array.from({ length }, (_, n) =>
    n % 2
      ? {
          id: `m_${n}`,
          at: n,
          role: "assistant",
          blocks: [{ id: `b_${n}`, kind: "text", text: `Answer ${n}` }],
        }
      : { id: `u_${n}`, at: n, role: "user", text: `Question ${n}` },
  );
  const conversations = [{ id: "c", title: "Long", updatedAt: 1, messages }];
  const stored = { quorva_chat_home_v1: JSON.stringify({ version: 1, activeId: "c", conversations }) };
  const { page } = await openChat(0, stored);
  const ask = () => send(page, "make a rule", ".turn");
  await ask(); // It loads the code that answers.
  await page.waitForTimeout(500); // And is stored.
  return timeScript(page, ask, "sent", "answered").finally(() => page.close());
}

// MB after so many plans.
async function heapsAfter(...plans) {
  const { page } = await openChat(1_000);
  const tools = await page.context().newCDPSession(page);
  const heaps = [];
  for (let made = 1; made <= plans.at(-1); ++made) {
    await send(page, kSort, kWaitingCard);
    if (!plans.includes(made)) continue;
    await tools.send("HeapProfiler.collectGarbage");
    heaps.push((await tools.send("Runtime.getHeapUsage")).usedSize / 1e6);
  }
  await page.close();
  return heaps;
}

// The results for the large size, and for the small one.
async function inTurns(measure, ...sizes) {
  const results = sizes.map(() => []);
  for (let round = 0; round < kRounds; ++round) {
    for (const [place, size] of sizes.entries()) results[place].push(await measure(size));
  }
  return results;
}

const browser = await chromium.launch({ executablePath: "/usr/bin/chromium" });

// The texts are scripts, too.
for (const file of readdirSync("ui/text/languages").filter((name) => name.endsWith(".json"))) {
  const locale = file.replace(".json", "");
  const { page, loaded } = await openChat(0, { quorva_ui_locale: locale });
  await page.waitForLoadState("networkidle");
  await page.close();
  const size = `${loaded().toFixed(0)} KB of compressed JavaScript`;
  console.log(`The first page in ${locale} loads ${size} (limit: ${kMostLoaded} KB)`);
  if (loaded() > kMostLoaded) process.exitCode = 1;
}

const plans = await inTurns(timePlan, 10_000, 1_000);
const timesOf = (part) => plans.map((rounds) => rounds.map((times) => times[part]));
report("From the plan to its card, 10,000 files against 1,000", ...timesOf("card"), 12);
report("One tick in its review, 10,000 files against 1,000", ...timesOf("tick"), 12);
// Each answer is stored at once with all before it, so that a kill loses none.
report("One more block, 300 messages against 5", ...(await inTurns(timeBlock, 300, 5)), 6);
const [few, many] = await heapsAfter(12, 40);
report("The heap, after 40 plans against 12", [many], [few], 2, "MB");
await browser.close();
