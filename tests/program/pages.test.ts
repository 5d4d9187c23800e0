import { expect, test } from "vitest";
import { useBrowser } from "./browser";
import { makeHome, startQuorva, startSignedIn } from "./quorva";

const newProfile = useBrowser();

test("the theme stands before the first paint: dark, until the user chooses", async () => {
  const quorva = await startSignedIn(makeHome());
  const profile = await newProfile({ colorScheme: "light" });
  const page = await profile.newPage();
  const background = () => page.evaluate(() => getComputedStyle(document.body).backgroundColor);
  const dark = "rgb(21, 24, 32)";
  const light = "rgb(250, 250, 250)";

  await page.goto(quorva.url);
  expect(await background()).toBe(dark);
  await page.getByRole("link", { name: "Settings" }).click();
  await page.getByRole("link", { name: "Appearance" }).click();
  await page.getByRole("button", { name: "Light" }).click();
  expect(await background()).toBe(light);

  // Without its script the page shows what the first paint shows.
  await page.route("**/*.js", (route) => route.abort());
  await page.reload();
  expect(await background()).toBe(light);
  await page.unroute("**/*.js");
  await page.reload();

  await page.getByRole("button", { name: "System" }).click();
  expect(await background()).toBe(light);
  await page.emulateMedia({ colorScheme: "dark" });
  await expect.poll(background).toBe(dark);
});

test("languages are there after a restart, in a browser that knows nothing", async () => {
  const home = makeHome();
  const before = await startSignedIn(home);
  const page = await (await newProfile()).newPage();
  await page.goto(`${before.url.replace("/?", "/settings?")}#language`);
  await page.getByLabel("Content language").selectOption("French");
  await expect.poll(() => before.call("get_setting", { key: "content_language" })).toBe("fr");
  await before.call("save_setting", { key: "ui_locale", value: "de" });
  expect(await before.quit()).toBe(0);

  const after = await startQuorva(home);
  const next = await (await newProfile()).newPage();
  await next.goto(`${after.url.replace("/?", "/settings?")}#language`);
  await expect.poll(() => next.getByLabel("Sprache der Inhalte").inputValue()).toBe("fr");
});

test("a page whose core has died says so", async () => {
  const quorva = await startQuorva(makeHome());
  const page = await (await newProfile()).newPage();
  await page.goto(quorva.url);
  await page.getByText("Sign in", { exact: true }).click();
  await quorva.kill();
  await page.getByRole("button", { name: "Forgot your password?" }).click();
  await page.getByRole("alert").getByText("Quorva does not answer.").waitFor();
});

test("an address that is no page says so, and the way back is there", async () => {
  const quorva = await startSignedIn(makeHome());
  const page = await (await newProfile()).newPage();
  await page.goto(quorva.url.replace("/?", "/nowhere?"));
  await page.getByText("This page doesn't exist.").waitFor();
  await page.getByRole("link", { name: "Settings" }).press("Enter");
  await page.getByRole("heading", { name: "Account" }).waitFor();
});

test("the two small windows show just their panel", async () => {
  const quorva = await startQuorva(makeHome());
  const page = await (await newProfile({ viewport: { width: 360, height: 520 } })).newPage();
  for (const route of ["/spotlight", "/info"]) {
    await page.goto(quorva.url.replace("/?", `${route}?`));
    expect(await page.getByRole("main").boundingBox()).toEqual({ x: 4, y: 4, width: 352, height: 512 });
    expect(await page.getByRole("navigation").count()).toBe(0);
    await expect
      .poll(() => page.evaluate(() => getComputedStyle(document.body).backgroundColor))
      .toBe("rgba(0, 0, 0, 0)");
  }
});
