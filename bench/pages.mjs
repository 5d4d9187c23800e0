// What the benchmarks of pages share. The pages are the real ones, in Chromium; a few lines stand in for the core.
import { readFileSync } from "node:fs";
import { gzipSync } from "node:zlib";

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
    "plugin:path|resolve_directory": "/home/t",
    select_directory: "/home/t/in",
    suggest_onboarding_folders: [],
    get_sort_history: { sessions: [] },
    list_folder_tree: [],
    list_top_level_subdirs: [],
    get_rules: [],
    preview_sort: { newFolders: [], sortingPlan: plan, leftInPlace: [], message: null },
  };
  answers.iterate_sort = { ...answers.preview_sort, refused: [] };
  const postMessage = ({ id, command }) =>
    setTimeout(() => window.quorvaReceive(JSON.stringify([{ id, result: answers[command] ?? null }])));
  window.webkit = { messageHandlers: { quorva: { postMessage } } };
}

// The folder /home/t/in holds `count` files. `loaded` tells the KB of compressed JavaScript so far.
export async function openPage(browser, address, count, stored = {}) {
  const page = await browser.newPage();
  page.setDefaultTimeout(120_000);
  const scripts = new Set();
  await page.route("**/*", (route) => {
    const { pathname } = new URL(route.request().url());
    if (pathname.startsWith("/_app/")) return route.fulfill({ body: "", contentType: "text/javascript" });
    if (pathname.endsWith(".js")) scripts.add(pathname);
    return route.fulfill({ path: `build/ui${pathname.includes(".") ? pathname : "/index.html"}` });
  });
  await page.addInitScript(standInForTheCore, count);
  await page.addInitScript((stored) => void Object.assign(localStorage, stored), stored);
  await page.goto(`http://localhost${address}`);
  const sizeOf = (path) => gzipSync(readFileSync(`build/ui${path}`)).length / 1_000;
  return { page, loaded: () => [...scripts].reduce((sum, path) => sum + sizeOf(path), 0) };
}

// The script time of what `work` sets off, between two of the page's marks (performance.mark).
export async function timeScript(page, work, first, last = first) {
  const browser = page.context().browser();
  await browser.startTracing(page, { categories: ["devtools.timeline", "blink.user_timing"] });
  await work();
  await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))));
  return scriptTime(JSON.parse((await browser.stopTracing()).toString()).traceEvents, first, last);
}

// Milliseconds from the first mark to the paint after the last, without what the browser itself does in between. By
// the thread's own clock, which stands still while others use the processor.
function scriptTime(events, first, last) {
  const [mark, lastMark] = [first, last].map((wanted) => events.find(({ name }) => name === wanted));
  const thread = events.filter(({ tid, ph, tdur }) => tid === mark.tid && ph === "X" && tdur !== undefined);
  const end = Math.min(
    ...thread.filter(({ name, tts }) => name === "Paint" && tts > lastMark.tts).map(({ tts }) => tts),
  );
  const isScript = ({ name }) =>
    /^(FunctionCall|EvaluateScript|RunMicrotasks|FireAnimationFrame|TimerFire|v8\.)/.test(name);
  const isBrowser = ({ name }) =>
    /^(Layout|UpdateLayoutTree|RecalculateStyles|ParseHTML|PrePaint)$/.test(name);
  const covered = (parts) => {
    let [sum, reached] = [0, mark.tts];
    for (const { tts, tdur } of parts.toSorted((a, b) => a.tts - b.tts)) {
      const [from, to] = [Math.max(tts, reached), Math.min(tts + tdur, end)];
      if (to > from) [sum, reached] = [sum + to - from, to];
    }
    return sum;
  };
  const scripts = thread.filter(isScript);
  const inside = thread
    .filter(isBrowser)
    .filter(({ tts }) => scripts.some((script) => script.tts <= tts && tts < script.tts + script.tdur));
  return (covered(scripts) - covered(inside)) / 1_000;
}

const median = (values) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)];

// Tells the ratio of the medians. The benchmark fails when that is above the limit.
export function report(what, values, rivals, limit, unit = "ms") {
  const [value, rival] = [median(values), median(rivals)];
  const both = `${value.toFixed(1)} against ${rival.toFixed(1)} ${unit}`;
  console.log(`${what}: ${(value / rival).toFixed(2)} (limit: ${limit.toFixed(1)}; ${both})`);
  if (!(value / rival <= limit)) process.exitCode = 1;
}
