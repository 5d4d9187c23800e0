// A server that plays every language model that Quorva talks to, and says what a test tells it to say.
//
//   node tests/stand-ins/model_server.mjs [LOG]
//
// Its first line tells its address, with a free port. It ends when its input ends. Tests use it through
// model_server.h (C++) and ../program/modelServer.ts.
//
// Each model has its own path: /ollama, /lmstudio, /openai, /anthropic, /openrouter, and /service for the
// model calls of Quorva's service. Unscripted, all of them answer as if they were well, and questions for
// the cards of files as ./cards.mjs tells.
//
// Conversations with tools are refused where the real servers refuse them: see `refusals`.
//
// Every line of input is a new script: a JSON list of replies. It is answered with the line "ready", or with
// what is wrong with it. A request takes the first reply in the list that fits it and was not used yet:
//
//   [{ "status": 429 }, { "text": "Hello" }]                     first a refusal, then an answer
//   [{ "role": "openai", "text": "Hello", "always": true }]      the same for every call to OpenAI
//
// Which requests a reply is for (all that is given must fit):
//   role      "ollama", "lmstudio", "openai", "anthropic", "openrouter", "service"
//   path      without the role: "/v1/models"
//   contains  some text in the request's body, as a person would read it
//   call      3: the third of the requests that fit the rest
//   always    true: for any number of requests; otherwise for one
//
// What it says, in the form of its role, whole or streamed as the request asks:
//   text      "Hello there", or a list with the pieces of a stream: ["Hel", "lo"]
//   plan      of a sort, [{ "file": "rent.pdf", "folder": "Home" }], or a text of JSON, said as models
//   bent      bend them: "in a fence", or another way of ../cases/bent_replies.mjs. Shown such an answer of its own,
//             a model writes the plan once more as it was asked to
//   thinking  Ollama's separate thoughts
//   calls     [{ "name": "list_folder", "arguments": { "path": "~" } }]: calls of tools
//   stop      why the model stopped, in the words of its role: "length", "max_tokens"
//   error     ends the answer with this message of the model server
//   compute   "(request) => ..." answers the text, or an object with any of these. It gets role, method,
//             path, query, headers, body, json (the body, read), and text (all texts in it, one a line)
// or raw:
//   status, headers, body (a text, or { "base64": "..." })
//
// How it says it:
//   wait      milliseconds before the head; "for the next script" until there is one; "for ever" never answers
//   cut       sends the bytes in pieces of this length, also inside a line or a letter
//   pause     milliseconds between two pieces, or "for the next script"
//   end       "cut short"  without the end marker of a stream, or the last byte of a whole answer
//             "reset"      as "cut short", then the connection is reset; with an empty body before any head
//             "silence"    as "cut short", but the connection stays open and nothing more comes
//             "never"      says the same again and again
//
// LOG (or the error output) gets a line for each request: { call, time, role, method, path, query, headers,
// body }. When the other side closes the connection before it has its whole answer, there is another one:
// { call, closed }. Times are milliseconds since 1970.
import { EventEmitter, once } from "node:events";
import { openSync, writeSync } from "node:fs";
import { createServer, STATUS_CODES } from "node:http";
import { createInterface } from "node:readline";
import { setTimeout as sleep } from "node:timers/promises";
import { bend } from "../cases/bent_replies.mjs";
import { cardsFor } from "./cards.mjs";

const log = process.argv[2] ? openSync(process.argv[2], "a") : 2;
const writeLog = (entry) => writeSync(log, `${JSON.stringify(entry)}\n`);

// --- What the models say: { whole } or { pieces, end }, as texts. ---

const line = (value) => `${JSON.stringify(value)}\n`;
const event = (value) => `data: ${JSON.stringify(value)}\n\n`;
const json = (value) => () => ({ whole: JSON.stringify(value) });

function ollamaAnswer({ json: { model, stream = true } }, said) {
  const { tokens, text, thinking, stop = "stop", error, use } = said;
  const last = {
    done: true,
    done_reason: stop,
    prompt_eval_count: use.input,
    eval_count: use.output,
    eval_duration: use.output * 10_000_000,
  };
  if (!stream)
    return { whole: JSON.stringify(error ? { error } : { model, response: text, thinking, ...last }) };
  const pieces = tokens.map((response) => line({ model, response, done: false }));
  if (thinking) pieces.unshift(line({ model, response: "", thinking, done: false }));
  return { pieces, end: line(error ? { error } : { model, response: "", ...last }) };
}

