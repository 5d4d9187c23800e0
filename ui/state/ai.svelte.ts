// Where AI runs at present, in the few words that the frame shows.
import { call } from "../bridge/bridge";
import type { LlmSettingsView } from "../generated/commands";

export type AiMode = "cloud" | "local" | "byok";

type AiSettings = Pick<LlmSettingsView, "strategy" | "byokProvider" | "ollamaModel" | "lmstudioModel">;

const kCloud = "Quorva Cloud";

let label = $state(kCloud);
let tokensPerSec = $state<number | null>(null);
let wanted = $state<AiMode | null>(null);

export const ai = {
  get label(): string {
    return label;
  },
  get mode(): AiMode {
    return label === kCloud ? "cloud" : label.startsWith("BYOK") ? "byok" : "local";
  },
  // Of the local model; null while there is none.
  get tokensPerSec(): number | null {
    return tokensPerSec;
  },
};

// Whoever changes the settings tells it here.
export function showAiSettings(settings: AiSettings) {
  label = labelOf(settings);
}

export function labelOf({ strategy, byokProvider, ollamaModel, lmstudioModel }: AiSettings): string {
  switch (strategy) {
    case "byok":
      return `BYOK (${{ anthropic: "Anthropic", openrouter: "OpenRouter" }[byokProvider] ?? "OpenAI"})`;
    case "ollama":
      return `Local (${ollamaModel.split(":")[0] || "Ollama"})`;
    case "lmstudio":
      return `LM Studio (${lmstudioModel.split("/").at(-1) || "LM Studio"})`;
    default:
      return kCloud;
  }
}

// What was chosen in the frame. The settings take it over when they open.
export function chooseAiMode(mode: AiMode) {
  wanted = mode;
}

export function takeChosenAiMode(): AiMode | null {
  const mode = wanted;
  wanted = null;
  return mode;
}

export async function watchAi() {
  await call("get_llm_settings").then(showAiSettings, () => {}); // The settings page may read them later.
  const read = async () => {
    tokensPerSec = label.startsWith("Local")
      ? await call("get_ollama_tokens_per_sec").catch(() => null)
      : null;
  };
  void read();
  setInterval(read, 5_000);
}
