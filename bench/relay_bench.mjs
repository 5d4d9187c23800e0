// An assistant's tool call, through the real service and the websocket, beside the same question as a page's command.
import { spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { connect } from "node:net";
import { createInterface } from "node:readline";
import { startCore } from "./core.mjs";

const kEntities = 10_000;
const kPerson = { email: "ann@example.com", password: "correct horse battery staple" };

const home = mkdtempSync("/tmp/quorva-relay-");
const models = spawn("node", ["tests/stand-ins/model_server.mjs", "/dev/null"], {
  stdio: ["pipe", "pipe", "inherit"],
});
const [modelUrl] = await once(createInterface(models.stdout), "line");
const { call, quit } = await startCore(home, { endpoints: `openai=${modelUrl}/openai` });

// Ten people in each file, whom no other names.
async function fillGraph() {
  const word = (number) =>
    [...number.toString(26)].map((digit) => String.fromCharCode(97 + parseInt(digit, 26))).join("");
  mkdirSync(`${home}/Papers`);
  for (let first = 0; first < kEntities; first += 10) {
    const people = Array.from({ length: 10 }, (_, next) => `Ann B${word(1000 + first + next)}`);
    writeFileSync(`${home}/Papers/${first}.txt`, `letter to ${people.join(", ")}`);
  }
  for (const key of ["tos_accepted", "content_analysis_enabled"])
    await call("save_setting", { key, value: "true" });
  await call("save_llm_settings", { request: { strategy: "byok", openaiApiKey: "sk-1" } });
  while ((await call("ingest_directory", { directory: `${home}/Papers`, deviceId: "bench" })).remaining);
  const { entityCount } = await call("get_kg_stats_cmd");
  if (entityCount < kEntities) throw new Error(`The graph has only ${entityCount} entities`);
}

async function signInAssistant(service) {
  const post = (path, body) => fetch(service + path, { method: "POST", body, redirect: "manual" });
  const redirect_uri = "http://127.0.0.1:1/";
  const { client_id } = await (
    await post("/assistants/register", JSON.stringify({ redirect_uris: [redirect_uri] }))
  ).json();
  const code_challenge = createHash("sha256").update("verifier").digest("base64url");
  const asked = new URLSearchParams({
    response_type: "code",
    client_id,
    redirect_uri,
    code_challenge,
    code_challenge_method: "S256",
  });
  const back = await post(`/assistants/authorize?${asked}`, new URLSearchParams(kPerson));
  const code = new URL(back.headers.get("location")).searchParams.get("code");
  const form = new URLSearchParams({
    grant_type: "authorization_code",
    client_id,
    redirect_uri,
    code,
    code_verifier: "verifier",
  });
  return (await (await post("/assistants/token", form)).json()).access_token;
}

// On a bare socket: `fetch` would take longer than what is measured.
function ask(port, request, header = "", body = "") {
  return new Promise((resolve, reject) => {
    const pieces = [];
    const socket = connect(port, "127.0.0.1").on("error", reject);
    socket.on("data", (piece) => pieces.push(piece));
    socket.on("end", () => resolve(JSON.parse(Buffer.concat(pieces).toString().split("\r\n\r\n")[1])));
    socket.write(
      `${request} HTTP/1.1\r\nHost: 127.0.0.1:${port}\r\n${header}Content-Length: ${body.length}\r\n\r\n${body}`,
    );
  });
}

// Medians, of turns that alternate.
async function compare(what, ours, rival, theirs, turns, limit) {
  const times = [[], []];
  for (let turn = 0; turn < 2 * turns; ++turn) {
    const start = performance.now();
    await (turn % 2 ? theirs() : ours());
    times[turn % 2].push(performance.now() - start);
  }
  const [our, their] = times.map((all) => all.sort((a, b) => a - b)[turns >> 1]);
  console.log(
    `${what} takes ${(our / their).toFixed(2)} times as long as ${rival} (${our.toFixed(2)} ms to ${their.toFixed(2)}; limit: ${limit})`,
  );
  if (!(our / their <= limit)) process.exitCode = 1;
}

try {
  const { access_token, refresh_token } = await call("register", {
    ...kPerson,
    firstName: "Ann",
    lastName: "Lee",
  });
  await call("save_auth_tokens", {
    accessToken: access_token,
    refreshToken: refresh_token,
    email: kPerson.email,
  });
  await call("relay_enroll");
  await fillGraph();
  const port = Number(readFileSync(`${home}/.local/share/com.quorva.direct/service/service.lock`, "utf8"));
  const token = await signInAssistant(`http://127.0.0.1:${port}`);

  async function use(name, args) {
    const message = { jsonrpc: "2.0", id: 1, method: "tools/call", params: { name, arguments: args } };
    const { result } = await ask(
      port,
      "POST /mcp",
      `Authorization: Bearer ${token}\r\n`,
      JSON.stringify(message),
    );
    if (result.isError) throw new Error(result.content[0].text);
    return JSON.parse(result.content[0].text);
  }
  const [{ id }, hidden] = await call("get_all_entities_cmd", { limit: 2 });
  await call("relay_set_excluded", { entityId: hidden.id, excluded: true });

  const limit = 200;
  await compare(
    "list_entities",
    () => use("list_entities", { limit }),
    "its command",
    () => call("get_all_entities_cmd", { limit }),
    101,
    1.5,
  );
  const commandAndHealth = () => call("get_entity_cmd", { id }).then(() => ask(port, "GET /health"));
  await compare(
    "get_entity",
    () => use("get_entity", { id }),
    "its command and GET /health",
    commandAndHealth,
    1001,
    4,
  );
} finally {
  models.stdin.end();
  await quit();
  rmSync(home, { recursive: true, force: true, maxRetries: 20 }); // The service writes until its folder is gone.
}
