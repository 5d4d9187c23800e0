// Takes the pictures that ../../script/pictures tells about.
import { mkdirSync, writeFileSync } from "node:fs";
import axe from "axe-core";
import { chromium } from "playwright-core";
import { preview } from "vite";
import { scriptedCore } from "./scripted_core.mjs";
import { answers, states } from "./states.mjs";

const kFolder = "build/pictures";
const kSizes = [
  [800, 600],
  [1200, 750],
  [2560, 1440],
];
const kCheckedWidth = 1200; // At which axe-core looks for what keeps people out.
const kLow = 700; // Below that the header of a page gives way.
const kSettled = 500; // ms. Until answers have come, and notices are built.

const wanted = states.filter(({ name }) => name.includes(process.argv[2] ?? ""));
const language = process.env.LOCALE ?? "en";
const sizes = kSizes.filter(([width]) => width === Number(process.env.WIDTH ?? width));
if (wanted.length === 0) throw new Error(`No state has "${process.argv[2]}" in its name`);

async function take(browser, address, state, [width, height], theme) {
  const { name, path, core = () => {}, steps, service = "http://127.0.0.1:9" } = state;
  const profile = await browser.newContext({
    viewport: { width, height },
    locale: "en-US",
    reducedMotion: "reduce",
  });
  await profile.route("**/_app/env.js", (route) =>
    route.fulfill({
      contentType: "text/javascript",
      body: `globalThis.quorvaService = "${service}";`,
    }),
  );
  await profile.addInitScript(`localStorage.setItem("quorva_theme", "${theme}")`);
  const scripts = [scriptedCore, ...answers, core];
  await profile.addInitScript(scripts.map((code) => `(${functionText(code)})(window.core);`).join("\n"));
  const page = await profile.newPage();
  page.setDefaultTimeout(60_000);
  page.on("pageerror", (error) => {
    console.error(`${name}: ${error.message}`);
    process.exitCode = 1;
  });
  page.on("console", (message) => {
    if (!message.text().startsWith("[pages]")) return; // Another text stands in the place of the page.
    console.error(`${name}: ${message.text()}`);
    process.exitCode = 1;
  });
  await page.goto(address + path);
  const press = (label) => page.getByRole("button", { name: label, exact: true }).first().click();
  const attempt = (work) =>
    work.catch((error) => {
      console.error(`${name}: ${error.message}`); // The picture shows how far it came.
      process.exitCode = 1;
    });
  await attempt(Promise.resolve(steps?.({ page, press })));
  // The steps know English labels, so the language changes only now, as if by the settings in another window.
  const change = { key: "quorva_ui_locale", newValue: language };
  await page.evaluate((change) => dispatchEvent(new StorageEvent("storage", change)), change);
  await attempt(page.waitForFunction((shown) => document.documentElement.lang === shown, language));
  await page.waitForTimeout(kSettled);
  const file = `${name}-${width}-${theme}.png`;
  await page.screenshot({ path: `${kFolder}/${file}` });
  if (width === kCheckedWidth || width < kSizes[0][0]) await checkAccessibility(page, file);
  await checkPlaces(page, file, height < kLow ? state.beginsAbove : {});
  await profile.close();
  return file;
}

async function checkAccessibility(page, picture) {
  await page.evaluate(axe.source);
  const { violations } = await page.evaluate(() =>
    window.axe.run({
      resultTypes: ["violations"],
      rules: { "label-content-name-mismatch": { enabled: true } },
    }),
  );
  for (const { id, nodes } of violations) {
    for (const { html, any, all, none } of nodes.slice(0, 3)) {
      console.error(`${picture}: ${id}: ${[...any, ...all, ...none][0]?.message}\n    ${html.slice(0, 160)}`);
    }
    process.exitCode = 1;
  }
}

// What a page is for stands high enough, and no notice lies on something that can be pressed.
async function checkPlaces(page, picture, limits = {}) {
  for (const [selector, limit] of Object.entries(limits)) {
    const top = (await page.locator(selector).first().boundingBox())?.y ?? Infinity;
    if (top <= limit) continue;
    console.error(`${picture}: ${selector} begins at ${top}, not above ${limit}`);
    process.exitCode = 1;
  }
  const covered = await page.evaluate(() =>
    [...document.querySelectorAll("main :is(button:not(.card), a, input, textarea, select)")]
      .filter((element) => {
        const { x, y, width, height } = element.getBoundingClientRect();
        const notice = document
          .elementFromPoint(x + width / 2, y + height / 2)
          ?.closest(".toasts, .floating");
        return notice && !notice.contains(element);
      })
      .map((element) => element.outerHTML.slice(0, 160)),
  );
  for (const html of covered) {
    console.error(`${picture}: a notice lies on\n    ${html}`);
    process.exitCode = 1;
  }
}

// A method has no "function" before its name.
function functionText(code) {
  const text = String(code);
  return text.startsWith("core(") ? `function ${text}` : text;
}

mkdirSync(kFolder, { recursive: true });
const server = await preview({ preview: { host: "127.0.0.1", port: 0 }, logLevel: "warn" });
const address = `http://127.0.0.1:${server.httpServer.address().port}`;
const browser = await chromium.launch({ executablePath: "/usr/bin/chromium" });

let overview = "<!doctype html><meta charset=utf-8><title>Quorva</title><style>img { width: 32% }</style>";
for (const state of wanted) {
  overview += `<h2>${state.name}</h2>`;
  for (const theme of ["dark", "light"]) {
    const files = await Promise.all(
      (state.size ? [state.size] : sizes).map((size) => take(browser, address, state, size, theme)),
    );
    overview += files.map((file) => `<a href="${file}"><img src="${file}"></a>\n`).join("");
  }
  console.log(state.name);
}
writeFileSync(`${kFolder}/index.html`, overview);
await browser.close();
await server.close();
