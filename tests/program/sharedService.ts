// A shared service, started as whoever runs one starts it, and Quorvas that are pointed at it.
//
//   const service = await startSharedService();
//   const quorva = await service.startQuorva(makeHome());
//   const { accessToken } = await signUp(quorva);
//   await service.ask("GET", "/api/v2/users/me", { token: accessToken });
import { execFileSync, spawn, type ChildProcess } from "node:child_process";
import { randomInt } from "node:crypto";
import { once } from "node:events";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { request as plainRequest, type IncomingMessage } from "node:http";
import { request as tlsRequest } from "node:https";
import { buffer } from "node:stream/consumers";
import { expect, onTestFinished } from "vitest";
import { kService } from "./programs";
import { environmentOf, kEmail, kNoModels, kPassword, makeHome, startQuorva } from "./quorva";

export type SharedService = Awaited<ReturnType<typeof startSharedService>>;

interface Question {
  token?: string;
  body?: unknown; // Sent as JSON, or as a form when it is URLSearchParams.
  headers?: Record<string, string>;
}

// `endpoints` names its model server, as with `startQuorva`. Without `tls` it is as behind a reverse proxy, so
// X-Forwarded-For tells who calls; each caller has 30 sign-ins a minute.
export async function startSharedService({ tls = false, openSignUp = true, endpoints = "" } = {}) {
  const home = makeHome();
  const folder = `${home}/service`;
  const certificate = tls ? makeCertificate(home) : undefined;
  let port = 0;
  let program: ChildProcess | undefined;
  const address = () => (tls ? `https://localhost:${port}` : `http://127.0.0.1:${port}`);

  async function start(options = { openSignUp }) {
    const words = ["--serve", folder, "--address", address(), "--listen", `127.0.0.1:${port}`];
    if (certificate) words.push("--certificate", certificate.file, "--key", certificate.key);
    if (options.openSignUp) words.push("--open-sign-up");
    const env = { ...environmentOf(home), QUORVA_ENDPOINTS: `${kNoModels};${endpoints}` };
    const started = spawn(kService, words, { env, stdio: ["ignore", "pipe", "pipe"] });
    program = started;
    let said = "";
    started.stderr.on("data", (text: Buffer) => (said = (said + text.toString()).slice(-2000)));
    await new Promise((resolve, reject) => {
      started.stdout.once("data", resolve);
      started.once("close", () => reject(new Error(said)));
    });
  }

  // Answers the exit code.
  async function end(signal: NodeJS.Signals) {
    if (program?.exitCode === null && program.signalCode === null) {
      program.kill(signal);
      await once(program, "exit");
    }
    return program?.exitCode;
  }
  onTestFinished(async () => void (await end("SIGKILL")));

  // Below the ports that the system hands out by itself, so that nobody takes it while the service is down.
  for (;;) {
    port = randomInt(10_000, 32_000);
    try {
      await start();
      break;
    } catch (error) {
      if (!String(error).includes("already in use")) throw error;
    }
  }

  // Node's own `fetch` cannot be told of a certificate.
  async function fetch(url: string | URL, init: RequestInit = {}) {
    const wanted = new Request(new URL(url, address()), init);
    const sent = (tls ? tlsRequest : plainRequest)(wanted.url, {
      method: wanted.method,
      headers: Object.fromEntries(wanted.headers),
      ca: certificate && readFileSync(certificate.file),
      agent: false,
      signal: init.signal ?? undefined,
    });
    const body = Buffer.from(await wanted.arrayBuffer());
    if (body.length > 0) sent.setHeader("Content-Length", body.length);
    const [answer] = (await once(sent.end(body), "response")) as [IncomingMessage];
    const headers = Object.entries(answer.headers).map(([name, value]) => [name, String(value)]);
    const bytes = await buffer(answer);
    return new Response(bytes.length > 0 ? new Uint8Array(bytes) : null, {
      status: answer.statusCode!,
      headers: headers as [string, string][],
    });
  }

  async function ask<Answer = Record<string, unknown>>(
    method: string,
    path: string,
    { token, body, headers = {} }: Question = {},
  ) {
    const answer = await fetch(path, {
      method,
      headers: token ? { Authorization: `Bearer ${token}`, ...headers } : headers,
      body: body instanceof URLSearchParams ? body : body === undefined ? null : JSON.stringify(body),
    });
    const text = await answer.text();
    const isJson = text && answer.headers.get("content-type") === "application/json";
    return {
      status: answer.status,
      headers: answer.headers,
      text,
      body: (isJson ? JSON.parse(text) : {}) as Answer,
    };
  }

  return {
    address: address(),
    folder,
    pid: () => program!.pid!,
    fetch,
    ask,
    start, // Again, at the same address.
    stop: () => end("SIGTERM"),
    kill: () => end("SIGKILL"),

    startQuorva(home: string, options: Parameters<typeof startQuorva>[1] = {}) {
      pointAt(home, address());
      const trust = certificate ? { SSL_CERT_FILE: certificate.file } : {};
      return startQuorva(home, { ...options, environment: { ...trust, ...options.environment } });
    },
  };
}

// For the next start of Quorva in this home.
export function pointAt(home: string, address: string) {
  mkdirSync(`${home}/.quorva`, { recursive: true, mode: 0o700 });
  writeFileSync(`${home}/.quorva/service_address`, `${address}\n`, { mode: 0o600 });
}

// Self-signed, as docs/shared-service.md tells.
export function makeCertificate(folder: string, host = "localhost") {
  const [file, key] = [`${folder}/certificate.pem`, `${folder}/key.pem`];
  const kind = "req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -days 2".split(" ");
  const names = ["-subj", `/CN=${host}`, "-addext", `subjectAltName=DNS:${host}`];
  execFileSync("openssl", [...kind, ...names, "-keyout", key, "-out", file], { stdio: "ignore" });
  return { file, key };
}

// Answers the new account's access token.
export async function register(service: SharedService, email = kEmail) {
  const body = { email, password: kPassword };
  const answer = await service.ask<{ access_token: string }>("POST", "/api/v2/auth/register/", { body });
  expect(answer.status).toBe(200);
  return answer.body.access_token;
}

// Answers its id. Whoever has no account yet gets one by the invitation.
export async function makeTeam(
  service: SharedService,
  ownerToken: string,
  members: { email: string; password?: string; role?: string }[] = [],
) {
  const made = await service.ask<{ team: { id: string } }>("POST", "/api/v2/teams/", {
    token: ownerToken,
    body: { name: "Harbor Studio", billing_email: "billing@example.com" },
  });
  expect(made.status).toBe(201);
  const { id } = made.body.team;
  for (const member of members) await joinTeam(service, id, ownerToken, member);
  return id;
}

export async function joinTeam(
  service: SharedService,
  teamId: string,
  ownerToken: string,
  { email, password = kPassword, role = "member" }: { email: string; password?: string; role?: string },
) {
  const invited = await service.ask("POST", `/api/v2/teams/${teamId}/invites/`, {
    token: ownerToken,
    body: { email, role },
  });
  const body = { token: invited.body["token"], password };
  expect((await service.ask("POST", "/api/v2/auth/accept-invite/", { body })).status).toBe(200);
}
