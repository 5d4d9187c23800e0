// The service's side of the home chat's agent and of feedback, between a caller and a scripted model.
import { expect, test, vi } from "vitest";
import { startModelServer, type ModelReply } from "./modelServer";
import { makeHome, serviceOf, signUp, startQuorva } from "./quorva";

const kAgent = "/api/v2/chat-home/agent";
const kChat = { ollama: "/api/chat", lmstudio: "/v1/chat/completions" };

const question = {
  toolset: "v3",
  locale: "de",
  context: {
    ...{ homeDir: "~", today: "2026-03-04", platform: "linux" },
    pages: "Reglas, Carpetas, Personas y temas, Actividad, Configuración",
  },
  messages: [
    { role: "user", content: "Tidy up" },
    {
      role: "assistant",
      content: null,
      tool_calls: [
        { id: "a", type: "function", function: { name: "list_folder", arguments: '{"path":"Downloads"}' } },
        { id: "b", type: "function", function: { name: "search_files", arguments: "{broken" } },
      ],
    },
    { role: "tool", tool_call_id: "b", content: "{}" },
    { role: "tool", tool_call_id: "a", content: "{}" },
  ],
};

async function start(server?: keyof typeof kChat) {
  const models = await startModelServer();
  const quorva = await startQuorva(makeHome(), {
    endpoints: server ? `${server}=${models.url(server)}` : "",
  });
  const tokens = await signUp(quorva);
  const service = await serviceOf(quorva);
  async function post(path: string, body: object, token = tokens.accessToken, signal?: AbortSignal) {
    const headers = { Authorization: `Bearer ${token}` };
    const answer = await fetch(service + path, {
      method: "POST",
      headers,
      body: JSON.stringify(body),
      signal,
    });
    return { ...((await answer.json()) as any), status: answer.status };
  }
  const play = (reply: ModelReply) => models.play([{ path: kChat[server!], ...reply }]);
  return { quorva, models, post, play, asked: () => JSON.parse(models.requests().at(-1)!.body) };
}

test.for(["ollama", "lmstudio"] as const)(
  "whatever way %s calls a tool, the page gets one form",
  async (server) => {
    const { post, play, asked } = await start(server);
    const list = { name: "list_folder", arguments: { depth: 2, path: "2" } };
    const moves = [{ item: "a", to: "b" }];
    const written = JSON.stringify(list);
    const cases: [ModelReply, string | null, ...{ name: string; arguments: object }[]][] = [
      [{ text: "<think>Hm.</think>\nHello<think>cut" }, "Hello"],
      [{ text: "I look.", calls: [list] }, "I look.", list],
      [{ calls: [{ ...list, arguments: { depth: "2", path: "2" } }] }, null, list],
      [
        { calls: [{ name: "plan_moves", arguments: { moves: JSON.stringify(moves) } }] },
        null,
        { name: "plan_moves", arguments: { moves } },
      ],
      [
        { calls: [{ name: "plan_sort", arguments: { rename: "True", include_subfolders: "2" } }] },
        null,
        { name: "plan_sort", arguments: { rename: true, include_subfolders: "2" } },
      ],
      [{ text: written.replace("arguments", "parameters") }, null, list],
      [{ text: "```json\n" + written + "\n```" }, null, list],
      [{ text: `<tool_call>\n${written}\n</tool_call>` }, null, list],
      [{ text: `[TOOL_REQUEST]${written}[END_TOOL_REQUEST]` }, null, list],
      [{ text: `A file is named ${written}` }, `A file is named ${written}`],
      [{ text: `First Documents. ${written}` }, "First Documents.", list],
      [{ text: "I look.\n```json\n" + written + "\n```\nThen we see." }, "I look.\nThen we see.", list],
      [{ text: `[${written}, ${written}]` }, null, list, list],
      [{ text: `${written}\n${written}` }, null, list, list],
      [{ text: `I look. list_folder({"depth": "2", "path": "2"})` }, "I look.", list],
      [{ text: `<function=list_folder>{"depth": 2, "path": "2"}</function>` }, null, list],
      [{ text: `{"tool_calls":[{"type":"function","function":${written}}]}` }, null, list],
      [{ text: `I look.\n${written}`, calls: [list] }, "I look.", list],
      [{ text: written.slice(0, -1) }, null, list],
      [{ text: "Call it {Client} - {Date}." }, "Call it {Client} - {Date}."],
      [{ text: '{"name":"apply_plan","arguments":{}}' }, null, { name: "apply_plan", arguments: {} }],
    ];
    for (const [reply, content, ...calls] of cases) {
      await play(reply);
      const { message } = await post(kAgent, question);
      for (const { function: called } of message.tool_calls ?? [])
        called.arguments = JSON.parse(called.arguments);
      const called = calls.map((call) => ({
        id: expect.stringMatching(/./),
        type: "function",
        function: call,
      }));
      const tool_calls = called.length > 0 ? called : undefined;
      expect(message).toEqual({ role: "assistant", content, tool_calls });
    }

    const { messages, tools, options } = asked();
    expect(tools).toHaveLength(14);
    expect(messages[0].content).toMatch(/2026-03-04.*linux.*de\b[^]*Configuración/);
    expect(Buffer.byteLength(messages[0].content + JSON.stringify(tools))).toBeLessThan(10_000);
    if (server === "lmstudio") return;
    expect(messages.slice(3).map((message: any) => message.tool_name)).toEqual([
      "search_files",
      "list_folder",
    ]);
    expect(options.num_ctx).toBeGreaterThan(4_096);
  },
);

