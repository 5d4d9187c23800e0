// Where models run now, and the way to another place.
import { call } from "../../../bridge/bridge";
import { sayFailure } from "../../../text/say";
import type { LlmSettingsView } from "../../../generated/commands";
import { isAiLocked, showAiSettings, type AiMode } from "../../../state/ai.svelte";
import { analytics } from "../../../analytics/analytics";
import { sentences, t } from "../../../text/language.svelte";
import { modeOf, names, providerOf, sourceOf } from "./draft";
import { ProviderSetup } from "./providerSetup.svelte";

export class AiProvider {
  saved = $state.raw<LlmSettingsView | null>(null);
  loadError = $state("");

  setup = $state.raw<ProviderSetup | null>(null); // While its dialog is open.
  isActivating = $state(false);
  isActivated = $state(false); // The notice of it.
  activationError = $state("");

  async load() {
    this.saved = null;
    this.loadError = "";
    try {
      this.use(await call("get_llm_settings"));
    } catch (failure) {
      this.loadError = sayFailure(failure);
    }
  }

  mayChoose(mode: AiMode): boolean {
    if (!this.saved || this.isActivating) return false;
    return !isAiLocked("ai_strategy") || mode === modeOf(this.saved);
  }

  open(mode: AiMode) {
    if (!this.mayChoose(mode) || this.setup?.draft.mode === mode) return;
    this.isActivated = false;
    this.activationError = "";
    this.setup = new ProviderSetup(this.saved!, mode, (saved) => this.use(saved));
  }

  close() {
    if (!this.isActivating) this.setup = null;
  }

  async activate() {
    const { setup } = this;
    if (!setup?.isChecked || !setup.isAllowed || this.isActivating) return;
    this.isActivating = true;
    const { request, draft } = setup;
    try {
      this.use(await call("save_llm_settings", { request }));
      this.isActivated = true;
      const source = sourceOf(draft);
      analytics.track("ai_provider_changed", {
        mode: draft.mode === "byok" ? `byok_${draft.provider}` : request.strategy,
        model: source ? draft.models[source] : "",
      });
    } catch (failure) {
      this.activationError = sentences([t("uiux.ai.saveFailed"), sayFailure(failure)]);
      void this.load();
    } finally {
      this.isActivating = false;
      this.setup = null;
    }
  }

  private use(saved: LlmSettingsView) {
    this.saved = saved;
    showAiSettings(saved);
  }
}

// As titles and notices name it: "Anthropic with your API key".
export function nameOfProvider(strategy: string, byokProvider: string): string {
  if (strategy === "byok") return t("uiux.ai.withYourKey", { provider: names[providerOf({ byokProvider })] });
  return strategy === "ollama" || strategy === "lmstudio" ? names[strategy] : "Quorva Cloud";
}
