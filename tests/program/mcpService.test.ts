// What the service answers to assistants that the official client would never be: careless ones, and hostile ones.
import { createHash } from "node:crypto";
import { expect, test } from "vitest";
import { kEmail, kPassword } from "./quorva";
import { startSharedService } from "./sharedService";

type Fields = Record<string, string>;

const kRedirect = "https://assistant.example/back";
const kVerifier = "a-verifier-that-is-long-enough-for-everybody-0123456789";
const kPing = { jsonrpc: "2.0", id: 1, method: "ping" };

async function start() {
  const service = await startSharedService();
  let callers = 0; // Each call comes from another, so that no test meets the rate limit.
  const ask: typeof service.ask = (method, path, { headers, ...rest } = {}) =>
    service.ask(method, path, { ...rest, headers: { "X-Forwarded-For": `10.0.0.${++callers}`, ...headers } });

  const person = { email: kEmail, password: kPassword };
  const own = (
    await ask<Fields>("POST", "/api/v2/auth/register/", {
      body: { ...person, first_name: "Ann", last_name: "Lee" },
    })
  ).body;
  const register = (uri: string) =>
    ask<Fields>("POST", "/assistants/register", { body: { redirect_uris: [uri] } });
  const client_id = (await register(kRedirect)).body["client_id"]!;

  function consent(changes: Fields = {}, method = "POST") {
    const code_challenge = createHash("sha256").update(kVerifier).digest("base64url");
    const asked = {
      response_type: "code",
      client_id,
      redirect_uri: kRedirect,
      code_challenge,
      code_challenge_method: "S256",
      ...changes,
    };
    return ask(
      method,
      `/assistants/authorize?${new URLSearchParams(asked)}`,
      method === "POST" ? { body: new URLSearchParams(person) } : {},
    );
  }
  const newCode = async () => new URL((await consent()).headers.get("location")!).searchParams.get("code")!;
  function exchange(fields: Fields, path = "/assistants/token") {
    const usual = {
      grant_type: "authorization_code",
      client_id,
      redirect_uri: kRedirect,
      code_verifier: kVerifier,
    };
    return ask<Fields>("POST", path, { body: new URLSearchParams({ ...usual, ...fields }) });
  }
  const newTokens = async () => (await exchange({ code: await newCode() })).body;
  const mcp = (token = "", body: unknown = kPing, headers: Fields = {}) =>
    ask("POST", "/mcp", { token, body, headers });
  return { service, ask, own, register, consent, newCode, exchange, newTokens, mcp };
}

test("an assistant's code and tokens open nothing else, and no other token opens /mcp", async () => {
  const { service, ask, own, newCode, exchange, newTokens, mcp } = await start();
  const { access_token, refresh_token } = await newTokens();

  for (const token of [access_token!, refresh_token!]) {
    for (const [method, path] of [
      ["GET", "/api/v2/users/me"],
      ["POST", "/api/v2/relay/enroll"],
      ["DELETE", "/api/v2/auth/account/"],
    ]) {
      expect((await ask(method!, path!, { token })).status, path).toBe(401);
    }
  }
  expect((await ask("POST", "/api/v2/auth/refresh/", { body: { refresh_token } })).status).toBe(401);
  expect((await exchange({ code: await newCode() }, "/oauth/token")).status).toBe(400);
  expect((await exchange({ grant_type: "refresh_token", refresh_token: own["refresh_token"]! })).status).toBe(
    400,
  );

  const device = await ask<Fields>("POST", "/api/v2/relay/enroll", {
    token: own["access_token"]!,
    body: { device_name: "desk" },
  });
  for (const token of [
    "",
    own["access_token"],
    own["refresh_token"],
    device.body["device_secret"],
    refresh_token,
    await newCode(),
  ]) {
    const { status, headers } = await mcp(token);
    expect([status, headers.get("www-authenticate")]).toEqual([
      401,
      `Bearer resource_metadata="${service.address}/.well-known/oauth-protected-resource/mcp"`,
    ]);
  }
  // Nor does a device's id alone end it.
  const guess = { relay_device_id: device.body["relay_device_id"], device_secret: "guessed" };
  expect((await ask("POST", "/api/v2/relay/disconnect", { body: guess })).status).toBe(401);
  expect((await mcp(access_token)).status).toBe(200);
});

