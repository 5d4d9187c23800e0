// The service's side of connecting: the catalog, OAuth, Clio's tokens and its custom action, and the request board.
import { rmSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { kLost } from "../../stand-ins/web_server";
import { kEmail } from "../quorva";
import { register, startSharedService } from "../sharedService";
import { callerAt, startOutside, startWorld, visit } from "./world";

const missingOf = ({ body }: { body: any }) => body.results.map(({ missing }: any) => missing);

test("the catalog says what is missing, until it is there", async () => {
  const { ask, folder, service, addClients } = await startWorld({ hasClients: false });
  const [clio, drive, zotero] = missingOf(await ask("GET", "catalog/"));
  expect(clio).toContain(`${service}/api/integrations/clio/callback`);
  expect(drive).toContain(`${folder}/settings.json`);
  expect(zotero).toBeNull();
  expect(await ask("POST", "google-drive/connect/")).toMatchObject({ status: 503, body: { detail: drive } });

  writeFileSync(`${folder}/settings.json`, "{clio");
  expect(missingOf(await ask("GET", "catalog/"))[0]).toContain("cannot be read");
  addClients();
  expect(missingOf(await ask("GET", "catalog/"))).toEqual([null, null, null]);
  expect((await ask("POST", "clio/connect/?region=EU")).status).toBe(400);
  expect((await ask("POST", "zotero/connect/")).status).toBe(404);
});

test("Drive is connected once for each account, and disconnecting revokes it", async () => {
  const world = await startWorld();
  const { ask, google } = world;
  const first = await world.connect("google-drive");
  expect(first.told).toMatchObject({ provider: "google-drive", label: google.user });
  expect(await visit(first.address)).toMatchObject({ status: 404, link: undefined }); // Its state is spent.
  google.revokeGrants();
  const { page, told } = await world.connect("google-drive");
  expect(google.secrets.filter((secret) => page.includes(secret))).toEqual([]);
  expect((await ask("GET", "connections/")).body.results).toMatchObject([
    { id: told["conn"], status: "active" },
  ]);
  world.expectNoSecretOnDisk();

  const path = `connections/${told["conn"]}/`;
  expect((await (await world.stranger())("DELETE", path)).status).toBe(404);
  google.meddle = () => kLost;
  expect((await ask("DELETE", path)).status).toBe(502);
  google.meddle = (_, answer) => answer();
  expect((await ask("DELETE", path)).status).toBe(204);
  expect([google.hasGrants, await world.statusOf("google-drive")]).toEqual([false, undefined]);
});

test.each([
  ["the person declines", { agrees: false }, "access_denied"],
  ["they untick Drive", { ticksDrive: false }, "ticked"],
])("Quorva is told when %s", async (_, choice, words) => {
  const world = await startWorld();
  Object.assign(world.google, choice);
  expect((await world.connect("google-drive")).told["error"]).toContain(words);
  expect(await world.statusOf("google-drive")).toBeUndefined();
});

test("without its key file the service asks to reconnect", async () => {
  const world = await startWorld();
  await world.connect("google-drive");
  rmSync(`${world.folder}/secrets.key`);
  expect(await world.statusOf("google-drive")).toBe("needs_reauth");
  await world.connect("google-drive");
  expect(await world.statusOf("google-drive")).toBe("active");
});

test("Clio's tokens are picked up once, by their owner", async () => {
  const world = await startWorld();
  const { ask, clio } = world;
  const stranger = await world.stranger();
  const { ticket, conn } = (await world.connect("clio")).told;
  expect((await stranger("GET", "clio/pickup/pending")).status).toBe(204);
  expect((await stranger("GET", `clio/pickup?ticket=${ticket}`)).status).toBe(404);
  expect((await ask("GET", "clio/pickup/pending")).body).toEqual({ ticket });

  const { body } = await ask("GET", `clio/pickup?ticket=${ticket}`);
  expect(body).toMatchObject({
    connection_id: conn,
    region: "US",
    provider_account_id: "4321",
    account_label: clio.user.email,
  });
  expect(clio.isGood(body.access_token)).toBe(true);
  expect(Date.parse(body.expires_at)).toBeGreaterThan(Date.now());
  expect((await ask("GET", `clio/pickup?ticket=${ticket}`)).status).toBe(404);
  expect((await ask("GET", "clio/pickup/pending")).status).toBe(204);
  world.expectNoSecretOnDisk();
});

test("only the caller's own Clio token is renewed, and only Clio's word ends a connection", async () => {
  const world = await startWorld();
  const { ask, clio } = world;
  const { ticket } = (await world.connect("clio")).told;
  const { refresh_token } = (await ask("GET", `clio/pickup?ticket=${ticket}`)).body;
  const refresh = (token = refresh_token, as = ask) =>
    as("POST", "clio/refresh", { region: "US", refresh_token: token });
  const ended = { status: 401, body: { detail: expect.stringContaining("needs_reauth") } };

  const { body } = await refresh();
  expect([clio.isGood(body.access_token), body.refresh_token]).toEqual([true, refresh_token]);
  expect(body.expires_in).toBeGreaterThan(600_000);
  expect(await refresh(clio.grant().refresh_token)).toMatchObject(ended);
  expect(await refresh(refresh_token, await world.stranger())).toMatchObject(ended);
  for (const trouble of [kLost, { status: 503 }, { status: 401, body: { error: "invalid_client" } }]) {
    clio.meddle = () => trouble;
    expect((await refresh()).status).toBe(502);
  }
  expect(await world.statusOf("clio")).toBe("active");

  clio.meddle = (_, answer) => answer();
  clio.revokeGrants();
  expect(await refresh()).toMatchObject(ended);
  expect(await world.statusOf("clio")).toBe("needs_reauth");
});

test("only an address that Clio has just made opens a matter", async () => {
  const world = await startWorld();
  const { ask, clio } = world;
  await world.connect("clio");
  const click = () => clio.clickAction(57, `${world.service}/integrations/clio/open`);
  const forgeries = [
    ["custom_action_nonce", ""],
    ["custom_action_nonce", "guessed"],
    ["user_id", "1"],
    ["subject_url", "/api/v4/matters/58"],
    ["subject_url", "/api/v4/matters/57#"], // The nonce would not reach Clio.
    ["subject_url", "/api/v4/users/who_am_i"],
  ] as const;
  for (const [name, value] of forgeries) {
    const forged = new URL(click());
    forged.searchParams.set(name, value);
    expect(await visit(forged.href), value).toMatchObject({ status: 403, link: undefined });
  }

  clio.expireAccessTokens();
  const address = click();
  const { link, told } = await visit(address);
  expect(link).toContain("://integrations/clio/open?");
  expect((await visit(address)).link).toBeUndefined();
  expect((await (await world.stranger())("POST", "clio/exchange", told)).status).toBe(404);
  expect((await ask("POST", "clio/exchange", told)).body).toMatchObject({
    matter_id: "57",
    matter_subject_url: "/api/v4/matters/57",
  });
  expect((await ask("POST", "clio/exchange", told)).status).toBe(404);
});

test("a slow provider holds nobody up", async () => {
  const world = await startWorld();
  const isAsked = new Promise<void>(
    (asked) => (world.zotero.meddle = () => (asked(), new Promise(() => {}))),
  );
  world.ask("POST", "zotero/connect-with-key", { api_key: world.zotero.key }).catch(() => {});
  await isAsked;
  expect((await world.connect("google-drive")).status).toBe(200);
});

test("a shared service names no path, and asks whose account it is", async () => {
  const { endpoints, settings } = await startOutside();
  const service = await startSharedService({ endpoints });
  const ask = callerAt(service.address, await register(service, kEmail));
  expect(missingOf(await ask("GET", "catalog/")).join()).not.toContain(service.folder);
  writeFileSync(`${service.folder}/settings.json`, settings);

  for (const [answer, connections] of [
    ["decline", 0],
    ["connect", 1],
  ] as const) {
    const { page, link, address } = await visit(
      (await ask("POST", "google-drive/connect/")).body.authorize_url,
    );
    expect([page.includes(kEmail), link]).toEqual([true, undefined]);
    expect((await ask("GET", "connections/")).body.results).toEqual([]);
    const question = /name="question" value="(.+?)"/.exec(page)![1]!;
    const { told } = await visit(address.split("?")[0]!, {
      method: "POST",
      body: new URLSearchParams({ question, answer }),
    });
    expect("error" in told).toBe(answer === "decline");
    expect((await ask("GET", "connections/")).body.results).toHaveLength(connections);
  }
});

test("there is one request for each name, and one vote for each account", async () => {
  const { ask, stranger } = await startWorld();
  const other = await stranger();
  const { request, status } = (await ask("POST", "requests/", { name: " Bücherei " })).body;
  expect([status, request]).toMatchObject([
    "created",
    { display_name: "Bücherei", vote_count: 1, is_mine: true },
  ]);
  await other("POST", "requests/", { name: "BÜCHEREI" });
  expect((await other("POST", "requests/", { name: "bücherei" })).body).toMatchObject({
    status: "voted",
    request: { id: request.id, vote_count: 2, is_mine: false },
  });
  expect((await ask("POST", `requests/${request.id}/vote/`, { vote: false })).body).toMatchObject({
    vote_count: 1,
    has_voted: false,
  });
  expect((await other("GET", "requests/?top=50")).body).toMatchObject({
    results: [{ has_voted: true }],
    mine: [],
  });
  for (const name of [" ", "x".repeat(65)])
    expect((await ask("POST", "requests/", { name })).status).toBe(400);
});
