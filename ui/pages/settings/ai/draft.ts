// Where models run, as the settings set it up: the saved choice, and the draft that shall take its place.
import type { LlmSettingsView, SaveLlmSettingsRequest } from "../../../generated/commands";
import type { AiMode } from "../../../state/ai.svelte";

export const keyProviders = ["openai", "anthropic", "openrouter"] as const;
export type KeyProvider = (typeof keyProviders)[number];
export type LocalEngine = "ollama" | "lmstudio";

export const names = {
  openai: "OpenAI",
  anthropic: "Anthropic",
  openrouter: "OpenRouter",
  ollama: "Ollama",
  lmstudio: "LM Studio",
} as const;

export const kUsualHost = "http://localhost:1234"; // Of LM Studio.

export interface Draft {
  mode: AiMode;
  engine: LocalEngine;
  provider: KeyProvider;
  host: string;
  models: Record<LocalEngine | KeyProvider, string>;
  keys: Record<KeyProvider, string>; // Typed just now. Saved ones never come to a page.
}

export function modeOf({ strategy }: Pick<LlmSettingsView, "strategy">): AiMode {
  return strategy === "cloud" || strategy === "byok" ? strategy : "local";
}

export function providerOf({ byokProvider }: Pick<LlmSettingsView, "byokProvider">): KeyProvider {
  return keyProviders.find((provider) => provider === byokProvider) ?? "openai";
}

export function draftOf(saved: LlmSettingsView, mode = modeOf(saved)): Draft {
  return {
    mode,
    engine: saved.strategy === "lmstudio" ? "lmstudio" : "ollama",
    provider: providerOf(saved),
    host: saved.lmstudioHost || kUsualHost,
    models: {
      ollama: saved.ollamaModel || "llama3.2",
      lmstudio: saved.lmstudioModel,
      openai: saved.openaiModel,
      anthropic: saved.anthropicModel,
      openrouter: saved.openrouterModel,
    },
    keys: { openai: "", anthropic: "", openrouter: "" },
  };
}

// Whose models are asked; none for the cloud.
export function sourceOf({ mode, engine, provider }: Draft): LocalEngine | KeyProvider | null {
  return { cloud: null, local: engine, byok: provider }[mode];
}

// The typed key of the chosen provider. Blanks come along when it is copied.
export function typedKeyOf({ keys, provider }: Draft): string {
  return keys[provider].trim();
}

export function requestOf(draft: Draft): SaveLlmSettingsRequest {
  const { mode, engine, provider, host, models } = draft;
  const key = typedKeyOf(draft);
  if (mode === "cloud") return { strategy: "cloud" };
  if (mode === "byok")
    return {
      strategy: "byok",
      byokProvider: provider,
      [`${provider}Model`]: models[provider].trim(), // None: the provider's usual one.
      ...(key && { [`${provider}ApiKey`]: key }),
    };
  if (engine === "ollama") return { strategy: "ollama", ollamaModel: models.ollama };
  return { strategy: "lmstudio", lmstudioHost: host.trim() || kUsualHost, lmstudioModel: models.lmstudio };
}

// An engine adds ":latest" to a model without a tag.
export function isInstalled(model: string, installed: readonly string[]): boolean {
  return installed.some((name) => name === model || (!model.includes(":") && name === `${model}:latest`));
}
