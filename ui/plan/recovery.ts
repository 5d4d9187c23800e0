// Why a plan failed that the person's own provider or a model on this computer should have made, and what helps.
import { codeOf, errorText, lacksModel, modelFailureIn } from "../bridge/failure";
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

// The first one that fits. Numbers only count when they stand alone: a file may be called "4021.pdf".
const kKinds: [kind: ProviderTrouble, engines: RegExp, text: RegExp][] = [
  ["ollama_down", /./, /cannot connect to ollama/i],
  ["ollama_timeout", /./, /ollama request timed out/i],
  [
    "lmstudio_down",
    /lmstudio/,
    /error sending request|connection refused|tcp connect error|network error|dns error|no endpoint configured/i,
  ],
  ["openrouter_topup", /openrouter/, /\b402\b|requires more credits|payment required/i],
  ["invalid_key", /^byok/, /invalid api key|unauthorized|token expired/i],
  ["no_key", /^byok/, /no api key|not configured/i],
  ["provider_rejected", /./, /\b402\b|requires more credits|max_tokens|context length|too many tokens/i],
];

export function recoveryKind(engine: Engine, error: string): ProviderTrouble {
  return (
    kKinds.find(([, engines, text]) => engines.test(engine) && text.test(error))?.[0] ?? "provider_failed"
  );
}

// An account without credit is refused with the same status, but waiting does not help it.
export function isRateLimit(error: string): boolean {
  return /rate limit|\b429\b/i.test(error) && !/billing|credit/i.test(error);
}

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

// What the core and Quorva's service put in front of the reason, and how it begins when the service did not answer.
const kBeginning =
  /^(?:LLM request failed|Chat LLM error|Provider unavailable|Request failed|(\d{3} [A-Z][\w' -]*)):\s*/;
const kOutOfReach = /^(?:Network error|Chat (?:stream )?request failed): /;

const kSaidPlainly: readonly PhraseCode[] = [
  "ai_step.names_no_file",
  "llm.cut_short",
  "llm.timed_out",
  "llm.unreadable",
  "sort.no_plan",
];

// The same in one sentence, for whatever a model was asked.
export function modelTrouble(failure: unknown, engine = ai.engine): string {
  const model = modelFailureIn(failure);
  const code = model?.code ?? codeOf(failure);
  if (code && kSaidPlainly.includes(code)) return model ? say(errorText(failure), model) : sayFailure(failure);
  const error = errorText(failure);
  if (lacksModel(failure)) return t("aiSettings.noModel.title");
  if (isRateLimit(error)) return t("sort.error.rateLimit");
  const { reason, status } = readReason(error);
  const kind = recoveryKind(engine, error);
  if (kind !== "provider_failed") return t(recoveries[kind].title, { provider: providerName(engine) });
  const isOutOfReach = engine === "cloud" && kOutOfReach.test(reason);
  // With a status it is the model that the service did not reach.
  if (!reason || (isOutOfReach && status)) return t("aiSettings.modelFailed", { status });
  return isOutOfReach ? t("uiux.ai.cloudUnavailable") : reason;
}

function readReason(error: string): { reason: string; status: string } {
  let reason = error;
  let status = "";
  for (let found; (found = kBeginning.exec(reason)); reason = reason.slice(found[0].length))
    status = found[1] ?? status;
  return { reason: messageIn(reason), status };
}

// Ollama and LM Studio say it as JSON: {"error": "model requires more system memory"}
function messageIn(reason: string): string {
  try {
    const { error } = JSON.parse(reason) as { error?: string | { message?: string } };
    const message = typeof error === "object" ? error.message : error;
    return typeof message === "string" ? message : reason;
  } catch {
    return reason;
  }
}
