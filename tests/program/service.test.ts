// The web service that Quorva starts by itself, as its callers and the person's browser meet it.
import { execFileSync } from "node:child_process";
import { createHash } from "node:crypto";
import { once } from "node:events";
import { copyFileSync, existsSync, mkdirSync, readdirSync, readlinkSync } from "node:fs";
import { request } from "node:http";
import { connect, createServer } from "node:net";
import { basename } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import { useBrowser } from "./browser";
import { kHost, kService } from "./programs";
import {
  findService,
  killService,
  makeHome,
  removeHome,
  removeInUse,
  serviceOf,
  startQuorva,
  type Quorva,
} from "./quorva";

const newProfile = useBrowser();

interface Tokens {
  access_token: string;
  refresh_token: string;
}
interface Refusal {
  detail: string;
  code?: string;
  error?: string;
}

const anna = { email: "anna@example.org", password: "correct horse", first_name: "Anna", last_name: "B" };

async function ask<Answer = Refusal>(url: string, method = "GET", body?: object, headers = {}) {
  const answer = await fetch(url, {
    method,
    headers,
    body: body && JSON.stringify(body),
    redirect: "manual",
  });
  return { status: answer.status, body: (await answer.json()) as Answer };
}

const bearer = (token: string) => ({ Authorization: `Bearer ${token}` });

async function startService() {
  const home = makeHome();
  const quorva = await startQuorva(home);
  return { home, quorva, service: await serviceOf(quorva) };
}

async function register(service: string, person = anna) {
  const { status, body } = await ask<Tokens>(`${service}/api/v2/auth/register/`, "POST", person);
  expect(status).toBe(200);
  return body;
}

const me = (service: string, token: string) =>
  ask(`${service}/api/v2/users/me`, "GET", undefined, bearer(token));
const refresh = (service: string, refresh_token: string, headers = {}) =>
  ask<Tokens & Refusal>(`${service}/api/v2/auth/refresh/`, "POST", { refresh_token }, headers);

test("a spent refresh token ends the whole sign-in, and no other", async () => {
  const { service } = await startService();
  const other = await register(service);
  const { body: first } = await ask<Tokens>(`${service}/api/v2/auth/login/`, "POST", anna);
  const { body: second } = await refresh(service, first.refresh_token);
  expect((await me(service, second.access_token)).status).toBe(200);
  expect((await refresh(service, second.refresh_token)).status).toBe(200);

  const again = await refresh(service, first.refresh_token);
  expect(again.status).toBe(401);
  expect(again.body.error).toBe(again.body.detail); // With a code: nothing but a new sign-in helps.
  for (const token of [first.access_token, second.access_token]) {
    const answer = await me(service, token);
    expect(answer).toMatchObject({ status: 401, body: { code: "signed_out" } });
  }
  expect((await refresh(service, second.refresh_token)).status).toBe(401);
  expect((await me(service, other.access_token)).status).toBe(200);
});

test("an answer that was lost on its way signs nobody out: the same device may ask again", async () => {
  const { service } = await startService();
  const { refresh_token } = await register(service);
  const device = { "X-Device-Id": "7" };
  await refresh(service, refresh_token, device); // Lost.
  const { status, body } = await refresh(service, refresh_token, device);
  expect(status).toBe(200);
  expect((await me(service, body.access_token)).status).toBe(200);

  // Somebody else who has copied the old token ends the sign-in with it.
  expect((await refresh(service, refresh_token, { "X-Device-Id": "8" })).status).toBe(401);
  expect((await me(service, body.access_token)).status).toBe(401);
});

