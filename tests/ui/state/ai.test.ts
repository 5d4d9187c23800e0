import { expect, onTestFinished, test, vi } from "vitest";
import type { Provider } from "../../../ui/state/ai.svelte";

const kHere = "http://127.0.0.1:4321";
const kShared = "https://files.firm.example";
const stays = /^Only a language model on this computer/;

test.each<[string, Provider, string | RegExp]>([
  [kHere, { strategy: "cloud" }, stays],
  [kShared, { strategy: "cloud" }, "Quorva Cloud (files.firm.example)"],
  [kShared, { strategy: "ollama", ollamaModel: "llama3.2" }, stays],
  [kHere, { strategy: "ollama", ollamaModel: "gpt-oss:120b-cloud" }, "Ollama"],
  [kHere, { strategy: "lmstudio", lmstudioHost: "http://localhost:1234" }, stays],
  [kHere, { strategy: "lmstudio", lmstudioHost: "http://10.0.0.7:1234" }, "LM Studio (http://10.0.0.7:1234)"],
  [kHere, { strategy: "byok", byokProvider: "openai" }, "OpenAI"],
  [kHere, { strategy: "byok", byokProvider: "anthropic" }, "Anthropic"],
])("with the service at %s, %o gets what is read: %s", async (service, provider, expected) => {
  vi.stubGlobal("quorvaService", service);
  vi.resetModules();
  onTestFinished(() => void vi.unstubAllGlobals());
  await (
    await import("../../../ui/text/language.svelte")
  ).firstLanguage;
  const { whoGetsFiles } = await import("../../../ui/state/ai.svelte");
  const [texts, names] = [whoGetsFiles(true, provider), whoGetsFiles(false, provider)];
  if (typeof expected !== "string")
    return void expect([texts, names]).toEqual([texts, texts].map(() => expect.stringMatching(expected)));
  expect(texts).toContain(`${expected} receives about 4 KB of each document`);
  expect(names).toContain(`${expected} receives names`);
  expect(names).toContain("not their texts");
});