// Its calls have no ids, and their arguments are objects.
function ollamaChat({ json: { model, stream = true } }, { tokens, text, calls }) {
  const tool_calls = calls?.map((call) => ({ function: call }));
  const say = (content, done, more) => ({ model, message: { role: "assistant", content, ...more }, done });
  if (!stream) return { whole: JSON.stringify(say(text, true, { tool_calls })) };
  return { pieces: tokens.map((token) => line(say(token, false))), end: line(say("", true, { tool_calls })) };
}

let toolCalls = 0;

// OpenAI, and those who speak like it.
function chatCompletion({ json: { model, stream } }, { tokens, text, calls, stop = "stop", error, use }) {
  const usage = { prompt_tokens: use.input, completion_tokens: use.output };
  if (!stream) {
    const tool_calls = calls?.map(({ name, arguments: given }) => ({
      id: String(++toolCalls),
      type: "function",
      function: { name, arguments: typeof given === "string" ? given : JSON.stringify(given) },
    }));
    const message = { role: "assistant", content: calls && !text ? undefined : text, tool_calls };
    const choices = [{ index: 0, message, finish_reason: calls ? "tool_calls" : stop }];
    return { whole: JSON.stringify(error ? { error: { message: error } } : { model, choices, usage }) };
  }
  const chunk = (delta, finish_reason = null) =>
    event({ model, choices: [{ index: 0, delta, finish_reason }] });
  return {
    pieces: tokens.map((content) => chunk({ content })),
    end: error
      ? event({ error: { message: error } })
      : `${chunk({}, stop)}${event({ model, choices: [], usage })}data: [DONE]\n\n`,
  };
}

function anthropicMessage({ json: { model, stream } }, { tokens, text, stop = "end_turn", error, use }) {
  const usage = { input_tokens: use.input, output_tokens: use.output };
  const failure = { type: "error", error: { type: "api_error", message: error } };
  if (!stream) {
    const message = { type: "message", model, content: [{ type: "text", text }], stop_reason: stop, usage };
    return { whole: JSON.stringify(error ? failure : message) };
  }
  const named = (value) => `event: ${value.type}\n${event(value)}`;
  const pieces = tokens.map((text) =>
    named({ type: "content_block_delta", index: 0, delta: { type: "text_delta", text } }),
  );
  const begin =
    named({ type: "message_start", message: { type: "message", model, content: [], usage } }) +
    named({ type: "content_block_start", index: 0, content_block: { type: "text", text: "" } });
  const end =
    named({ type: "content_block_stop", index: 0 }) +
    named({ type: "message_delta", delta: { stop_reason: stop }, usage }) +
    named({ type: "message_stop" });
  return { pieces: [begin, ...pieces], end: error ? named(failure) : end };
}

const serviceAnswer = (_, { text, use }) => ({
  whole: JSON.stringify({ content: text, tokens_used: use, provider: "stand-in" }),
});
const serviceStream =
  (end) =>
  (_, { tokens, error }) => ({
    pieces: tokens.map((token) => event({ token })),
    end: error ? event({ error }) : end,
  });

let renewals = 0;
const newTokens = () =>
  json({ access_token: `access-${++renewals}`, refresh_token: `refresh-${renewals}` })();

const models = (...ids) => json({ data: ids.map((id) => ({ id, object: "model" })) });