test("with the account goes everything that hangs on it", async () => {
  const { service } = await startService();
  const { access_token, refresh_token } = await register(service);
  const own = bearer(access_token);
  const consent = {
    consent_type: "telemetry",
    consent_version: "telemetry_v1",
    consent_text_hash: "0".repeat(64),
    app_version: "9.1.1",
    platform: "linux",
  };
  const event = { event_type: "sort_cancelled", timestamp: "2026-01-01T00:00:00+00:00" };
  expect((await ask(`${service}/api/consent/`, "POST", consent, own)).status).toBe(200);
  for (const accepted of [1, 0]) {
    const answer = await ask(`${service}/api/events/`, "POST", { events: [event, "no event"] }, own);
    expect(answer).toEqual({ status: 200, body: { accepted } }); // What arrives twice counts once.
  }
  const preferences = `${service}/api/v2/users/me/preferences`;
  await ask(preferences, "POST", { marketing_email: false }, own);
  const { body: stored } = await ask(preferences, "POST", { product_announcements: true }, own);
  expect(stored).toEqual({ marketing_email: false, product_announcements: true });

  const account = `${service}/api/v2/auth/account/`;
  expect((await ask(account, "DELETE", { confirm: "delete" }, own)).status).toBe(400);
  expect((await ask(account, "DELETE", { confirm: "DELETE" }, own)).body).toEqual({ status: "deleted" });
  expect((await me(service, access_token)).body.code).toBe("account_deleted");
  expect((await refresh(service, refresh_token)).status).toBe(401);

  const anew = bearer((await register(service)).access_token);
  expect((await ask(`${service}/api/events/`, "GET", undefined, anew)).body).toEqual({
    total: 0,
    by_type: {},
  });
  const { body } = await ask(`${service}/api/consent/?consent_type=telemetry`, "GET", undefined, anew);
  expect(body).toEqual({ recorded: false, latest: null });
});

test("a device that nobody is signed in on is known by its own key alone", async () => {
  const { quorva, service } = await startService();
  const tokenOf = async (quorva: Quorva) => bearer(await quorva.call("create_device_jwt", { deviceId: "7" }));
  const own = await tokenOf(quorva);
  const other = await tokenOf((await startService()).quorva); // It only says that it is the same device.

  const events = `${service}/api/events/`;
  await ask(events, "POST", { events: [{ event_type: "app_started" }] }, own);
  expect((await ask(events, "DELETE", undefined, other)).body).toEqual({ deleted: 0 });
  const { body } = await ask(events, "GET", undefined, own);
  expect(body).toEqual({ total: 1, by_type: { app_started: 1 } });

  const forged = { Authorization: own.Authorization.slice(0, -4) + "AAAA" };
  expect((await ask(events, "GET", undefined, forged)).status).toBe(401);
  expect((await ask(`${service}/api/v2/users/me`, "GET", undefined, own)).status).toBe(401);
});

test("the service comes back at the same address after it was killed, and a later Quorva finds it there", async () => {
  const { home, quorva, service } = await startService();
  const { access_token } = await register(service);

  const first = await killService(home);
  expect((await me(service, access_token)).status).toBe(200); // It waits for the next one.
  const second = findService(home)!;
  expect(second).not.toBe(first);

  await quorva.kill();
  expect((await me(service, access_token)).status).toBe(200);
  const later = await startQuorva(home);
  expect(await serviceOf(later)).toBe(service);
  expect(findService(home)).toBe(second);

  // Only the Quorva that opened the address holds it open. When that was killed, it may go on to for a moment.
  process.kill(later.pid, "SIGSTOP");
  await killService(home);
  const address = createServer().listen(Number(new URL(service).port), "127.0.0.1");
  await once(address, "listening");
  process.kill(later.pid, "SIGCONT");
  await sleep(500);
  address.close();
  const status = () =>
    me(service, access_token).then(
      (answer) => answer.status,
      () => "refused",
    );
  await expect.poll(status).toBe(200);
});

test("when its folder was deleted, one new service answers at the same address, and stays", async () => {
  const { home, quorva, service } = await startService();
  const first = findService(home)!;
  await removeInUse(`${home}/.local/share/com.quorva.direct/service`);
  while (existsSync(`/proc/${first}`)) await sleep(100);
  const { access_token } = await register(service);
  const second = findService(home)!;

  await killService(home); // It is looked after as the first one was.
  expect((await me(service, access_token)).status).toBe(200);
  expect(findService(home)).not.toBe(second);
  await quorva.quit();
  expect(await serviceOf(await startQuorva(home))).toBe(service);
});

