// Teams at a shared service: through the pages and the admin console, and call by call.
import { execFileSync, spawnSync } from "node:child_process";
import axe from "axe-core";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { claimsOf } from "../../ui/account/tokenClaims";
import { useBrowser } from "./browser";
import { kHost, kService } from "./programs";
import {
  catchAddresses,
  environmentOf,
  kEmail,
  kPassword,
  makeHome,
  signUp,
  startSignedIn,
  type Quorva,
} from "./quorva";
import { makeTeam, register, startSharedService, type SharedService } from "./sharedService";

const newProfile = useBrowser();

async function open(address: string) {
  const page = await (await newProfile({ ignoreHTTPSErrors: true })).newPage();
  await page.goto(address);
  return page;
}
const openWindow = (quorva: Quorva, path: string, hash = "") =>
  open(quorva.url.replace("/?", `${path}?`) + hash);
const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();
const goTo = async (page: Page, section: string) => {
  await page.getByRole("link", { name: "Settings", exact: true }).click();
  await page
    .getByRole("navigation", { name: "Settings sections" })
    .getByRole("link", { name: section })
    .click();
};

// The service's pages are in none of the pictures, where the program's own are checked.
async function expectNoBarriers(page: Page) {
  await page.evaluate(() => Promise.all(document.getAnimations().map(({ finished }) => finished)));
  await page.evaluate(axe.source);
  const { violations } = await page.evaluate(() => (window as unknown as { axe: typeof axe }).axe.run());
  expect(violations.map(({ id, nodes }) => `${id}: ${nodes[0]!.html}`)).toEqual([]);
}

test("an owner passes on a link; the colleague joins, has the locks and the corrected names, and once removed no more", async () => {
  const service = await startSharedService({ tls: true });
  const [annsHome, bobsHome] = [makeHome(), makeHome()];
  const opened = catchAddresses(annsHome);
  const ann = await service.startQuorva(annsHome);
  await signUp(ann);
  await service.stop();
  await service.start({ openSignUp: false });

  const annsWindow = await openWindow(ann, "/settings", "#team");
  await annsWindow.getByRole("banner").getByText("no model").waitFor();
  await annsWindow.getByLabel("Team name").fill("Harbor <Studio>");
  await annsWindow.getByRole("button", { name: "Create team" }).dblclick();
  await press(annsWindow, "Open admin console");
  expect(await annsWindow.getByText("can't reach this service").count()).toBe(0);

  const console = await open(await opened());
  await expectNoBarriers(console);
  await console.getByLabel("Email").fill(kEmail);
  await console.getByLabel("Password").fill(kPassword);
  await press(console, "Sign in");
  await console.getByLabel("Where AI runs").check();
  await console.getByLabel("Error reporting").check();
  await press(console, "Save locks");
  await console.getByText("Saved.").waitFor();
  await console.getByLabel("Email").fill("Bob@example.com");
  await press(console, "Make link");
  const invitation = await open(await console.getByLabel("Invitation link").inputValue());
  await expectNoBarriers(console);
  await invitation.getByRole("heading", { name: "Join Harbor <Studio> on Quorva" }).waitFor();
  await invitation.getByText(`echo ${service.address} > ~/.quorva/service_address`).waitFor();
  await expectNoBarriers(invitation);

  const bob = await service.startQuorva(bobsHome);
  const bobsWindow = await openWindow(bob, "/");
  await bobsWindow.getByText("Welcome to Quorva").waitFor();
  const link = await invitation.getByRole("link", { name: "Open in Quorva" }).getAttribute("href");
  spawnSync(kHost, [link!], { env: environmentOf(bobsHome) });
  await bobsWindow.getByText(`Invited by ${kEmail}, role: member`).waitFor();
  await bobsWindow.getByLabel("Password", { exact: true }).fill("Bob's own horse");
  await bobsWindow.getByLabel("Confirm password").fill("Bob's own horse");
  await press(bobsWindow, "Accept invite");
  await bobsWindow.getByRole("button", { name: "Harbor <Studio>" }).waitFor();
  await goTo(bobsWindow, "General");
  await bobsWindow.getByRole("img", { name: "Locked by team policy" }).waitFor();

  const { access_token: token } = await ann.call("load_auth_tokens", {});
  const teamId = claimsOf(token)["team_id"] as string;
  const correct = async (name: string) => {
    const hlc = `${Date.now()}:0:ann`;
    const event = { id: hlc, hlc, operation: "update", targetType: "entity", targetId: name };
    const body = { deviceId: "ann", events: [{ ...event, payload: { name, kind: "person" } }] };
    const pushed = await service.ask("POST", "/api/v2/sync/push/", {
      token,
      body,
      headers: { "X-Team-ID": teamId },
    });
    expect(pushed.body["accepted"]).toBe(1);
  };
  const found = async (query: string) => (await bob.call("search_entities_cmd", { query })).length;
  await correct("Kay Lee");
  await goTo(bobsWindow, "Account");
  await bobsWindow.getByRole("main").getByRole("button", { name: "Sync now" }).click();
  await expect.poll(() => found("Kay Lee")).toBe(1);

  console.once("dialog", (question) => void question.accept());
  await console.goto(console.url());
  await expectNoBarriers(console);
  await press(console, "Remove bob@example.com");
  await console.getByText("bob@example.com").waitFor({ state: "detached" });
  await correct("Noor Poe");
  const his = { token: (await bob.call("load_auth_tokens", {})).access_token, teamId, deviceId: "bob" };
  expect((await bob.call("sync_knowledge_graph", his)).errors).not.toEqual([]);
  expect(await found("Noor Poe")).toBe(0);

  await goTo(bobsWindow, "Team");
  await bobsWindow.getByText("You don't have a team yet").waitFor();
  await bobsWindow.getByRole("button", { name: "Personal" }).waitFor();
  await expect.poll(() => bob.call("get_cached_policy", {})).toBeNull();
  await goTo(bobsWindow, "General");
  await bobsWindow.getByRole("link", { name: "Manage privacy settings" }).click();
  await bob.call("check_session", { token: his.token });
}, 300_000);

