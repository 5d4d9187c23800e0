// Why a plan failed that the person's own provider or a model on this computer should have made, and what helps.
import { errorText, modelFailureIn } from "../bridge/failure";
import type { PhraseCode } from "../generated/commands";
import { ai, type Engine } from "../state/ai.svelte";
import { t } from "../text/language.svelte";
import type { TextKey } from "../text/tables";
import { say, sayFailure } from "../text/say";

export type ProviderTrouble =
  | "ollama_down"
  | "ollama_timeout"
  | "lmstudio_down"
  | "openrouter_topup"
  | "invalid_key"
  | "no_key"
  | "provider_rejected"
  | "provider_failed";
export type RecoveryKind = ProviderTrouble | "no_model"; // Nobody can read the prompt.

type Kinds = { [code in PhraseCode]?: ProviderTrouble };

const kWithKey: Kinds = {
  "llm.no_key": "no_key",
  "llm.wrong_key": "invalid_key",
  "llm.too_much": "provider_rejected",
};

const kKinds: Record<Engine, Kinds> = {
  cloud: {},
  ollama: {
    "llm.no_server": "ollama_down",
    "llm.timed_out": "ollama_timeout",
    "llm.too_much": "provider_rejected",
  },
  lmstudio: {
    "llm.no_server": "lmstudio_down",
    "llm.out_of_reach": "lmstudio_down",
    "llm.unavailable": "lmstudio_down",
    "llm.too_much": "provider_rejected",
  },
  byok_openai: kWithKey,
  byok_anthropic: kWithKey,
  byok_openrouter: { ...kWithKey, "llm.no_credit": "openrouter_topup" },
};

export function recoveryKind(engine: Engine, failure: unknown): ProviderTrouble {
  const code = modelFailureIn(failure)?.code;
  return (code && kKinds[engine][code]) ?? "provider_failed";
}

export const isRateLimit = (failure: unknown) => modelFailureIn(failure)?.code === "llm.busy";

// What the panel says and offers beside the ways that always help: another provider, and the settings.
export const recoveries: Record<
  RecoveryKind,
  {
    title: TextKey;
    body: TextKey;
    action?: "checkOllama" | "checkLmStudio" | "topUp" | "enterKey" | "groupByType";
  }
> = {
  ollama_down: {
    title: "sort.recovery.ollamaDown.title",
    body: "sort.recovery.ollamaDown.body",
    action: "checkOllama",
  },
  ollama_timeout: {
    title: "sort.recovery.ollamaTimeout.title",
    body: "sort.recovery.ollamaTimeout.body",
    action: "checkOllama",
  },
  lmstudio_down: {
    title: "sort.recovery.lmstudioDown.title",
    body: "sort.recovery.lmstudioDown.body",
    action: "checkLmStudio",
  },
  openrouter_topup: {
    title: "sort.recovery.openrouterTopup.title",
    body: "sort.recovery.openrouterTopup.body",
    action: "topUp",
  },
  invalid_key: {
    title: "sort.recovery.invalidKey.title",
    body: "sort.recovery.invalidKey.body",
    action: "enterKey",
  },
  no_key: { title: "sort.recovery.noKey.title", body: "sort.recovery.noKey.body", action: "enterKey" },
  provider_rejected: { title: "sort.recovery.providerRejected.title", body: "sort.error.providerRejected" },
  no_model: { title: "aiSettings.noModel.title", body: "sort.noModel", action: "groupByType" },
  provider_failed: { title: "sort.recovery.providerFailed.title", body: "sort.recovery.providerFailed.body" },
};

const kNames = {
  byok_openai: "OpenAI",
  byok_anthropic: "Anthropic",
  byok_openrouter: "OpenRouter",
  lmstudio: "LM Studio",
};

export function providerName(engine: Engine): string {
  if (engine === "ollama") return t("sort.provider.localModel");
  return engine === "cloud" ? t("sort.provider.generic") : kNames[engine];
}

// The same in one sentence, for whatever a model was asked.
export function modelTrouble(failure: unknown, engine = ai.engine): string {
  const model = modelFailureIn(failure);
  if (!model) return sayFailure(failure);
  if (model.code === "llm.no_model") return t("aiSettings.noModel.title");
  if (model.code === "llm.out_of_reach" && engine === "cloud") return t("uiux.ai.cloudUnavailable");
  return say(errorText(failure), model);
}