test("a service that another installation has left running makes way", async () => {
  const home = makeHome();
  const earlier = `${home}/earlier`;
  mkdirSync(earlier);
  for (const file of [kHost, kService]) copyFileSync(file, `${earlier}/${basename(file)}`);
  const first = await startQuorva(home, { program: `${earlier}/quorva-host` });
  const { access_token } = await register(await serviceOf(first));
  await first.quit();

  const quorva = await startQuorva(home);
  expect((await me(await serviceOf(quorva), access_token)).status).toBe(200);
  expect(readlinkSync(`/proc/${findService(home)}/exe`)).toBe(kService);
});

test("the service holds no file of the program, and ends with its folder", async () => {
  const { home, service: address } = await startService();
  await fetch(`${address}/health`); // Now it has opened all that it needs.
  const service = findService(home)!;
  const files = readdirSync(`/proc/${service}/fd`).map((file) => readlinkSync(`/proc/${service}/fd/${file}`));
  const own = new RegExp(
    `^(/dev/null|${home}/.local/share/com.quorva.direct/service(/.*)?|socket:.*|anon_inode:.*)$`,
  );
  expect(files.filter((file) => !own.test(file))).toEqual([]);

  await removeHome(home);
  while (existsSync(`/proc/${service}`)) await sleep(100);
});

test("a connection that its caller gives up is given up by the service, too", async () => {
  const { service } = await startService();
  const { host, port } = new URL(service);
  const caller = connect(Number(port), "127.0.0.1");
  caller.write(`GET /health HTTP/1.1\r\nHost: ${host}\r\n\r\n`);
  caller.once("data", () => caller.end());
  await once(caller, "close"); // Otherwise each call would cost the service an open file.
});

test("only Quorva's own pages can call it from a browser", async () => {
  const { quorva, service } = await startService();
  const page = await (await newProfile()).newPage();
  const callFrom = (address: string) =>
    page.goto(address).then(() =>
      page.evaluate(async (service) => {
        const headers = { Authorization: "Bearer x", "X-Device-Id": "7" };
        return fetch(`${service}/api/v2/users/me`, { headers }).then(
          (answer) => answer.status,
          () => "blocked",
        );
      }, service),
    );
  expect(await callFrom(quorva.url)).toBe(401);
  const { quorva: stranger } = await startService();
  expect(await callFrom(stranger.url)).toBe("blocked");

  const status = await new Promise((resolve) =>
    request(`${service}/health`, { headers: { Host: "quorva.example" } }, (answer) =>
      resolve(answer.statusCode),
    ).end(),
  );
  expect(status).toBe(403);
});

// They can read in the list of processes what Quorva has handed to the browser. Only an administrator can try it.
test.runIf(process.getuid!() === 0)("other users of this computer get no answer", async () => {
  const { service } = await startService();
  const { host, port } = new URL(service);
  const ask = String.raw`exec 3<>/dev/tcp/127.0.0.1/${port}; printf 'GET /health HTTP/1.1\r\nHost: ${host}\r\n\r\n' >&3; head -1 <&3`;
  const answerTo = (uid: number) =>
    execFileSync("bash", ["-c", ask], { cwd: "/", uid, encoding: "utf8" }).trim();
  expect(answerTo(0)).toBe("HTTP/1.1 200 OK");
  expect(answerTo(65_534)).toBe("HTTP/1.1 403 Forbidden");
});

