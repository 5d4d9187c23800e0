// The start of a profile that has grown over the years beside that of an empty one: how long it takes until the
// home page can be used, and the memory of the core at rest. 20 Spaces, 100 rules, 200,000 indexed files.
import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";
import { chromium } from "playwright-core";
import { report } from "./pages.mjs";
import { startCore } from "./core.mjs";

const kRounds = 7;
const kAtRest = 5_000; // ms. After the start, whatever it does at once is over.

const scratch = mkdtempSync("/tmp/quorva-start-");
const browser = await chromium.launch({ executablePath: "/usr/bin/chromium" });

const start = (home) =>
  startCore(home, {
    endpoints: "ollama=http://127.0.0.1:1;lmstudio=http://127.0.0.1:1",
    words: ["--http", "0"],
  });

async function makeProfile(name, { spaces, rules, files }) {
  const home = `${scratch}/${name}`;
  mkdirSync(home);
  const quorva = await start(home);
  const email = "ann@example.com";
  const person = { email, password: "correct horse battery staple", firstName: "Ann", lastName: "Lee" };
  const { access_token: accessToken, refresh_token: refreshToken } = await quorva.call("register", person);
  await quorva.call("save_auth_tokens", { accessToken, refreshToken, email });

  const ruleIds = [];
  for (let rule = 0; rule < rules; ++rule) {
    const conditions = {
      conditions: [{ field: "file.name", comparator: "contains", value: `paper ${rule}` }],
    };
    const actions = [{ actionType: "MOVE", params: { destination: `Filed ${rule}` } }];
    const made = await quorva.call("create_rule", {
      rule: { name: `Rule ${rule}`, enabled: true, conditions, actions },
    });
    ruleIds.push(made.rule.id);
  }
  for (let space = 0; space < spaces; ++space) {
    const folderPath = `${home}/Papers ${space}`;
    for (let folder = 0; folder < 50; ++folder) mkdirSync(`${folderPath}/${folder}`, { recursive: true });
    const own = ruleIds.slice(space * 5, space * 5 + 5);
    const made = await quorva.call("create_space", {
      ...{ name: `Papers ${space}`, folderPath, prompt: "", ruleIds: own },
    });
    await quorva.call("update_space", { space: { ...made, autoRunOnChange: true } });
  }
  await quorva.quit();
  const indexed = `
    WITH RECURSIVE file(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM file WHERE n < ${files})
    SELECT n, '${home}/Papers ' || (n % 20) || '/' || (n % 50) || '/paper ' || n || '.pdf' AS path FROM file`;
  const sql = `
    BEGIN;
    DROP TRIGGER file_search_added; -- It needs Quorva's own tokenizer. The next start adds what is missing.
    CREATE TEMP TABLE indexed AS ${indexed};
    INSERT INTO file_index (file_path, space_id, last_indexed_at, mtime_epoch, file_size)
      SELECT path, '', '2026-01-01T00:00:00Z', 1, 1 FROM indexed;
    INSERT OR IGNORE INTO file_search (path, name, excerpt)
      SELECT path, 'paper ' || n || '.pdf', 'an invoice of the year ' || (n % 90) FROM indexed;
    COMMIT;`;
  if (files) execFileSync("sqlite3", [`${home}/.local/share/com.quorva.direct/quorva.db`], { input: sql });
  return home;
}

async function openHome(home) {
  const profile = await browser.newContext({ locale: "en-US" });
  await profile.addInitScript(() => {
    if (location.protocol !== "http:") return;
    Object.assign(localStorage, { quorva_has_launched: "true", quorva_source_asked: "1" });
  });
  const page = await profile.newPage();
  page.setDefaultTimeout(120_000);
  const begin = performance.now();
  const quorva = await start(home);
  await page.goto(quorva.url);
  await page.getByRole("textbox").first().click();
  const time = performance.now() - begin;
  await sleep(kAtRest);
  const memory = Number(/VmRSS:\s*(\d+)/.exec(readFileSync(`/proc/${quorva.pid}/status`, "utf8"))[1]) / 1_024;
  await profile.close();
  await quorva.quit();
  return { time, memory };
}

const fresh = await makeProfile("fresh", { spaces: 0, rules: 0, files: 0 });
const grown = await makeProfile("grown", { spaces: 20, rules: 100, files: 200_000 });
for (const home of [fresh, grown]) await openHome(home); // The first start after a change also tidies up.
const starts = { fresh: [], grown: [] };
for (let round = 0; round < kRounds; ++round) {
  starts.fresh.push(await openHome(fresh));
  starts.grown.push(await openHome(grown));
}
await browser.close();
rmSync(scratch, { recursive: true, force: true });
const all = (which, figure) => starts[which].map((start) => start[figure]);
report("The start of a grown profile against an empty one", all("grown", "time"), all("fresh", "time"), 1.3);
report("Its memory at rest", all("grown", "memory"), all("fresh", "memory"), 2, "MB");