test("a switch outlasts a restart, and signs out no window that still has the old tokens", async () => {
  const service = await startSharedService();
  const home = makeHome();
  const first = await service.startQuorva(home);
  const old = await signUp(first);
  const teamId = await makeTeam(service, old.accessToken);
  const body = { locked_settings: ["ai_strategy"] };
  await service.ask("PATCH", `/api/v2/teams/${teamId}/policy/`, { token: old.accessToken, body });

  const switchTo = async (page: Page, from: string, to: RegExp) => {
    await press(page, from);
    const choice = page.getByRole("menuitemradio", { name: to });
    await choice.click();
    await choice.waitFor({ state: "hidden" });
  };
  const page = await openWindow(first, "/");
  const wish = page.getByRole("main").getByRole("textbox");
  await wish.fill("Sort my ");
  await switchTo(page, "Harbor Studio", /Personal account/);
  expect(await wish.inputValue()).toBe("Sort my ");
  expect(await first.call("get_cached_policy", {})).toBeNull();
  const late = await first.call("team_refresh_token", { refreshToken: old.refreshToken, authUrl: "" });
  expect(late.refresh_token).toBe((await first.call("load_auth_tokens", {})).refresh_token);
  await page.close();
  await first.quit();

  const second = await service.startQuorva(home);
  const later = await openWindow(second, "/settings", "#team");
  await later.getByText("You're already on a team").waitFor();
  await switchTo(later, "Personal", /Harbor Studio/);
  await later.getByRole("heading", { name: "Harbor Studio" }).waitFor();
  expect(await second.call("get_cached_policy", {})).toEqual(body);
  const { refresh_token: refreshToken } = await second.call("load_auth_tokens", {});
  const renewed = await second.call("team_refresh_token", { refreshToken, authUrl: "" });
  expect(claimsOf(renewed.access_token)).toMatchObject({ team_id: teamId, role: "owner" });
});