test("pages keep the language in which Quorva has opened them, and refuse people with a page", async () => {
  const { service } = await startService();
  const page = await (await newProfile({ locale: "fr-CA" })).newPage();
  const languageAt = async (path: string) => {
    await page.goto(service + path);
    return page.locator("html").getAttribute("lang");
  };
  expect(await languageAt("/auth/register?tos_acked=1")).toBe("fr");
  expect(await languageAt("/auth/register?tos_acked=1&lang=de")).toBe("de");
  await page.locator("#email").fill("nobody@");
  await page.locator("form").evaluate((form: HTMLFormElement) => ((form.noValidate = true), form.submit()));
  await page.getByRole("alert").waitFor();
  expect(await page.locator("html").getAttribute("lang")).toBe("de");

  expect(await languageAt("/privacy-policy")).toBe("de");
  await page.locator("main a[href='?original']").click();
  await page.getByRole("heading", { name: "Privacy Policy" }).waitFor();
  expect(await page.locator("html").getAttribute("lang")).toBe("en");
  expect(await page.locator("main a[href='?original']").count()).toBe(0);
  expect(await languageAt("/nowhere?lang=%22%3E%3Cscript%3E")).toBe("de");
  expect(await page.locator("h1").count()).toBe(1);
  expect((await ask(`${service}/nowhere`)).body).toMatchObject({ phrase: { code: "service.nothing_here" } });

  expect(await languageAt("/mcp")).toBe("de"); // Only programs have something to say there.
  await page.getByText("antwortet nur Quorva").waitFor();
});

test("whoever signs up gives their names in the order of their language", async () => {
  const { service } = await startService();
  const page = await (await newProfile()).newPage();
  const names = async (language: string) => {
    await page.goto(`${service}/auth/register?tos_acked=1&lang=${language}`);
    await page.locator(":focus").fill("A");
    return page
      .locator(".names input")
      .evaluateAll((fields) => fields.map((field) => [field.id, (field as HTMLInputElement).value]));
  };
  const [given, family] = ["first_name", "last_name"];
  expect(await names("de")).toEqual([[given, "A"], [family, ""]]); // prettier-ignore
  expect(await names("zh-TW")).toEqual([[family, "A"], [given, ""]]); // prettier-ignore
});

test("who signs up in the browser comes back into Quorva by a link", async () => {
  const { service } = await startService();
  const profile = await newProfile();
  const page = await profile.newPage();
  await page.goto(`${service}/auth/register?tos_acked=1&state=a%26b`);
  await page.getByLabel("First name").fill("<b>Anna</b>");
  await page.getByLabel("Email").fill("Anna@Example.org");
  await page.getByLabel("Password").fill("correct horse");
  await page.getByRole("button").click();

  const link = new URL((await page.getByRole("link", { name: "Open Quorva" }).getAttribute("href"))!);
  expect(`${link.protocol}//${link.host}${link.pathname}`).toBe("com.quorva.quorva://auth/complete");
  expect(link.searchParams.get("state")).toBe("a&b");
  const { body } = await me(service, link.searchParams.get("access_token")!);
  expect(body).toMatchObject({ email: "anna@example.org", first_name: "<b>Anna</b>" });
  expect((await refresh(service, link.searchParams.get("refresh_token")!)).status).toBe(200);

  const later = await profile.newPage(); // The first one asks whether to open Quorva, and takes no clicks.
  await later.goto(`${service}/auth/register?tos_acked=1`);
  await later.getByLabel("Email").fill("anna@example.org");
  await later.getByLabel("Password").fill("correct horse");
  await later.getByRole("button").click();
  await later.getByText("already has an account").waitFor();
});

test("a forgotten password is replaced through this user's Quorva alone, once", async () => {
  const { quorva, service } = await startService();
  const { access_token } = await register(service);
  const page = await (await newProfile()).newPage();
  await page.goto(`${service}/auth/reset?code=`);
  expect(await page.getByRole("textbox").count()).toBe(0);

  const address = await quorva.call("get_password_reset_url", {});
  await page.goto(address);
  await page.getByLabel("Email").fill(anna.email);
  await page.getByLabel("New password").fill("another horse");
  await page.getByRole("button").click();
  await page.getByText("Your password is changed").waitFor();
  await page.goto(address);
  expect(await page.getByRole("textbox").count()).toBe(0);

  expect((await me(service, access_token)).status).toBe(401);
  const login = (password: string) => ask(`${service}/api/v2/auth/login/`, "POST", { ...anna, password });
  expect((await login(anna.password)).status).toBe(401);
  expect((await login("another horse")).status).toBe(200);
});

