import { mkdirSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { useBrowser } from "./browser";
import { makeHome, startQuorva, startSignedIn } from "./quorva";

const newProfile = useBrowser();

// Counting these files takes twenty seconds.
function startWithMuchToCount() {
  const home = makeHome();
  for (let n = 0; n < 4_000; ++n) writeFileSync(`${home}/${n}.txt`, "");
  return startSignedIn(home, { slowDisk: true });
}

test("files are counted, and the page tells about this computer", async () => {
  const home = makeHome();
  mkdirSync(`${home}/Pictures/2024`, { recursive: true });
  for (const name of ["letter.txt", "Pictures/a.jpg", "Pictures/2024/b.jpg"])
    writeFileSync(`${home}/${name}`, "");
  const quorva = await startSignedIn(home);
  const page = await (await newProfile()).newPage();
  await page.goto(quorva.url);

  await page.getByText(/^Linux /).waitFor();
  await page.getByRole("button", { name: "Count files" }).click();
  await page.getByText("That is everything in your home folder.").waitFor();
  // Beside the three lie the program's own.
  expect(parseInt(await page.getByText(/^[\d,]+ files$/).innerText())).toBeGreaterThanOrEqual(3);
});

test("Stop ends the work at once, also with the keyboard alone", async () => {
  const quorva = await startWithMuchToCount();
  const page = await (await newProfile()).newPage();
  await page.goto(quorva.url);

  await page.getByRole("button", { name: "Count files" }).press("Enter");
  await page.getByRole("button", { name: "Stop" }).waitFor();
  await page.keyboard.press("Enter");
  await page.getByText("Stopped. This is how far it got.").waitFor({ timeout: 5_000 });
  await page.getByRole("button", { name: "Count again" }).waitFor();
});

test("a page whose core dies while it works says so", async () => {
  const quorva = await startWithMuchToCount();
  const page = await (await newProfile()).newPage();
  await page.goto(quorva.url);

  await page.getByRole("button", { name: "Count files" }).click();
  await page.getByText(/^\d+ files$/).waitFor();
  quorva.kill();
  await page.getByRole("alert").getByText("The connection to Quorva was lost.").waitFor();
  await page.getByRole("button", { name: "Count files" }).waitFor();
});

test("the theme stands before the first paint: dark, until the user chooses", async () => {
  const quorva = await startSignedIn(makeHome());
  const profile = await newProfile({ colorScheme: "light" });
  const page = await profile.newPage();
  const background = () => page.evaluate(() => getComputedStyle(document.body).backgroundColor);
  const dark = "rgb(21, 24, 32)";
  const light = "rgb(250, 250, 250)";

  await page.goto(quorva.url);
  expect(await background()).toBe(dark);
  await page.getByText("Light").click();
  expect(await background()).toBe(light);

  // Without its script the page shows what the first paint shows.
  await page.route("**/*.js", (route) => route.abort());
  await page.reload();
  expect(await background()).toBe(light);
  await page.unroute("**/*.js");
  await page.reload();

  await page.getByRole("radiogroup").getByText("System").click();
  expect(await background()).toBe(light);
  await page.emulateMedia({ colorScheme: "dark" });
  await expect.poll(background).toBe(dark);
});

test("languages are there after a restart, in a browser that knows nothing", async () => {
  const home = makeHome();
  const before = await startSignedIn(home);
  const page = await (await newProfile()).newPage();
  await page.goto(before.url);
  await page.getByLabel("Interface language").selectOption("Deutsch");
  await page.getByLabel("Sprache der Inhalte").selectOption("Französisch");
  await expect.poll(() => before.call("get_setting", { key: "content_language" })).toBe("fr");
  expect(await before.quit()).toBe(0);

  const after = await startQuorva(home);
  const next = await (await newProfile()).newPage();
  await next.goto(after.url);
  await next.getByText("Willkommen bei Quorva").waitFor();
  expect(await next.getByLabel("Sprache der Inhalte").inputValue()).toBe("fr");
});

test("the two small windows show just their panel", async () => {
  const quorva = await startQuorva(makeHome());
  const page = await (await newProfile({ viewport: { width: 360, height: 520 } })).newPage();
  for (const route of ["/spotlight", "/info"]) {
    await page.goto(quorva.url.replace("/?", `${route}?`));
    expect(await page.getByRole("main").boundingBox()).toEqual({ x: 4, y: 4, width: 352, height: 512 });
    expect(await page.locator("body").innerText()).toBe("");
    await expect
      .poll(() => page.evaluate(() => getComputedStyle(document.body).backgroundColor))
      .toBe("rgba(0, 0, 0, 0)");
  }
});