test("with only this computer's service, the pages lead to the guide for a shared one, and nobody is invited", async () => {
  const home = makeHome();
  const opened = catchAddresses(home);
  const quorva = await startSignedIn(home);
  for (const [path, hash] of [
    ["/settings", "#team"],
    ["/settings", "#account"],
    ["/refer", ""],
  ] as const) {
    const page = await openWindow(quorva, path, hash);
    await page.getByRole("link", { name: "How to run a shared service" }).click();
    await page.getByRole("heading", { name: "Running a shared service" }).waitFor();
  }

  const page = await openWindow(quorva, "/settings", "#team");
  await page.getByLabel("Team name").fill("Harbor Studio");
  await press(page, "Create team");
  await page.getByText("(you)").waitFor();
  expect(await page.getByText("Nobody else is here yet").count()).toBe(0);
  await press(page, "Manage team");
  const console = await open(await opened());
  await console.getByLabel("Email").fill(kEmail);
  await console.getByLabel("Password").fill(kPassword);
  await press(console, "Sign in");
  await console.getByText("nobody else could open an invitation").waitFor();
  expect(await console.getByRole("button", { name: "Make link" }).count()).toBe(0);
});

async function startTeam() {
  const service = await startSharedService();
  const owner = await register(service);
  const id = await makeTeam(service, owner, [
    { email: "max@example.com" },
    { email: "ada@example.com", role: "admin" },
  ]);
  const [member, admin] = [await logIn(service, "max@example.com"), await logIn(service, "ada@example.com")];
  const team = `/api/v2/teams/${id}`;
  const invite = async (email: string, token = owner) =>
    (await service.ask<{ token: string }>("POST", `${team}/invites/`, { token, body: { email } })).body.token;
  const accept = (token: string, password = kPassword) =>
    service.ask("POST", "/api/v2/auth/accept-invite/", { body: { token, password } });
  return { service, id, team, owner, member, admin, invite, accept };
}

async function logIn(service: SharedService, email: string) {
  const body = { email, password: kPassword };
  return (await service.ask<{ access_token: string }>("POST", "/api/v2/auth/login/", { body })).body
    .access_token;
}
const idOf = (token: string) => claimsOf(token)["sub"] as string;

test("only owner and admins change a team, and the oldest member inherits it", async () => {
  const { service, team, owner, member, admin } = await startTeam();
  const invitation = { email: "new@example.com" };
  const cases = [
    [member, "POST", `${team}/invites/`, invitation, 403],
    [member, "PATCH", `${team}/policy/`, { locked_settings: [] }, 403],
    [member, "DELETE", `${team}/members/${idOf(admin)}/`, undefined, 403],
    [admin, "DELETE", `${team}/members/${idOf(owner)}/`, undefined, 403],
    [owner, "DELETE", `${team}/members/${idOf(owner)}/`, undefined, 403],
    [admin, "POST", `${team}/invites/`, { ...invitation, role: "owner" }, 400],
    [admin, "POST", `${team}/invites/`, { email: "MAX@example.com" }, 409],
    [admin, "PATCH", `${team}/policy/`, { locked_settings: ["theme"] }, 400],
    [admin, "POST", `${team}/invites/`, invitation, 201],
    [admin, "PATCH", `${team}/policy/`, { locked_settings: ["auto_update"] }, 200],
    [member, "POST", "/api/v2/teams/", { name: "Mine", billing_email: kEmail }, 409],
  ] as const;
  for (const [index, [token, method, path, body, status]] of cases.entries()) {
    expect((await service.ask(method, path, { token, body })).status, `case ${index}`).toBe(status);
  }

  const leave = async (token: string) =>
    (await service.ask("DELETE", "/api/v2/auth/account/", { token, body: { confirm: "DELETE" } })).status;
  expect(await leave(owner)).toBe(200);
  expect((await service.ask("GET", team, { token: admin })).body).toMatchObject({
    members: [
      { email: "max@example.com", role: "owner" },
      { email: "ada@example.com", role: "admin" },
    ],
    policy: { locked_settings: ["auto_update"] },
  });
  expect([await leave(member), await leave(admin)]).toEqual([200, 200]);
  expect(sql(service, "SELECT count(*) FROM teams")).toBe("0");
});

const sql = (service: SharedService, statement: string) =>
  execFileSync("sqlite3", ["-cmd", ".timeout 9000", `${service.folder}/service.db`, statement], {
    encoding: "utf8",
  }).trim();