const answers = {
  ollama: {
    "GET /": () => ({ whole: "Ollama is running" }),
    "GET /api/tags": json({
      models: [
        {
          name: "llama3.2:latest",
          size: 2_019_393_189,
          details: { family: "llama", parameter_size: "3.2B" },
        },
        { name: "qwen3:8b", size: 5_225_388_164, details: { family: "qwen3", parameter_size: "8.2B" } },
      ],
    }),
    "POST /api/generate": ollamaAnswer,
    "POST /api/chat": ollamaChat,
  },
  lmstudio: {
    "GET /v1/models": models("qwen3-8b", "gemma-3-12b"),
    "POST /v1/chat/completions": chatCompletion,
  },
  openai: {
    "GET /v1/models": models("gpt-4o", "gpt-4o-mini", "text-embedding-3-small"),
    "POST /v1/chat/completions": chatCompletion,
  },
  anthropic: {
    "GET /v1/models": models("claude-opus-5", "claude-haiku-4-5-20251001"),
    "POST /v1/messages": anthropicMessage,
  },
  openrouter: {
    "GET /api/v1/models": models("openai/gpt-4o", "openai/gpt-4o-mini"),
    "POST /api/v1/chat/completions": chatCompletion,
  },
  service: {
    "GET /health": json({ status: "ok" }),
    "GET /api/v2/config/models": json({
      version: 1,
      defaults: {
        openai: { model: "gpt-4o-mini", nano: "gpt-4o-mini" },
        anthropic: { model: "claude-opus-5", nano: "claude-haiku-4-5-20251001" },
        openrouter: { model: "openai/gpt-4o", nano: "openai/gpt-4o-mini" },
      },
      retired: {},
    }),
    "POST /api/v2/auth/refresh/": newTokens,
    "POST /api/v2/llm/complete/": serviceAnswer,
    "POST /api/v2/llm/stream/": serviceStream("data: [DONE]\n\n"),
    "POST /api/v2/chat/": serviceAnswer,
    "POST /api/v2/chat/stream/": serviceStream(event({ done: true, message_id: "message-1" })),
  },
};

// What is wrong with a message, if anything.
const refusals = {
  ollama: ({ tool_calls = [] }) =>
    tool_calls.some((call) => typeof call.function.arguments !== "object") &&
    "json: cannot unmarshal string into the arguments of a tool call",
  lmstudio: ({ role, tool_call_id, tool_calls = [] }) =>
    ((role === "tool" && typeof tool_call_id !== "string") ||
      tool_calls.some(
        (call) => typeof call.id !== "string" || typeof call.function.arguments !== "string",
      )) &&
    "Invalid 'messages' in payload.",
};

function findRefusal({ role, json: { messages = [], tools = [] } }) {
  if (tools.some((tool) => tool.type !== "function" || !tool.function?.name))
    return "Invalid 'tools' in payload.";
  return refusals[role] && messages.map(refusals[role]).find(Boolean);
}

// --- The script ---

let script = [];
let bentPlans = new Map(); // By what was said.
const scripts = new EventEmitter().setMaxListeners(0);

function readScript(text) {
  const replies = JSON.parse(text);
  if (!Array.isArray(replies)) throw new Error("a script is a list of replies");
  return replies.map((reply) => ({
    ...reply,
    compute: reply.compute && (0, eval)(`(${reply.compute})`),
    fitting: 0,
    used: false,
  }));
}

function chooseReply(request) {
  const own = [...bentPlans.keys()].find((said) => request.text.includes(said));
  if (own) return { text: bend("as asked for", bentPlans.get(own)) };
  const fitting = script.filter(
    ({ role = request.role, path = request.path, contains = "" }) =>
      role === request.role && path === request.path && request.text.includes(contains),
  );
  for (const reply of fitting) ++reply.fitting;
  const chosen = fitting.find(
    ({ call, fitting, used, always }) => (call ?? fitting) === fitting && (always || !used),
  );
  if (!chosen) return {};
  chosen.used = true;
  const computed = chosen.compute?.(request) ?? {};
  const said = { ...chosen, ...(typeof computed === "string" ? { text: computed } : computed) };
  if (!said.bent) return said;
  const text = bend(said.bent, said.plan ?? said.text);
  if (said.plan) bentPlans.set(text, said.plan);
  return { ...said, text };
}

function composeAnswer(request, reply) {
  if (reply.body !== undefined) return { whole: reply.body };
  const {
    text = reply.calls ? "" : (cardsFor(textsIn(request.json)) ?? "Hello from the stand-in."),
    status = 200,
  } = reply;
  if (status !== 200 && reply.text === undefined) return { whole: "" };
  const answer = answers[request.role]?.[`${request.method} ${request.path}`];
  if (!answer) return reply.text === undefined ? undefined : { whole: text };
  const tokens = Array.isArray(text) ? text : (text.match(/\S+\s*|\s+/g) ?? []);
  const use = { input: 10, output: tokens.length };
  return answer(request, { ...reply, text: tokens.join(""), tokens, use });
}

// --- The server ---

function textsIn(value) {
  if (typeof value === "string") return [value];
  return value && typeof value === "object" ? Object.values(value).flatMap(textsIn) : [];
}