// Fills in the page and answers where the browser is sent from there.
async function authorize(service: string, changes: Record<string, string> = {}) {
  const query = new URLSearchParams({
    response_type: "code",
    client_id: "quorva-desktop",
    redirect_uri: "http://localhost:3000/callback",
    state: "s",
    code_challenge_method: "S256",
    code_challenge: createHash("sha256").update("verifier").digest("base64url"),
    ...changes,
  });
  const answer = await fetch(`${service}/authorize?${query}`, {
    method: "POST",
    body: new URLSearchParams({ email: anna.email, password: anna.password }),
    redirect: "manual",
  });
  return { status: answer.status, address: answer.headers.get("location") };
}

const buyTokens = async (service: string, fields: Record<string, string>) => {
  const answer = await fetch(`${service}/oauth/token`, { method: "POST", body: new URLSearchParams(fields) });
  return { status: answer.status, body: (await answer.json()) as Tokens & Refusal };
};

test("the code of a browser sign-in works once, for the program that began it", async () => {
  const { service } = await startService();
  expect((await authorize(service, { new: "1" })).status).toBe(303); // On the same page one can sign up.
  const newCode = async () => new URL((await authorize(service)).address!).searchParams.get("code")!;
  const right = {
    grant_type: "authorization_code",
    redirect_uri: "http://localhost:3000/callback",
    code_verifier: "verifier",
  };
  for (const wrong of [
    { code_verifier: "other" },
    { redirect_uri: "http://localhost:3000/" },
    { code: "forged" },
  ]) {
    const answer = await buyTokens(service, { ...right, code: await newCode(), ...wrong });
    expect(answer).toMatchObject({ status: 400, body: { error: "invalid_grant" } });
  }
  const code = await newCode();
  const { body } = await buyTokens(service, { ...right, code });
  const consent = `${service}/api/consent/?consent_type=terms_of_service`;
  expect((await ask(consent, "GET", undefined, bearer(body.access_token))).body).toMatchObject({
    recorded: true,
  });
  expect((await buyTokens(service, { ...right, code })).body.error).toBe("invalid_grant");

  for (const redirect_uri of [
    "http://localhost:3000@evil.example/",
    "http://evil.example/",
    "http://localhost:30001/",
  ]) {
    expect(await authorize(service, { redirect_uri })).toEqual({ status: 400, address: null });
  }
  // Such a path, written into the page's own links, would lead to a host of that name.
  expect((await authorize(`${service}/`)).status).toBe(404);
});

test("a device code waits for the person, who then sees in the browser that Quorva is signed in", async () => {
  const { service } = await startService();
  await register(service);
  const start = await fetch(`${service}/oauth/device/code`, { method: "POST" });
  const flow = (await start.json()) as { device_code: string; verification_uri_complete: string };
  const poll = () =>
    buyTokens(service, {
      grant_type: "urn:ietf:params:oauth:grant-type:device_code",
      device_code: flow.device_code,
    });
  const asked = await Promise.all([poll(), poll()]); // One after the other could be slow enough.
  expect(asked.map(({ body }) => body.error).sort()).toEqual(["authorization_pending", "slow_down"]);

  const page = await (await newProfile()).newPage();
  const query = new URLSearchParams({
    device_code: flow.device_code,
    verification_uri: flow.verification_uri_complete,
  });
  await page.goto(`${service}/auth/auth0-start?${query}`);
  await page.getByLabel("Email").fill(anna.email);
  await page.getByLabel("Password").fill(anna.password);
  await page.getByRole("button").click();
  await page.getByText("Almost done").waitFor();

  const { body } = await poll();
  const { device_code } = flow;
  await ask(`${service}/api/v2/auth/auth0-finalize/`, "POST", { device_code }, bearer(body.access_token));
  await page.getByText("Quorva is signed in").waitFor();
  expect((await poll()).body.error).toBe("expired_token");

  query.set("verification_uri", "https://evil.example/activate");
  const elsewhere = await fetch(`${service}/auth/auth0-start?${query}`, { redirect: "manual" });
  expect(elsewhere.status).toBe(400);
});