test("an invitation steals no account, works once, and ends with its time or its inviter", async () => {
  const { service, team, owner, admin, invite, accept } = await startTeam();
  await register(service, "vic@example.com");
  const forVic = await invite("vic@example.com");
  expect(sql(service, ".dump")).not.toContain(forVic);
  for (let i = 0; i < 5; i++) expect((await accept(forVic, "the thief's own")).status).toBe(401);
  expect((await accept(forVic)).status).toBe(429);
  sql(service, "DELETE FROM sign_in_attempts");

  const twice = await Promise.all([accept(forVic), accept(forVic)]);
  expect(twice.map(({ status }) => status).sort()).toEqual([200, 409]);
  expect((await accept(forVic)).text).toContain("already accepted");
  expect((await service.ask("GET", `/api/v2/invites/${forVic}/preview/`)).body["accepted"]).toBe(true);

  const [replaced, old] = [await invite("old@example.com"), await invite("old@example.com")];
  const ofAdmin = await invite("backdoor@example.com", admin);
  await service.ask("DELETE", `${team}/members/${idOf(admin)}/`, { token: owner });
  sql(service, "UPDATE invitations SET ends_at = ends_at - 7 * 86400 WHERE email = 'old@example.com'");
  for (const token of [replaced, old, ofAdmin]) expect((await accept(token)).text).toContain("expired");
  expect(sql(service, "SELECT count(*) FROM accounts")).toBe("4");
});

test("the console's password and cookie open nothing else, and no other page can use its forms", async () => {
  const { service, id, owner, member } = await startTeam();
  const password = "for the console";
  await service.ask("POST", "/api/v2/auth/set-password/", { token: owner, body: { password } });
  const visit = async (email: string, password: string) => {
    const { headers } = await service.ask("POST", "/teams", {
      body: new URLSearchParams({ email, password }),
    });
    return { Cookie: headers.get("set-cookie")?.split(";")[0] ?? "" };
  };
  const [owners, members] = [await visit(kEmail, password), await visit("max@example.com", kPassword)];
  const statusWith = async (headers: Record<string, string>) =>
    (await service.ask("GET", `/teams/${id}`, { headers })).status;
  expect([await statusWith(owners), await statusWith(members)]).toEqual([200, 200]);
  expect(
    (await service.ask("POST", "/api/v2/auth/login/", { body: { email: kEmail, password } })).status,
  ).toBe(401);
  expect((await service.ask("GET", "/api/v2/users/me", { headers: owners })).status).toBe(401);

  const body = new URLSearchParams({ action: "remove", account: idOf(member) });
  const remove = async (headers: Record<string, string>) =>
    (await service.ask("POST", `/teams/${id}`, { body, headers })).status;
  expect(await remove(members)).toBe(403);
  expect(await remove({ ...owners, Origin: "http://127.0.0.1:1" })).toBe(403);
  expect(await remove({ ...owners, Origin: service.address })).toBe(303);
  expect(await statusWith(members)).toBe(403);

  const link = execFileSync(kService, ["--reset", service.folder, kEmail], { encoding: "utf8" }).trim();
  await service.ask("POST", link, { body: new URLSearchParams({ password: "another horse" }) });
  expect([await statusWith(owners), await statusWith(await visit(kEmail, password))]).toEqual([401, 401]);
});

test("a referral link counts the accounts that are made through it", async () => {
  const service = await startSharedService({ tls: true });
  const quorva = await service.startQuorva(makeHome());
  await signUp(quorva);
  const window = await openWindow(quorva, "/refer");
  const page = await open(await window.getByLabel("Your referral link").inputValue());
  for (const email of [kEmail, "bob@example.com"]) {
    await page.getByLabel("Email").fill(email);
    await page.getByLabel("Password").fill(kPassword);
    await page.getByRole("checkbox").check();
    await Promise.all([page.waitForEvent("load"), press(page, "Create account")]);
  }
  await page.getByText(`echo ${service.address}`).waitFor();
  await expectNoBarriers(page);
  await register(service, "eve@example.com");
  await window.reload();
  expect(await window.getByRole("definition").textContent()).toBe("1");
});
