// Takes the pictures that ../../script/pictures tells about.
import { mkdirSync, writeFileSync } from "node:fs";
import axe from "axe-core";
import { chromium } from "playwright-core";
import { preview } from "vite";
import { cutTexts } from "./cut_texts.mjs";
import { foreignWords, rememberNames } from "./foreign_words.mjs";
import { loadLanguage } from "./language.mjs";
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
const kSettled = 500; // ms without a change: answers have come, and notices are built.

const wanted = states.filter(({ name }) => name.includes(process.argv[2] ?? ""));
const language = await loadLanguage(process.env.LOCALE ?? "en");
const brackets = await loadLanguage("brackets");
const sizes = kSizes.filter(([width]) => width === Number(process.env.WIDTH ?? width));
const themes = ["dark", "light"].filter((theme) => theme === (process.env.THEME ?? theme));
if (wanted.length === 0) throw new Error(`No state has "${process.argv[2]}" in its name`);

async function take(browser, address, state, size, theme) {
  const page = await open(browser, address, state, size, theme, language);
  const [width, height] = size;
  const file = `${state.name}-${width}-${theme}.png`;
  await page.screenshot({ path: `${kFolder}/${file}` });
  if (width === kCheckedWidth || width < kSizes[0][0]) await checkAccessibility(page, file);
  await checkPlaces(page, file, height < kLow ? state.beginsAbove : {});
  for (const text of await page.evaluate(cutTexts)) complain(`${file}: cut off: “${text}”`);
  await page.context().close();
  return file;
}

// Everything that people read comes from the tables.
async function checkWords(browser, address, state) {
  const page = await open(browser, address, state, state.size ?? kSizes[1], "light", brackets);
  for (const words of await page.evaluate(foreignWords))
    complain(`${state.name}: “${words}” is not from the tables`);
  await page.context().close();
}

// The page as it is when its state is reached.
async function open(browser, address, state, [width, height], theme, { locale, file, texts, text }) {
  const { name, path, isMissing, core = () => {}, steps, service = "http://127.0.0.1:9" } = state;
  const profile = await browser.newContext({
    viewport: { width, height },
    locale: "en-US",
    reducedMotion: "reduce",
  });
  const answer = (address, body) =>
    profile.route(address, (route) => route.fulfill({ contentType: "text/javascript", body }));
  await answer("**/_app/env.js", `globalThis.quorvaService = "${service}";`);
  await answer(`**/${file}`, `export default ${JSON.stringify(texts)};`);
  await profile.addInitScript(`
    localStorage.setItem("quorva_theme", "${theme}");
    localStorage.setItem("quorva_ui_locale", "${locale}");
  `);
  const scripts = [scriptedCore, ...answers, core, rememberNames];
  await profile.addInitScript(scripts.map((code) => `(${functionText(code)})(window.core);`).join("\n"));
  const page = await profile.newPage();
  page.setDefaultTimeout(60_000);
  page.on("pageerror", (error) => complain(`${name}: ${error.message}`));
  page.on("console", (message) => {
    // Another text stands in the place of the page.
    if (message.text().startsWith("[pages]") && !isMissing) complain(`${name}: ${message.text()}`);
  });
  await page.goto(address + path);
  await page.waitForLoadState("networkidle"); // Pages are loaded when they are first shown.
  const press = (key, parameters) =>
    page
      .getByRole("button", { name: text(key, parameters), exact: true })
      .first()
      .click();
  try {
    await page.waitForFunction(saysSomething);
    await steps?.({ page, press, text });
  } catch (error) {
    complain(`${name}: ${error.message}`); // The picture shows how far it came.
  }
  await page.evaluate(untilSettled, kSettled);
  return page;
}

function saysSomething() {
  const place = document.querySelector("main") ?? document.body;
  return place.innerText.trim() !== "";
}

// In the page, whose timers are as late as the page itself when the computer is busy.
function untilSettled(quiet) {
  return new Promise((resolve) => {
    let timer = setTimeout(resolve, quiet);
    const restart = () => {
      clearTimeout(timer);
      timer = setTimeout(resolve, quiet);
    };
    const all = { subtree: true, childList: true, attributes: true, characterData: true };
    new MutationObserver(restart).observe(document, all);
    setTimeout(resolve, 20 * quiet); // Some pages never rest.
  });
}

async function checkAccessibility(page, picture) {
  await page.evaluate(axe.source);
  const { violations } = await page.evaluate(() =>
    // The hint of what lies under the mouse belongs to no part of the page.
    window.axe.run(
      { exclude: "[role=tooltip]" },
      {
        resultTypes: ["violations"],
        rules: { "label-content-name-mismatch": { enabled: true } },
      },
    ),
  );
  for (const { id, nodes } of violations) {
    for (const { html, any, all, none } of nodes.slice(0, 3)) {
      complain(`${picture}: ${id}: ${[...any, ...all, ...none][0]?.message}\n    ${html.slice(0, 160)}`);
    }
  }
}

// What a page is for stands high enough, and no notice lies on something that can be pressed.
async function checkPlaces(page, picture, limits = {}) {
  for (const [selector, limit] of Object.entries(limits)) {
    const top = (await page.locator(selector).first().boundingBox())?.y ?? Infinity;
    if (top <= limit) continue;
    complain(`${picture}: ${selector} begins at ${top}, not above ${limit}`);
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
    complain(`${picture}: a notice lies on\n    ${html}`);
  }
}

function complain(text) {
  console.error(text);
  process.exitCode = 1;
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
  for (const theme of themes) {
    const files = await Promise.all(
      (state.size ? [state.size] : sizes).map((size) => take(browser, address, state, size, theme)),
    );
    overview += files.map((file) => `<a href="${file}"><img src="${file}"></a>\n`).join("");
  }
  await checkWords(browser, address, state);
  console.log(state.name);
}
writeFileSync(`${kFolder}/index.html`, overview);
await browser.close();
await server.close();
