// Where AI runs at present, and whether it can answer.
//
//   ai.label        "Quorva Cloud"
//   ai.lacksModel   wishes in free words will not be understood; <NoModelNotice> says so
import { untrack } from "svelte";
import { auth } from "../account/account.svelte";
import { isLocked } from "../account/teamPolicy.svelte";
import { askService, isHere, isServiceHere, isServiceShared, sharedHost } from "../account/webService";
import { call } from "../bridge/bridge";
import type { LlmSettingsView } from "../generated/commands";
import { latest } from "../lib/latest";
import { t } from "../text/language.svelte";

export type AiMode = "cloud" | "local" | "byok";
export type Health = "checking" | "reachable" | "unreachable" | "noModel" | "keyConfigured" | "keyMissing";

export type Engine = "cloud" | "ollama" | "lmstudio" | "byok_openai" | "byok_anthropic" | "byok_openrouter";

export type Provider = Pick<LlmSettingsView, "strategy"> & {
  byokProvider?: string | null;
  ollamaModel?: string | null;
  lmstudioHost?: string | null;
};

type AiSettings = Pick<LlmSettingsView, "strategy" | "byokProvider" | "ollamaModel" | "lmstudioModel">;

const kCloud = "Quorva Cloud";
const kLongestCheck = 5_000; // ms

let settings = $state.raw<LlmSettingsView>();
let health = $state<Health>("checking");
let cloudLacksModel = $state(false);
let tokensPerSec = $state<number | null>(null);
let wanted = $state<AiMode | null>(null);

export const ai = {
  get label(): string {
    return settings ? labelOf(settings) : kCloud;
  },
  get mode(): AiMode {
    const { strategy = "cloud" } = settings ?? {};
    return strategy === "cloud" || strategy === "byok" ? strategy : "local";
  },
  get engine(): Engine {
    return settings ? engineOf(settings) : "cloud";
  },
  // Of the provider in use, when it was last asked.
  get health(): Health {
    return health;
  },
  // What keeps it from answering with a model, if anything is known to.
  get trouble() {
    return health === "unreachable" || health === "noModel" || health === "keyMissing" ? health : undefined;
  },
  // Quorva Cloud is the service on this computer, and that has found no model server.
  get cloudLacksModel(): boolean {
    return cloudLacksModel;
  },
  // The same, while it is in use.
  get lacksModel(): boolean {
    return cloudLacksModel && ai.mode === "cloud";
  },
  // Of the local model; null while there is none.
  get tokensPerSec(): number | null {
    return tokensPerSec;
  },
};

// By the person's team. A choice that can't be read any more is made anew.
export function isAiLocked(setting: "ai_strategy" | "ai_provider"): boolean {
  return settings?.strategy !== "unreadable" && isLocked(setting);
}

// Whoever changes the settings tells it here.
export function showAiSettings(saved: LlmSettingsView) {
  settings = saved;
  void checkAiAnew();
}

// For a person who waits to see that it is asked.
export function checkAiAnew(): Promise<void> {
  health = "checking";
  return checkAi();
}

const newestCheck = latest();

// What is known stays until the answer is here.
export async function checkAi() {
  if (!settings) return;
  const { strategy } = settings;
  const isNewest = newestCheck();
  const [found, lacksModel] = await Promise.all([healthOf(settings), serviceLacksModel()]);
  if (!isNewest()) return;
  cloudLacksModel = lacksModel;
  health = strategy === "cloud" && lacksModel ? "noModel" : found;
}

async function healthOf(saved: LlmSettingsView): Promise<Health> {
  if (saved.strategy === "unreadable") return "unreachable"; // None is asked until one is chosen again.
  if (saved.strategy === "byok") {
    const keys = { anthropic: saved.anthropicKeyPreview, openrouter: saved.openrouterKeyPreview };
    return (keys[saved.byokProvider as keyof typeof keys] ?? saved.openaiKeyPreview)
      ? "keyConfigured"
      : "keyMissing";
  }
  const status =
    saved.strategy === "ollama"
      ? call("check_ollama_status", { host: null })
      : saved.strategy === "lmstudio"
        ? call("check_lmstudio_status", { host: saved.lmstudioHost || null })
        : call("check_cloud_status");
  const answer = await status.catch(() => undefined);
  return answer?.running ? "reachable" : "unreachable";
}

async function serviceLacksModel(): Promise<boolean> {
  if (!isServiceHere && !isServiceShared) return false;
  try {
    const answer = await askService("/api/v2/llm/check/", {
      method: "POST",
      signal: AbortSignal.timeout(kLongestCheck),
    });
    return ((await answer.json()) as { has_model?: boolean }).has_model === false;
  } catch {
    return false; // That it doesn't answer is told by its health.
  }
}

export function engineOf({
  strategy,
  byokProvider,
}: Pick<LlmSettingsView, "strategy" | "byokProvider">): Engine {
  if (strategy === "unreadable") return "cloud";
  if (strategy !== "byok") return strategy;
  return byokProvider === "anthropic" || byokProvider === "openrouter"
    ? `byok_${byokProvider}`
    : "byok_openai";
}

// The one sentence that tells who gets what of the person's files, for whatever offers to read them or to change the
// provider. `mayRead`: as content analysis is, or will be. Nothing while the provider isn't known.
export function whoGetsFiles(mayRead: boolean, provider: Provider | undefined = settings): string {
  if (!provider) return "";
  const receiver = receiverOf(provider);
  if (!receiver) return t("uiux.ai.filesStayHere");
  return t(mayRead ? "uiux.ai.textsAreSent" : "uiux.ai.namesAreSent", { provider: receiver });
}

// None when the model runs on this computer.
function receiverOf({ strategy, byokProvider, ollamaModel, lmstudioHost }: Provider): string {
  if (strategy === "byok") return ownKeyProvider(byokProvider);
  if (strategy === "ollama") return /[:-]cloud$/.test(ollamaModel ?? "") ? "Ollama" : ""; // "gpt-oss:120b-cloud"
  if (strategy === "lmstudio")
    return !lmstudioHost || isHere(lmstudioHost) ? "" : `LM Studio (${lmstudioHost})`;
  if (strategy !== "cloud" || isServiceHere) return "";
  return sharedHost ? `${kCloud} (${sharedHost})` : kCloud;
}

const ownKeyProvider = (name: string | null | undefined) =>
  ({ anthropic: "Anthropic", openrouter: "OpenRouter" })[name ?? ""] ?? "OpenAI";

function labelOf({ strategy, byokProvider, ollamaModel, lmstudioModel }: AiSettings): string {
  switch (strategy) {
    case "byok":
      return t("layout.aiOwnKey", { provider: ownKeyProvider(byokProvider) });
    case "ollama":
      return t("layout.aiLocal", { model: ollamaModel.split(":")[0] || "Ollama" });
    case "lmstudio":
      return `LM Studio (${lmstudioModel.split("/").at(-1) || "LM Studio"})`;
    case "unreadable":
      return t("layout.aiNone");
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
    tokensPerSec =
      settings?.strategy === "ollama" ? await call("get_ollama_tokens_per_sec").catch(() => null) : null;
  };
  void read();
  setInterval(read, 5_000);

  // A model server is started and ended in another window.
  addEventListener("focus", () => void checkAi());
  setInterval(() => ai.trouble && !document.hidden && void checkAi(), 10_000);

  // A shared service tells only people who are signed in whether it has a model.
  const mayAsk = $derived(isServiceShared && auth.authenticated);
  $effect.root(() => {
    $effect(() => void (mayAsk && untrack(checkAi)));
  });
}