async function readRequest(incoming) {
  const chunks = await incoming.toArray();
  const body = Buffer.concat(chunks).toString();
  const { pathname, searchParams } = new URL(incoming.url, "http://stand-in");
  const role = Object.keys(answers).find((name) => `${pathname}/`.startsWith(`/${name}/`)) ?? "";
  const path = (role ? pathname.slice(role.length + 1) : pathname) || "/";
  const query = Object.fromEntries(searchParams);
  let json = {};
  try {
    json = JSON.parse(body) ?? {};
  } catch {
    // Then it has none.
  }
  const text = textsIn(json).join("\n") || body;
  return { role, method: incoming.method, path, query, headers: incoming.headers, body, json, text };
}

function* cutUp(parts, length) {
  if (!length) return yield* parts;
  const bytes = Buffer.concat(parts.map((part) => Buffer.from(part)));
  for (let at = 0; at < bytes.length; at += length) yield bytes.subarray(at, at + length);
}

async function send(response, { whole, pieces, end }, how) {
  const { status = 200, headers = {}, wait = 0, cut, pause, end: ending } = how;
  if (wait === "for ever") return;
  const nextScript = once(scripts, "read");
  const sleepFor = (time) => (time === "for the next script" ? nextScript : sleep(time));
  if (wait) await sleepFor(wait);

  const type = /^(data|event): /.test(end) ? "text/event-stream" : "application/json";
  response.writeHead(status, { "Content-Type": type, "Access-Control-Allow-Origin": "*", ...headers });
  if (whole !== undefined) {
    const bytes = whole.base64 === undefined ? Buffer.from(whole) : Buffer.from(whole.base64, "base64");
    if (!cut && !ending) return response.end(bytes);
    pieces = [bytes.subarray(0, -1)];
    end = bytes.subarray(-1);
  }

  const parts = ending ? pieces : [...pieces, end];
  do {
    for (const part of cutUp(parts, cut)) {
      if (response.destroyed) return;
      if (part.length && !response.write(part)) await once(response, "drain");
      if (pause) await sleepFor(pause);
    }
    if (ending === "never") await sleep(0);
  } while (ending === "never");

  if (ending === "silence") return response.flushHeaders();
  if (ending !== "reset") return response.end();
  await sleep(20); // What was said before shall arrive.
  response.reset = true;
  response.socket?.resetAndDestroy();
}

let calls = 0;

async function answer(incoming, response) {
  const call = ++calls;
  const time = Date.now();
  const left = new Promise((resolve) => response.once("close", resolve));
  response.once("close", () => response.emit("drain")); // Nobody needs to wait any more until it can write.
  const request = await readRequest(incoming);
  const { json: _, text: __, ...logged } = request;
  writeLog({ call, time, ...logged });
  void left.then(() => {
    if (!response.writableFinished && !response.reset) writeLog({ call, closed: Date.now() });
  });

  if (request.method === "OPTIONS") {
    // A page asks whether it may call from elsewhere.
    const asked = incoming.headers["access-control-request-headers"] ?? "*";
    const headers = { "Access-Control-Allow-Headers": asked, "Access-Control-Allow-Methods": "*" };
    return send(response, { whole: "" }, { status: 204, headers });
  }
  const error = findRefusal(request);
  if (error) return send(response, { whole: JSON.stringify({ error }) }, { status: 400 });
  const reply = chooseReply(request);
  const said = composeAnswer(request, reply);
  if (!said) return send(response, { whole: STATUS_CODES[404] }, { status: 404 });
  return send(response, said, reply);
}

const server = createServer({ keepAliveTimeout: 0, requestTimeout: 0, noDelay: true }, (incoming, response) =>
  answer(incoming, response).catch((error) => {
    console.error(error);
    if (!response.headersSent) response.writeHead(500);
    response.end(`The script failed: ${error}`);
  }),
);

server.listen(0, "127.0.0.1", () => console.log(`http://127.0.0.1:${server.address().port}`));
createInterface(process.stdin)
  .on("line", (text) => {
    try {
      script = readScript(text);
      bentPlans = new Map();
      scripts.emit("read");
      console.log("ready");
    } catch (error) {
      console.log(String(error).replaceAll("\n", " "));
    }
  })
  .on("close", () => process.exit());
