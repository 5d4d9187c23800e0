import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import { startModelServer } from "./modelServer";
import { makeHome, startQuorva, startSignedIn } from "./quorva";

const question = { messages: [{ role: "user", content: "Where is Sort?" }], currentPage: "/" };
const asked = { ...question, token: "" };

function filesBelow(folder: string): string[] {
  const entries = readdirSync(folder, { recursive: true, withFileTypes: true });
  return entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name));
}

test("with only Ollama, people find its models, choose one and get answers, also after a kill in mid-answer", async () => {
  const models = await startModelServer();
  const home = makeHome();
  const options = { endpoints: models.endpoints };
  const first = await startQuorva(home, options);
  expect(await first.call("check_ollama_status", {})).toMatchObject({ running: true });
  const found = (await first.call("fetch_ollama_models", {}))[0]!;
  expect(await first.call("benchmark_ollama_model", { modelName: found.name })).toMatchObject({
    rating: "excellent",
  });
  await first.call("save_llm_settings", { request: { strategy: "ollama", ollamaModel: found.name } });
  await first.call("save_chat_session", { conversationId: "a", title: "Sort", messages: question.messages });
  await models.play([{ text: ["On ", "the left."], end: "silence" }, { text: "On the left." }]);
  const before = models.requests().length;
  void first.call("chat_send_message_stream", asked);
  while (models.requests().length === before) await sleep(10);
  await first.kill();

  const second = await startQuorva(home, options);
  expect(await second.call("chat_send_message", asked)).toBe("On the left.");
  expect(await second.call("get_chat_history", {})).toMatchObject([{ id: "a", title: "Sort" }]);
  const requests = models.requests();
  expect(new Set(requests.map(({ role }) => role))).toEqual(new Set(["ollama"]));
  expect(JSON.parse(requests.at(-1)!.body).model).toBe(found.name);
});

test("a key that was tested and saved answers at every start, and stands readable in no file", async () => {
  const models = await startModelServer();
  const home = makeHome();
  const key = "sk-or-0123456789abcdef";
  const first = await startQuorva(home, { endpoints: models.endpoints });
  expect(await first.call("test_byok_key", { provider: "openrouter", apiKey: key })).toBe(
    "OpenRouter key is valid",
  );
  const request = { strategy: "byok", byokProvider: "openrouter", openrouterApiKey: key } as const;
  const saved = await first.call("save_llm_settings", { request });
  expect(saved.openrouterKeyPreview).toBe("sk-...cdef");
  expect(await first.call("chat_send_message", asked)).toBe("Hello from the stand-in.");
  await first.quit();

  const second = await startQuorva(home, { endpoints: models.endpoints });
  expect(await second.call("get_llm_settings", {})).toEqual(saved);
  expect(await second.call("chat_send_message", asked)).toBe("Hello from the stand-in.");
  expect(models.requests().at(-1)!.headers.authorization).toBe(`Bearer ${key}`);
  await second.quit();
  const files = filesBelow(home);
  expect(files.some((file) => file.endsWith("Quorva.log"))).toBe(true);
  expect(files.filter((file) => readFileSync(file).includes(key))).toEqual([]);
});

test("another choice disturbs neither the answer that is under way nor the next one", async () => {
  const models = await startModelServer();
  const quorva = await startQuorva(makeHome(), { endpoints: models.endpoints });
  await quorva.call("save_llm_settings", { request: { strategy: "ollama" } });
  await models.play([
    { role: "ollama", text: "From Ollama.", wait: 300 },
    { role: "openai", text: "From OpenAI." },
  ]);
  const answer = quorva.call("chat_send_message", asked);
  while (models.requests().length === 0) await sleep(10);
  await quorva.call("save_llm_settings", { request: { strategy: "byok", openaiApiKey: "sk-1" } });
  expect(await quorva.call("chat_send_message", asked)).toBe("From OpenAI.");
  expect(await answer).toBe("From Ollama.");
});

test("after a kill while choices are saved, one of them holds as a whole", async () => {
  const home = makeHome();
  const first = await startQuorva(home);
  const choice = (name: string) => ({
    strategy: "lmstudio" as const,
    ollamaModel: name,
    lmstudioModel: name,
    openrouterModel: name,
  });
  const saves = Array.from({ length: 400 }, (_, at) =>
    first.call("save_llm_settings", { request: choice(`model-${at}`) }),
  );
  await saves[40];
  await first.kill();

  const second = await startQuorva(home);
  const kept = await second.call("get_llm_settings", {});
  expect(kept).toMatchObject(choice(kept.ollamaModel));
  expect(kept.ollamaModel).toMatch(/^model-/);
});

test("a fresh installation without any model says what is missing and where to choose one", async () => {
  const home = makeHome();
  const quorva = await startSignedIn(home);
  const { access_token } = await quorva.call("load_auth_tokens", {});
  const answer = await quorva.call("chat_send_message", { ...question, token: access_token });
  expect(answer).toContain("No language model answers. Choose a provider in Settings.");
});
