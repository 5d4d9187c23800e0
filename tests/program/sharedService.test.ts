// A service that several people share: how it is started, whom Quorva believes, and what strangers can do.
import { spawnSync } from "node:child_process";
import { once } from "node:events";
import { readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { connect } from "node:net";
import { connect as connectTls } from "node:tls";
import { expect, test, vi } from "vitest";
import { startModelServer } from "./modelServer";
import { kHost, kService } from "./programs";
import {
  environmentOf,
  findService,
  kEmail,
  kPassword,
  makeHome,
  serviceOf,
  signUp,
  startQuorva,
} from "./quorva";
import { makeCertificate, pointAt, register, startSharedService, type SharedService } from "./sharedService";

const run = (program: string, words: string[], home = makeHome()) =>
  spawnSync(program, words, { env: environmentOf(home), encoding: "utf8", timeout: 60_000 });

const from = (caller: string) => ({ "X-Forwarded-For": `10.9.9.9, ${caller}` });
const logIn = (service: SharedService, password: string, headers = {}, email = kEmail) =>
  service.ask("POST", "/api/v2/auth/login/", { body: { email, password }, headers });
const eventually = (check: () => unknown) => vi.waitFor(check, { timeout: 60_000, interval: 50 });

test("two Quorvas reach the same account through TLS, and believe no other certificate", async () => {
  const service = await startSharedService({ tls: true });
  const [home, otherHome] = [makeHome(), makeHome()];
  const first = await service.startQuorva(home);
  await signUp(first);
  expect(await serviceOf(first)).toBe(service.address);
  expect(findService(home)).toBeUndefined();

  const person = { email: kEmail, password: kPassword };
  const second = await service.startQuorva(otherHome);
  await second.call("check_session", { token: (await second.call("login", person)).access_token });
  await second.quit();

  for (const SSL_CERT_FILE of [makeCertificate(otherHome).file, ""]) {
    const doubter = await service.startQuorva(otherHome, { environment: { SSL_CERT_FILE } });
    await expect(doubter.call("login", person)).rejects.toMatch(/certificate/i);
    await doubter.quit();
  }
  expect(await service.stop()).toBe(0);
});

test.each([
  "http://192.0.2.7:8080",
  "quorva.example.org",
  "http://127.0.0.1@example.org",
  "ftp://localhost",
  "",
])("Quorva does not start with the address %j", (address) => {
  const home = makeHome();
  pointAt(home, address);
  const { status, stderr } = run(kHost, [], home);
  expect(status).toBe(1);
  expect(stderr).toContain(
    `The address in ${home}/.quorva/service_address is not a safe one. It must begin with https://.`,
  );
});

test("a sign-in stays with the service that gave it", async () => {
  const [home, one, other] = [makeHome(), await startSharedService(), await startSharedService()];
  const startOwn = () => {
    rmSync(`${home}/.quorva/service_address`, { force: true });
    return startQuorva(home);
  };
  const starts = [
    [startOwn, false],
    [startOwn, true],
    [() => one.startQuorva(home), false],
    [() => one.startQuorva(home), true],
    [() => other.startQuorva(home), false],
    [startOwn, false],
  ] as const;
  for (const [index, [start, isSignedIn]] of starts.entries()) {
    const quorva = await start();
    const saved = await quorva.call("load_auth_tokens", {}).catch(() => null);
    expect(saved !== null, `start ${index}`).toBe(isSignedIn);
    if (!saved) await signUp(quorva, `person${index}@example.com`);
    await quorva.quit();
  }
});

test.each([
  ["--address http://example.org --listen 127.0.0.1:0", "--address must be https://"],
  ["--address https://example.org/quorva --listen 127.0.0.1:0", "--address must be https://"],
  ["--address https://example.org --listen 0.0.0.0:0", "passwords would cross the network readable"],
  ["--address https://example.org --listen 127.0.0.1:0 --key k", "belong together"],
  ["--address https://example.org --listen 127.0.0.1:0 --certificate c --key k", "cannot be read"],
  ["--address https://example.org", "--listen must be HOST:PORT"],
  ["--adress https://example.org", "There is no option --adress"],
])("the service does not start with %s", (options, reason) => {
  const { status, stderr } = run(kService, ["--serve", `${makeHome()}/service`, ...options.split(" ")]);
  expect([status, stderr]).toEqual([1, expect.stringContaining(reason)]);
});

test("a damaged database stays as it is, and the service says why it does not start", async () => {
  const service = await startSharedService();
  await register(service);
  await service.stop();
  const file = `${service.folder}/service.db`;
  const whole = readFileSync(file);
  for (const start of [0, 8192]) {
    const damaged = Buffer.from(whole).fill("x", start, start + 8192);
    writeFileSync(file, damaged);
    await expect(service.start()).rejects.toThrow(/service\.db is damaged/);
    expect(readFileSync(file).equals(damaged)).toBe(true);
  }
});

test("once sign-up is closed, no way leads to a new account", async () => {
  const service = await startSharedService();
  await register(service);
  await service.stop();
  await service.start({ openSignUp: false });

  const person = { email: "eve@example.com", password: kPassword };
  const { user_code } = (await service.ask<{ user_code: string }>("POST", "/oauth/device/code")).body;
  const form = new URLSearchParams({ ...person, agreed: "on", user_code });
  const authorize =
    "/authorize?response_type=code&code_challenge_method=S256&code_challenge=c&state=s&redirect_uri=http://localhost:3000/";
  expect((await service.ask("POST", "/api/v2/auth/register/", { body: person })).status).toBe(403);
  for (const page of ["/auth/register", `${authorize}&new=1`, "/activate?&new=1"]) {
    expect((await service.ask("GET", page)).status, page).toBe(403);
    expect((await service.ask("POST", page, { body: form })).status, page).toBe(403);
  }
  expect((await service.ask("GET", authorize)).text).not.toContain("Create an account");
  expect((await logIn(service, kPassword, {}, person.email)).status).toBe(401);
  expect((await logIn(service, kPassword)).status).toBe(200);
});

test("a link from whoever runs the service changes one account's password, once", async () => {
  const service = await startSharedService();
  const token = await register(service);
  await register(service, "bob@example.com");
  const body = new URLSearchParams({ email: "bob@example.com", password: "another horse" });
  writeFileSync(`${service.folder}/reset_code`, "planted");
  const refused = await service.ask("POST", "/auth/reset?code=planted", { body });
  expect([refused.status, refused.text]).toEqual([403, expect.stringContaining("Whoever runs it")]);

  expect(run(kService, ["--reset", service.folder, "nobody@example.com"]).status).toBe(1);
  const link = run(kService, ["--reset", service.folder, kEmail]).stdout.trim();
  expect((await service.ask("POST", link, { body })).status).toBe(200);
  expect((await service.ask("POST", link, { body })).status).toBe(403);
  expect((await service.ask("GET", "/api/v2/users/me", { token })).status).toBe(401);
  expect((await logIn(service, "another horse")).status).toBe(200);
  expect((await logIn(service, kPassword, {}, "bob@example.com")).status).toBe(200);
});

test("who guesses passwords locks out only themselves, and who floods is slowed down", async () => {
  const service = await startSharedService();
  await register(service);
  for (let i = 0; i < 5; i++) expect((await logIn(service, "wrong", from("192.0.2.1"))).status).toBe(401);
  expect((await logIn(service, kPassword, from("192.0.2.1"))).status).toBe(429);
  expect((await logIn(service, kPassword, from("192.0.2.2"))).status).toBe(200);

  // All addresses of one IPv6 network are one caller.
  const flood = Array.from({ length: 33 }, (_, i) =>
    service.ask("POST", "/oauth/device/code", { headers: from(`2001:db8::${i}`) }),
  );
  expect((await Promise.all(flood)).filter(({ status }) => status === 429)).toHaveLength(3);
  expect((await logIn(service, kPassword, from("2001:db8::ffff"))).status).toBe(429);
  expect((await logIn(service, kPassword, from("2001:db8:1::1"))).status).toBe(200);
});

test("without a proxy, nobody chooses whom they count as", async () => {
  const service = await startSharedService({ tls: true });
  for (let i = 0; i < 5; i++) await logIn(service, "wrong", from(`192.0.2.${i}`));
  expect((await logIn(service, "wrong", from("192.0.2.99"))).status).toBe(429);
});

test("it answers at its own address, to Quorva's pages, and tells no paths", async () => {
  const service = await startSharedService();
  const cases = [
    [{ Host: "quorva.example" }, 403],
    [{ Origin: "https://evil.example" }, 403],
    [{ Origin: "http://127.0.0.1:80.evil.example" }, 403],
    [{ Origin: "null" }, 403],
    [{ Origin: "quorva://localhost" }, 200],
    [{ Origin: "http://127.0.0.1:5173" }, 200],
  ] as const;
  for (const [headers, status] of cases) {
    expect((await service.ask("GET", "/health", { headers })).status, JSON.stringify(headers)).toBe(status);
  }
  for (const page of ["/privacy-policy", "/terms-and-conditions", "/ai-disclosures", "/auth/register"]) {
    const { text } = await service.ask("GET", page);
    expect(text, page).toMatch(/whoever runs it (can|could) read/i);
    expect(text, page).not.toMatch(/on this computer|\/tmp\//i);
  }
});

test.each([false, true])("a body above 1 MiB is refused and not read (TLS: %s)", async (tls) => {
  const service = await startSharedService({ tls });
  const { host, port } = new URL(service.address);
  const openFiles = () => readdirSync(`/proc/${service.pid()}/fd`).length;
  const before = openFiles();
  const chunk = `100000\r\n${"x".repeat(1 << 20)}\r\n`;
  for (const rest of [
    "Content-Length: 1048577\r\n\r\n",
    `Transfer-Encoding: chunked\r\n\r\n${chunk.repeat(2)}`,
  ]) {
    const where = { host: "127.0.0.1", port: Number(port) };
    const caller = tls ? connectTls({ ...where, rejectUnauthorized: false }) : connect(where);
    let answer = "";
    caller.on("data", (text: Buffer) => (answer += text.toString())).on("error", () => {});
    caller.write(`POST /api/v2/auth/login/ HTTP/1.1\r\nHost: ${host}\r\n${rest}`);
    await new Promise((resolve) => caller.on("close", resolve));
    expect(answer).toMatch(/^HTTP\/1.1 413/);
  }

  // Nor does anything stay of those who say nothing, or nonsense, and go.
  for (const said of ["", "POST /hea", "\0\0\0\r\n\r\n"]) {
    const caller = connect(Number(port), "127.0.0.1").on("error", () => {});
    await once(caller, "connect");
    caller.end(said).resume();
  }
  expect((await service.ask("POST", "/api/v2/auth/login/", { body: "x".repeat(1_000_000) })).status).toBe(
    400,
  );
  await eventually(() => expect(openFiles()).toBeLessThanOrEqual(before));
});

test("handshakes that fail, as with a browser that doubts the certificate, are not held against anybody", async () => {
  const service = await startSharedService({ tls: true });
  for (let i = 0; i < 100; i++) {
    const caller = connect(Number(new URL(service.address).port), "127.0.0.1").on("error", () => {});
    await new Promise((resolve) => caller.end("no TLS\r\n\r\n").resume().on("close", resolve));
  }
  expect((await service.ask("GET", "/health")).status).toBe(200);
});

test("each account has the model for two calls at a time, and a device without one never", async () => {
  const models = await startModelServer();
  await models.play([
    { role: "ollama", path: "/api/tags", body: '{"models":[{"name":"small"}]}', always: true },
    { role: "ollama", contains: "endless", wait: "for ever", always: true },
    { role: "ollama", text: "Hello", always: true },
  ]);
  const service = await startSharedService({ tls: true, endpoints: models.endpoints });
  const [ann, bob] = [await register(service), await register(service, "bob@example.com")];
  const question = (content: string) => ({ messages: [{ role: "user", content }], current_page: "/" });
  const endless = () => models.requests().filter(({ body }) => body.includes("endless"));

  const hangUp = new AbortController();
  for (let i = 0; i < 40; i++) {
    const init = { method: "POST", headers: { Authorization: `Bearer ${ann}` }, signal: hangUp.signal };
    service.fetch("/api/v2/chat/", { ...init, body: JSON.stringify(question("endless")) }).catch(() => {});
  }
  await eventually(() => expect(endless()).toHaveLength(2));
  const chat = (token: string) => service.ask("POST", "/api/v2/chat/", { token, body: question("Hi") });
  expect((await chat(bob)).body).toEqual({ content: "Hello" });
  expect((await service.ask("POST", "/api/v2/llm/check/", { token: ann })).body).toEqual({ has_model: true });
  expect(endless()).toHaveLength(2);

  hangUp.abort();
  expect((await chat(ann)).body).toEqual({ content: "Hello" });
  const quorva = await service.startQuorva(makeHome());
  expect((await chat(await quorva.call("create_device_jwt", { deviceId: "7" }))).status).toBe(401);
});
