// Signing in, as a person meets it: Quorva's window on one side, their browser on the other.
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { createServer } from "node:net";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { useBrowser } from "./browser";
import { catchAddresses, kEmail, makeHome, startQuorva, startSignedIn, takePort3000 } from "./quorva";
import { fillIn, signUp } from "./signUp";

const newProfile = useBrowser();

async function openWindow(url: string) {
  const page = await (await newProfile()).newPage();
  await page.goto(url);
  return page;
}

async function signOut(window: Page) {
  await window.getByRole("link", { name: "Account" }).first().click(); // The settings name it too.
  await window.getByText(kEmail).waitFor();
  await window.getByRole("button", { name: "Sign Out" }).click();
  await window.getByLabel("Password").waitFor();
}

test("who signs up in the browser is signed in, also after a restart, until they sign out", async () => {
  const home = makeHome();
  const nextAddress = catchAddresses(home);
  const first = await startQuorva(home);
  const window = await openWindow(first.url);
  await signUp(home, window, async () => openWindow(await nextAddress()));
  await window.getByRole("link", { name: "Account" }).waitFor();
  expect(await first.quit()).toBe(0);

  const second = await startQuorva(home);
  await signOut(await openWindow(second.url));
  const saved = () => second.call("load_auth_tokens", {}).catch(() => null);
  await expect.poll(saved).toBeNull(); // The page shows it a moment before.
  expect(await second.quit()).toBe(0);

  const third = await startQuorva(home);
  const wall = await openWindow(third.url);
  await wall.getByText("Sign in", { exact: true }).click();
  await fillIn(wall);
  await wall.getByLabel("Password").press("Enter");
  await signOut(wall);
});

test("the card fits into a small window, in every language", async () => {
  const quorva = await startQuorva(makeHome());
  const tooTall: string[] = [];
  for (const language of ["en", "de", "es", "fr", "ko", "zh-CN", "zh-TW"]) {
    await quorva.call("save_setting", { key: "ui_locale", value: language });
    const profile = await newProfile({ viewport: { width: 800, height: 600 }, reducedMotion: "reduce" });
    const window = await profile.newPage();
    await window.goto(quorva.url);
    for (const tab of [0, 1]) {
      await window.getByRole("radio").nth(tab).check({ force: true });
      const isWhole = await window
        .getByRole("dialog")
        .evaluate((card) => card.getBoundingClientRect().bottom <= innerHeight);
      if (!isWhole) tooTall.push(`${language} ${tab}`);
    }
    expect(await window.locator("html").getAttribute("lang")).toBe(language);
  }
  expect(tooTall).toEqual([]);
});

test("signing up says what it waits for, and without a browser shows the address, but never in a log", async () => {
  const home = makeHome();
  mkdirSync(`${home}/bin`);
  writeFileSync(`${home}/bin/xdg-open`, "#!/bin/sh\nsleep 2\nexit 3\n", { mode: 0o755 }); // A long search.
  const window = await openWindow((await startQuorva(home)).url);
  const said: string[] = [];
  window.on("console", (line) => void said.push(line.text()));
  await window.getByRole("checkbox").check();
  const isTold = window.getByText("Create your account in your browser").waitFor();
  await window.getByRole("button", { name: "Sign up with email" }).click();
  await isTold;
  const address = await window.getByRole("textbox", { name: "Address" }).inputValue();
  const code = new URL(address).searchParams.get("state")!;
  await window.getByRole("button", { name: "Close", exact: true }).click();
  await window.getByText("Create your account in your browser").waitFor(); // It still waits.
  const log = readFileSync(`${home}/.local/share/com.quorva.direct/logs/Quorva.log`, "utf8");
  expect(code).not.toBe("");
  expect([...said, log].join("\n")).not.toContain(code);
});

test("where no browser can come back to Quorva, a code signs in", async () => {
  await takePort3000();
  const taken = createServer().listen(3000, "127.0.0.1");
  onTestFinished(() => void taken.close());
  const home = makeHome();
  const nextAddress = catchAddresses(home);
  const quorva = await startSignedIn(home);
  const window = await openWindow(quorva.url);
  await signOut(window);

  await window.getByRole("button", { name: "Sign in with your browser" }).click();
  await window.getByText("Enter this code in your browser").waitFor();
  const browser = await openWindow(await nextAddress());
  await fillIn(browser);
  await browser.getByRole("button").click();
  await signOut(window);
  await browser.getByText("Quorva is signed in").waitFor();
});
