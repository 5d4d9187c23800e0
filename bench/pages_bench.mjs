// The sort page, which is the first that people see, in Chromium: how much it loads, and how long it takes to open
// the review of a plan. That is the script time from the checked plan to the painted review, of 10,000 rows beside
// that of 100. The pages are the real ones; a few lines stand in for the core.
import { readFileSync } from "node:fs";
import { gzipSync } from "node:zlib";
import { chromium } from "playwright-core";

const kMostLoaded = 250; // KB
const kLimit = 2.0;
const kRounds = 9;

// Runs in the page, before its own script.
function standInForTheCore(count) {
  // Small folders, which are all open.
  const files = Array.from({ length: count }, (_, n) => ({
    name: `letter ${n}.txt`,
    path: `/home/t/in/letter ${n}.txt`,
    extension: ".txt",
    size: 10,
  }));
  const plan = files.map(({ name, path }, n) => ({
    file: name,
    sourcePath: path,
    targetFolder: `Letters ${n % 20}/${Math.floor(n / 25)}`,
    reason: "It is a letter.",
  }));
  const nothingOdd = { walk_errors: { count: 0, samples: [] } };
  const answers = {
    load_auth_tokens: { access_token: "t", refresh_token: "t", email: "ann@example.com" },
    get_llm_settings: { strategy: "byok", byokProvider: "openai" },
    count_files_fast: { total: count, cap: 50_000, exceeds_cap: false, ...nothingOdd },
    get_files_for_sorting: { files, total_scanned: count, truncated: false, cap: 50_000, ...nothingOdd },
    get_interrupted_undos: [],
    preview_sort: { newFolders: [], sortingPlan: plan, leftInPlace: [], message: null },
  };
  const postMessage = ({ id, command }) =>
    setTimeout(() => window.quorvaReceive(JSON.stringify([{ id, result: answers[command] ?? null }])));
  window.webkit = { messageHandlers: { quorva: { postMessage } } };
}

async function openPage(browser, count) {
  const page = await browser.newPage();
  const scripts = new Set();
  await page.route("**/*", (route) => {
    const { pathname } = new URL(route.request().url());
    if (pathname.startsWith("/_app/")) return route.fulfill({ body: "", contentType: "text/javascript" });
    if (pathname.endsWith(".js")) scripts.add(pathname);
    return route.fulfill({ path: `build/ui${pathname === "/sort" ? "/index.html" : pathname}` });
  });
  await page.addInitScript(standInForTheCore, count);
  await page.goto("http://localhost/sort?folder=/home/t/in");
  const preview = page.getByRole("button", { name: "Preview changes" });
  await preview.waitFor();
  return { page, preview, scripts };
}

async function openReview(browser, count) {
  const { page, preview } = await openPage(browser, count);
  await browser.startTracing(page, { categories: ["devtools.timeline", "blink.user_timing"] });
  await preview.click();
  await page.getByText(`${count.toLocaleString("en")} of`).waitFor();
  await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))));
  const trace = JSON.parse((await browser.stopTracing()).toString());
  await page.close();
  return scriptTime(trace.traceEvents);
}

// Milliseconds from the mark to the first paint after it, without what the browser itself does in between. By the
// thread's own clock, which stands still while others use the processor.
function scriptTime(events) {
  const mark = events.find(({ name }) => name === "quorva:plan-checked");
  const thread = events.filter(({ tid, ph, tdur }) => tid === mark.tid && ph === "X" && tdur !== undefined);
  const end = Math.min(
    ...thread.filter(({ name, tts }) => name === "Paint" && tts > mark.tts).map(({ tts }) => tts),
  );
  const isScript = ({ name }) =>
    /^(FunctionCall|EvaluateScript|RunMicrotasks|FireAnimationFrame|TimerFire|v8\.)/.test(name);
  const isBrowser = ({ name }) =>
    /^(Layout|UpdateLayoutTree|RecalculateStyles|ParseHTML|PrePaint)$/.test(name);
  const covered = (parts) => {
    let [sum, last] = [0, mark.tts];
    for (const { tts, tdur } of parts.toSorted((a, b) => a.tts - b.tts)) {
      const [from, to] = [Math.max(tts, last), Math.min(tts + tdur, end)];
      if (to > from) [sum, last] = [sum + to - from, to];
    }
    return sum;
  };
  const scripts = thread.filter(isScript);
  const inside = thread
    .filter(isBrowser)
    .filter(({ tts }) => scripts.some((script) => script.tts <= tts && tts < script.tts + script.tdur));
  return (covered(scripts) - covered(inside)) / 1_000;
}

const median = (times) => times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)];

const browser = await chromium.launch({ executablePath: "/usr/bin/chromium" });
const { page, scripts } = await openPage(browser, 100); // Whoever is first pays for the start.
await page.close();
const times = { 100: [], 10_000: [] };
for (let round = 0; round < kRounds; ++round) {
  for (const count of [100, 10_000]) times[count].push(await openReview(browser, count));
}
await browser.close();

const sizes = [...scripts].map((path) => gzipSync(readFileSync(`build/ui${path}`)).length);
const loaded = sizes.reduce((sum, size) => sum + size, 0) / 1_000;
console.log(
  `The first page loads ${loaded.toFixed(0)} KB of compressed JavaScript (limit: ${kMostLoaded} KB)`,
);

const ratio = median(times[10_000]) / median(times[100]);
const ms = Object.entries(times).map(([count, all]) => `${median(all).toFixed(1)} ms for ${count}`);
console.log(
  `Opening a review of 10,000 rows takes ${ratio.toFixed(2)} times the script time of 100 (limit: ${kLimit.toFixed(1)}; ${ms.join(", ")})`,
);
process.exit(ratio > kLimit || loaded > kMostLoaded ? 1 : 0);
