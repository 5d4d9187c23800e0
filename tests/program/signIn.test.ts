// A person's account, from the first sign-up on, with the service that the program starts by itself.
import { execFileSync } from "node:child_process";
import { readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { useBrowser } from "./browser";
import { kHost } from "./programs";
import {
  environmentOf,
  killService,
  kPassword,
  makeHome,
  signUp,
  startQuorva,
  takePort3000,
  type Quorva,
} from "./quorva";

const newProfile = useBrowser();

const renew = (quorva: Quorva, refreshToken: string) =>
  quorva.call("team_refresh_token", { refreshToken, authUrl: "" });

test("who signs up is still signed in after a restart, and no secret can be read", async () => {
  const home = makeHome();
  const first = await startQuorva(home);
  const { accessToken, refreshToken } = await signUp(first);
  await first.call("check_session", { token: accessToken });
  expect(await first.quit()).toBe(0);

  const second = await startQuorva(home);
  const saved = await second.call("load_auth_tokens", {});
  expect(saved).toEqual({ access_token: accessToken, refresh_token: refreshToken, email: "ann@example.com" });
  await second.call("check_session", { token: saved.access_token });
  const renewed = await renew(second, refreshToken);

  const secrets = [accessToken, refreshToken, kPassword, renewed.access_token, renewed.refresh_token!];
  for (const file of readdirSync(home, { recursive: true, encoding: "utf8" })) {
    const path = `${home}/${file}`;
    if (!statSync(path).isFile()) continue;
    const content = readFileSync(path, "latin1");
    for (const secret of secrets) expect(content.includes(secret), file).toBe(false);
  }
});

test("windows with old tokens stay signed in, however often they are renewed", async () => {
  const quorva = await startQuorva(makeHome());
  const { refreshToken } = await signUp(quorva);
  const held = [refreshToken];
  for (let round = 0; round < 3; ++round) {
    const newest = held.at(-1)!;
    const [first, ...others] = await Promise.all(
      [newest, newest, newest].map((token) => renew(quorva, token)),
    );
    expect(others).toEqual([first, first]); // One renewal for all.
    for (const old of held) expect((await renew(quorva, old)).access_token).toBe(first!.access_token);
    await quorva.call("check_session", { token: first!.access_token });
    held.push(first!.refresh_token!);
  }
});

test("a service that dies signs nobody out", async () => {
  const home = makeHome();
  const quorva = await startQuorva(home);
  const { accessToken, refreshToken } = await signUp(quorva);
  await killService(home);
  await expect.poll(() => renew(quorva, refreshToken).catch(String)).toHaveProperty("access_token");
  await quorva.call("check_session", { token: accessToken });
});

test("whenever the program is killed, the next one is signed in", async () => {
  const home = makeHome();
  let quorva = await startQuorva(home);
  await signUp(quorva);
  for (const wait of [0, 1, 2, 4, 8, 16]) {
    const { refresh_token } = await quorva.call("load_auth_tokens", {});
    void renew(quorva, refresh_token);
    await new Promise((resolve) => setTimeout(resolve, wait));
    await quorva.kill();

    quorva = await startQuorva(home);
    const saved = await quorva.call("load_auth_tokens", {});
    const { access_token } = await renew(quorva, saved.refresh_token);
    await quorva.call("check_session", { token: access_token });
  }
});

test("a sign-in that the service has ended is refused, and a damaged file is told", async () => {
  const home = makeHome();
  const quorva = await startQuorva(home);
  const { accessToken, refreshToken } = await signUp(quorva);
  await quorva.call("logout_account", { refreshToken });
  await expect(renew(quorva, refreshToken)).rejects.toMatch(/^Team token refresh failed: 401: /);
  await expect(quorva.call("check_session", { token: accessToken })).rejects.toMatch(
    /^AUTH_EXPIRED_401: {.*"code"/,
  );

  writeFileSync(`${home}/.quorva/auth.json`, "{");
  await expect(quorva.call("load_auth_tokens", {})).rejects.toMatch(/^Invalid auth file: /);
  expect(await quorva.quit()).toBe(0);
  const next = await startQuorva(home);
  await expect(next.call("load_auth_tokens", {})).rejects.toMatch(/^Invalid auth file: /);
  await signUp(next, "ben@example.com");
  expect((await next.call("load_auth_tokens", {})).email).toBe("ben@example.com");
});

async function fillIn(page: Page, fields: Record<string, string>) {
  for (const [label, text] of Object.entries(fields)) await page.getByLabel(label).fill(text);
  await page.getByRole("button").click();
}

test("who signs in on the pages in the browser is signed in here, and the port is free again", async () => {
  await takePort3000();
  const quorva = await startQuorva(makeHome());
  await signUp(quorva);
  const page = await (await newProfile()).newPage();
  for (let round = 0; round < 2; ++round) {
    const { authorize_url, state } = await quorva.call("begin_browser_sign_in", { connection: null });
    const signedIn = quorva.call("await_browser_sign_in", { state });
    await page.goto(authorize_url);
    await fillIn(page, { Email: "ann@example.com", Password: kPassword });
    await page.getByText("You can close this page and go back to Quorva.").waitFor();
    await quorva.call("check_session", { token: (await signedIn).access_token });
  }
});

test("who quits does not wait for somebody in a browser", async () => {
  await takePort3000();
  const quorva = await startQuorva(makeHome());
  const { state } = await quorva.call("begin_browser_sign_in", { connection: null });
  const signedIn = expect(quorva.call("await_browser_sign_in", { state })).rejects.toBe("cancelled");
  expect(await quorva.quit()).toBe(0);
  await signedIn;
});

test("a device code is bought once the person has agreed", async () => {
  const quorva = await startQuorva(makeHome());
  await signUp(quorva);
  const flow = await quorva.call("start_device_flow", {});
  const poll = () => quorva.call("poll_device_flow", { deviceCode: flow.device_code });
  await expect(poll()).rejects.toBe("authorization_pending");

  const page = await (await newProfile()).newPage();
  await page.goto(flow.verification_uri_complete!);
  await fillIn(page, { Email: "ann@example.com", Password: kPassword });
  await page.getByText("All done").waitFor();
  await quorva.call("check_session", { token: (await poll()).access_token });
});

test("who signs up in the browser comes back by a link, which works once", async () => {
  const home = makeHome();
  const quorva = await startQuorva(home);
  const state = await quorva.call("begin_web_auth", {});
  const service = new URL((await quorva.call("start_device_flow", {})).verification_uri).origin;
  const page = await (await newProfile()).newPage();
  await page.goto(`${service}/auth/register?tos_acked=1&state=${state}`);
  await fillIn(page, { "First name": "Ann", Email: "ann@example.com", Password: kPassword });
  const link = await page.getByRole("link", { name: "Open Quorva" }).getAttribute("href");

  const open = (link: string) =>
    expect(() => execFileSync(kHost, [link], { env: environmentOf(home), stdio: "ignore" })).toThrow(); // It hands the link over and goes.
  open(link!.replace(state, "forged"));
  open(link!);
  open(link!);
  open("com.quorva.quorva://invite/last");
  await expect.poll(() => quorva.events.at(-1)?.event).toBe("invite-received");
  const signIns = quorva.events.filter(({ event }) => event === "auth-complete");
  expect(signIns).toHaveLength(1);
  const { access_token } = signIns[0]!.payload as { access_token: string };
  await quorva.call("check_session", { token: access_token });
});

test("usage events reach the service, before anybody signs in and after", async () => {
  const home = makeHome();
  const quorva = await startQuorva(home);
  await quorva.call("set_analytics_opt_in", { enabled: true });
  const flush = async () => {
    await quorva.call("track_event", { eventType: "page_view", properties: { page: "/" } });
    await quorva.call("flush_analytics", {});
    return quorva.call("get_analytics_queue_size", {});
  };
  await expect.poll(flush).toBe(0); // The start has events of its own, which may come in between.
  const { accessToken, refreshToken } = await signUp(quorva);
  await quorva.call("set_analytics_token", { token: accessToken });
  await renew(quorva, refreshToken);
  await expect.poll(flush).toBe(0);
  await quorva.call("clear_auth_tokens", {});
  await expect.poll(flush).toBe(0);

  await killService(home);
  await quorva.call("track_event", { eventType: "page_view", properties: { page: "/" } });
  expect(await quorva.quit()).toBe(0);
  const next = await startQuorva(home);
  expect(await next.call("load_analytics_offline", {})).toBeGreaterThan(0);
});
