// How a model has failed is known by its code, also where that is the cause of another failure.
import { expect, test } from "vitest";
import { Failure } from "../../../ui/bridge/failure";
import type { PhraseCode, SaidPhrase } from "../../../ui/generated/commands";
import { isRateLimit, modelTrouble, recoveryKind } from "../../../ui/plan/recovery";
import type { Engine } from "../../../ui/state/ai.svelte";

function failures(code: PhraseCode, facts: SaidPhrase["facts"] = {}) {
  const cause = { code, facts };
  return [
    new Failure({ error: "Reworded.", ...cause }),
    new Failure({ error: "Reworded.", code: "rule_draft.model_failed", facts: { cause } }),
  ];
}

test.each<[Engine, PhraseCode, string]>([
  ["ollama", "llm.no_server", "ollama_down"],
  ["ollama", "llm.timed_out", "ollama_timeout"],
  ["lmstudio", "llm.no_server", "lmstudio_down"],
  ["lmstudio", "llm.out_of_reach", "lmstudio_down"],
  ["lmstudio", "llm.too_much", "provider_rejected"],
  ["byok_openai", "llm.out_of_reach", "provider_failed"],
  ["byok_openai", "llm.no_credit", "provider_failed"],
  ["byok_openrouter", "llm.no_credit", "openrouter_topup"],
  ["byok_anthropic", "llm.wrong_key", "invalid_key"],
  ["byok_openai", "llm.no_key", "no_key"],
])("%s: %s is %s", (engine, code, kind) => {
  for (const failure of failures(code)) expect(recoveryKind(engine, failure)).toBe(kind);
});

test.each<[Engine, PhraseCode, SaidPhrase["facts"], string]>([
  ["cloud", "llm.no_model", {}, "No language model is set up yet."],
  ["cloud", "llm.out_of_reach", { words: "x" }, "Quorva Cloud could not be reached."],
  ["cloud", "llm.no_server", { server: "Ollama" }, "Ollama"],
  ["cloud", "llm.failed", { status: "500 Internal Server Error" }, "500 Internal Server Error"],
  ["byok_openai", "llm.refuses", { words: "out of paper" }, "out of paper"],
  ["ollama", "llm.timed_out", { words: "x" }, "The model took too long to answer."],
])("a person hears of %s: %s", (engine, code, facts, text) => {
  for (const failure of failures(code, facts)) expect(modelTrouble(failure, engine)).toContain(text);
});

test("only the model's server can ask for patience, and no file named 429.pdf", () => {
  for (const failure of failures("llm.busy")) expect(isRateLimit(failure)).toBe(true);
  expect(isRateLimit(new Failure({ error: "HTTP 429: rate limit" }))).toBe(false);
  expect(modelTrouble(new Failure({ error: "An older service says this." }))).toBe(
    "An older service says this.",
  );
});