test("only https and loopback are registered, and only what is registered is redirected to", async () => {
  const { register, consent } = await start();
  for (const uri of ["http://localhost:8123/cb?a=b", "http://[::1]:9/", "https://a.example"]) {
    expect(await register(uri), uri).toMatchObject({ status: 201, body: { redirect_uris: [uri] } });
  }
  for (const uri of [
    "http://a.example/",
    "http://localhost.a.example/",
    "http://localhost@a.example/",
    "https://a.example\\@b.example/",
    "https://a.example/#x",
    "https://a.example;script-src */",
    "https://a.example/\r\nSet-Cookie: a",
    "https://a.example/\n",
    "javascript:alert(1)",
    "",
  ]) {
    expect(await register(uri), uri).toMatchObject({ status: 400, body: { error: "invalid_redirect_uri" } });
  }

  for (const method of ["GET", "POST"]) {
    for (const changes of [
      { client_id: "unknown" },
      { redirect_uri: `${kRedirect}/other` },
      { redirect_uri: "https://a.example" },
    ] as Fields[]) {
      const { status, headers } = await consent(changes, method);
      expect([status, headers.get("location")]).toEqual([400, null]);
    }
  }
  for (const [changes, error] of [
    [{ code_challenge_method: "plain" }, "invalid_request"],
    [{ code_challenge: "" }, "invalid_request"],
    [{ response_type: "token" }, "unsupported_response_type"],
    [{ resource: "https://other.example/mcp" }, "invalid_target"],
  ] as [Fields, string][]) {
    const back = new URL((await consent(changes)).headers.get("location")!).searchParams;
    expect([back.get("error"), back.get("code")]).toEqual([error, null]);
  }
});

test("a code is good once, for its own terms; a spent refresh token ends the grant", async () => {
  const { register, newCode, exchange, newTokens, mcp } = await start();
  const refused = { status: 400, body: { error: "invalid_grant" } };
  const client_id = (await register(kRedirect)).body["client_id"]!;
  for (const wrong of [
    { client_id },
    { redirect_uri: `${kRedirect}2` },
    { code_verifier: "another" },
  ] as Fields[]) {
    const code = await newCode();
    expect(await exchange({ code, ...wrong })).toMatchObject(refused);
    expect(await exchange({ code })).toMatchObject(refused);
  }
  const code = await newCode();
  expect(await exchange({ code, resource: "https://other.example/mcp" })).toMatchObject(refused);
  expect((await exchange({ code })).status).toBe(200);
  expect(await exchange({ code })).toMatchObject(refused);

  const renew = (tokens: Fields, more: Fields = {}) =>
    exchange({ grant_type: "refresh_token", refresh_token: tokens["refresh_token"]!, ...more });
  const first = await newTokens();
  expect(await renew(first, { client_id })).toMatchObject(refused);
  const [second, twin] = await Promise.all([renew(first), renew(first)]); // Two calls at once after a pause.
  const third = (await renew(twin.body)).body;
  for (const { access_token } of [second.body, twin.body, third]) {
    expect((await mcp(access_token)).status).toBe(200);
  }
  const guess = { refresh_token: `${first["refresh_token"]!.split(".")[0]}.junk` };
  expect(await renew(guess)).toMatchObject(refused);
  expect((await mcp(third["access_token"])).status).toBe(200);
  expect(await renew(first)).toMatchObject(refused);
  expect(await renew(third)).toMatchObject(refused);
  expect((await mcp(third["access_token"])).status).toBe(401);
});

test("each kind of message gets the answer of the protocol", async () => {
  const { ask, newTokens, mcp } = await start();
  const token = (await newTokens())["access_token"]!;
  const initialize = (protocolVersion: string) => ({
    ...kPing,
    method: "initialize",
    params: { protocolVersion },
  });
  const failing = (code: number) => ({ error: { code } });
  const cases: [message: unknown, status: number, answer: object, revision?: string][] = [
    [
      initialize("2025-03-26"),
      200,
      { result: { protocolVersion: "2025-03-26", instructions: expect.stringContaining("search_files") } },
    ],
    [initialize("2024-11-05"), 200, { result: { protocolVersion: "2025-11-25" } }],
    [{ ...kPing, id: "one" }, 200, { id: "one", result: {} }, "2025-06-18"],
    [{ ...kPing, method: "server/discover" }, 400, { id: 1, ...failing(-32600) }, "2026-07-28"],
    [{ ...kPing, method: "resources/list" }, 200, failing(-32601)],
    [{ ...kPing, method: "tools/call" }, 200, { result: { isError: true } }],
    [{ jsonrpc: "2.0", method: "notifications/initialized" }, 202, {}],
    [[kPing], 400, failing(-32600)],
    [{ ...kPing, id: null }, 400, failing(-32600)],
    [{ ...kPing, method: 5 }, 400, failing(-32600)],
    [new URLSearchParams("no=json"), 400, failing(-32700)],
    [{ ...kPing, params: { long: "x".repeat(100_000) } }, 400, failing(-32700)],
  ];
  for (const [message, status, body, revision] of cases) {
    const answer = await mcp(token, message, revision ? { "MCP-Protocol-Version": revision } : {});
    expect(answer, JSON.stringify(message).slice(0, 80)).toMatchObject({ status, body });
  }
  for (const method of ["GET", "DELETE"]) expect((await ask(method, "/mcp", { token })).status).toBe(405);
  expect((await mcp(token, kPing, { Origin: "https://evil.example" })).status).toBe(403);
});