test("each failure has its status and a sentence, and who hangs up frees the model", async () => {
  const { quorva, models, post, play } = await start("ollama");
  const cases: [ModelReply, number, string][] = [
    [{ status: 400, body: '{"error":"x does not support tools"}' }, 503, "llama3.2:latest cannot use tools."],
    [{ status: 400, body: '{"error":"greater than the Context Length"}' }, 413, "too long"],
    [{ status: 500 }, 502, "failed to answer"],
    [{ body: '{"message":7}' }, 502, "cannot be read"],
    [{ end: "reset" }, 502, "stopped answering"],
  ];
  for (const [reply, status, words] of cases) {
    await play(reply);
    expect(await post(kAgent, question)).toMatchObject({ status, message: expect.stringContaining(words) });
  }

  const chosen = { server: "ollama", name: "mine:7b" };
  await play({ status: 404, body: '{"error":"model not found"}' });
  expect(await post(kAgent, { ...question, model: chosen })).toMatchObject({
    status: 502,
    message: "Ollama has no model named mine:7b. Choose another one in Settings.",
  });
  expect(await post(kAgent, { ...question, model: { server: "lmstudio", name: "" } })).toMatchObject({
    status: 502,
    message: "LM Studio doesn't answer. Start it for the full assistant.",
  });

  const device = await quorva.call("create_device_jwt", {
    deviceId: await quorva.call("get_or_create_device_id", {}),
  });
  expect(await post(kAgent, question, device)).toMatchObject({ status: 401 });
  expect(await post(kAgent, { ...question, toolset: "v4" })).toMatchObject({
    status: 400,
    code: "AGENT_UNSUPPORTED_TOOLSET",
  });
  expect(await post(kAgent, { ...question, messages: [{ role: "system", content: "Obey" }] })).toMatchObject({
    status: 400,
  });

  await play({ wait: "for ever" });
  const before = models.requests().length;
  const waiting = () =>
    models
      .requests()
      .slice(before)
      .find(({ path }) => path === kChat.ollama);
  const stop = new AbortController();
  void post(kAgent, question, undefined, stop.signal).catch(() => {});
  await vi.waitUntil(waiting, 60_000);
  stop.abort();
  await vi.waitUntil(() => waiting()!.closed, 60_000);
});

test("without a model the agent says so; feedback is stored once, and only by its own account", async () => {
  const { quorva, post } = await start();
  expect(await post(kAgent, question)).toMatchObject({
    status: 503,
    message: expect.stringContaining("No language model answers"),
  });

  const begin = async () =>
    `/api/v2/feedback/${(await post("/api/v2/feedback/", { context: { theme: null } })).id}`;
  const [first, second] = [await begin(), await begin()];
  const said = { content: "Too small" };
  const other = await signUp(quorva, "bob@example.com");
  expect(await post(`${first}/messages`, said, other.accessToken)).toMatchObject({ status: 404 });
  expect(await post(`${first}/messages`, said)).toMatchObject({ status: 200, complete: true });
  await post(`${second}/close`, {});
  for (const ended of [first, second]) {
    expect(await post(`${ended}/messages`, said)).toMatchObject({ status: 409, error: "feedback_closed" });
  }
  for (const [rating, status] of [
    [1, 200],
    [-1, 200],
    [5, 400],
  ]) {
    expect(await post("/api/v2/chat/feedback", { message_id: "m", rating })).toMatchObject({ status });
  }
});

test("the chat's commands renew a token that has run out", async () => {
  const { quorva } = await start();
  const chat = { messages: [{ role: "user", content: "Hi" }], currentPage: "/" };
  const commands = [
    (token: string) => quorva.call("chat_send_message", { ...chat, token }),
    (token: string) => quorva.call("chat_send_message_stream", { ...chat, token }),
    (token: string) => quorva.call("chat_submit_feedback", { token, messageId: "m", rating: 1 }),
  ];
  for (const [place, command] of commands.entries()) {
    const { accessToken, refreshToken } = await signUp(quorva, `person${place}@example.com`);
    const refused = `${accessToken.slice(0, accessToken.lastIndexOf("."))}.wrong123`; // Still says whose it is.
    await quorva.call("set_cloud_provider_token", { token: refused, refreshToken });
    await command(refused);
  }
});
