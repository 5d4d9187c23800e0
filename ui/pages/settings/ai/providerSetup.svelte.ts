// The draft of another place for models to run. What is in use stays so until this very draft was checked and chosen.
//
// A setup lives as long as its dialog: an answer that comes later changes nothing that anybody sees.
import { call } from "../../../bridge/bridge";
import { sayFailure } from "../../../text/say";
import type { LlmSettingsView, OllamaBenchmark } from "../../../generated/commands";
import { isAiLocked, type AiMode } from "../../../state/ai.svelte";
import { latest } from "../../../lib/latest";
import { t } from "../../../text/language.svelte";
import { draftOf, isInstalled, providerOf, requestOf, typedKeyOf, type Draft } from "./draft";

export interface ListedModel {
  name: string;
  size?: string;
}

export type Benchmark = { model: string } & (
  { isRunning: true } | ({ isRunning: false } & Omit<OllamaBenchmark, "model" | "tests">)
);

export class ProviderSetup {
  draft = $state<Draft>()!;

  isEngineRunning = $state<boolean | null>(null); // Null while it isn't known.
  models = $state.raw<ListedModel[] | null>(null); // Of the engine or provider; null while they aren't known.
  modelsError = $state("");
  isLoadingModels = $state(false);
  benchmark = $state.raw<Benchmark | null>(null);

  isChecking = $state(false);
  checkError = $state("");
  private checked = $state(""); // The request that has passed.

  private readonly newestCheck = latest();
  private readonly newestSource = latest();

  private saved = $state.raw<LlmSettingsView>()!;
  removeError = $state("");

  constructor(
    saved: LlmSettingsView,
    mode: AiMode,
    private readonly showSaved: (saved: LlmSettingsView) => void,
  ) {
    this.saved = saved;
    this.draft = draftOf(saved, mode);
    this.changeSource();
  }

  readonly request = $derived(requestOf(this.draft));
  private readonly requestText = $derived(JSON.stringify(this.request));
  readonly isChecked = $derived(this.checked === this.requestText);

  // The person's team may have settled it.
  readonly isAllowed = $derived.by(() => {
    const { strategy } = this.request;
    if (isAiLocked("ai_strategy") && strategy !== this.saved.strategy) return false;
    return (
      !isAiLocked("ai_provider") || strategy !== "byok" || this.draft.provider === providerOf(this.saved)
    );
  });

  get savedKey(): string {
    return this.saved[`${this.draft.provider}KeyPreview`];
  }

  get isSavedKeyInUse(): boolean {
    return this.saved.strategy === "byok" && this.draft.provider === providerOf(this.saved);
  }

  // At once, whatever becomes of the draft. Providers show a key only once, so the person is asked before.
  async removeSavedKey() {
    this.removeError = "";
    const { strategy } = this.saved;
    try {
      const request = { strategy, [`${this.draft.provider}ApiKey`]: "" };
      this.saved = await call("save_llm_settings", { request });
      this.showSaved(this.saved);
      this.change();
    } catch (failure) {
      this.removeError = sayFailure(failure);
    }
  }

  // For every change in the dialog: what has passed before says nothing any more.
  change() {
    this.newestCheck();
    this.isChecking = false;
    this.checked = "";
    this.checkError = "";
  }

  // Another engine, provider, key or address: what is known of the one before is forgotten.
  changeSource() {
    this.newestSource();
    this.isEngineRunning = null;
    this.models = null;
    this.modelsError = "";
    this.isLoadingModels = false;
    this.benchmark = null;
    if (this.draft.mode === "local") void this.findEngine();
  }

  async findEngine() {
    const isNewest = this.newestSource();
    this.isEngineRunning = null;
    this.isLoadingModels = false; // What was loading is forgotten.
    const { running } = await this.askEngine().catch(() => ({ running: false }));
    if (!isNewest()) return;
    this.isEngineRunning = running;
    if (running) await this.loadModels();
  }

  async loadModels() {
    if (this.isLoadingModels) return;
    const isNewest = this.newestSource();
    this.isLoadingModels = true;
    this.modelsError = "";
    try {
      const models = await this.listModels();
      if (!isNewest()) return;
      this.models = models;
      // A provider has a usual model, an engine only what is installed.
      if (this.draft.mode === "local") this.chooseInstalled(models.map(({ name }) => name));
    } catch (failure) {
      if (!isNewest()) return;
      this.models = null;
      this.modelsError = sayFailure(failure);
    } finally {
      if (isNewest()) this.isLoadingModels = false;
    }
  }

  // The model that is in use stays, and is said to be missing.
  private chooseInstalled(installed: string[]) {
    const { engine, models } = this.draft;
    const isInUse = engine === this.saved.strategy && models[engine];
    if (!isInUse && !isInstalled(models[engine], installed)) models[engine] = installed[0] ?? models[engine];
  }

  async check() {
    if (this.isChecking) return;
    const isNewest = this.newestCheck();
    const request = this.requestText;
    this.isChecking = true;
    this.checked = "";
    this.checkError = "";
    try {
      await this.tryOut();
      if (isNewest()) this.checked = request;
    } catch (failure) {
      if (isNewest()) this.checkError = sayFailure(failure);
    } finally {
      if (isNewest()) this.isChecking = false;
    }
  }

  async measure() {
    if (this.benchmark?.isRunning) return;
    const model = this.draft.models.ollama;
    const running: Benchmark = { model, isRunning: true };
    this.benchmark = running;
    const result = await call("benchmark_ollama_model", { modelName: model, host: null }).catch(
      (failure) => ({
        avgTokensPerSec: 0,
        rating: "error",
        canRunLocally: false,
        recommendation: sayFailure(failure),
        testsPassed: 0,
        testsTotal: 3,
      }),
    );
    if (this.benchmark === running) this.benchmark = { ...result, model, isRunning: false };
  }

  private async tryOut() {
    const { mode, engine, provider, models } = this.draft;
    if (mode === "cloud") {
      const { running } = await call("check_cloud_status");
      if (!running) throw t("uiux.ai.cloudUnavailable");
    } else if (mode === "byok") {
      const apiKey = typedKeyOf(this.draft) || null;
      if (!apiKey && !this.savedKey) throw t("uiux.ai.keyRequired");
      await call("test_byok_key", { provider, apiKey });
    } else {
      const { running } = await this.askEngine();
      if (!running) throw t("uiux.ai.engineUnavailable");
      const installed = (await this.listModels()).map(({ name }) => name);
      const isThere =
        engine === "ollama" ? isInstalled(models.ollama, installed) : installed.includes(models.lmstudio);
      if (!isThere) throw t("uiux.ai.modelUnavailable");
    }
  }

  private askEngine() {
    return this.draft.engine === "ollama"
      ? call("check_ollama_status", { host: null })
      : call("check_lmstudio_status", { host: this.draft.host.trim() || null });
  }

  private async listModels(): Promise<ListedModel[]> {
    const { mode, engine, provider, host } = this.draft;
    if (mode === "byok") {
      const found = await call("fetch_byok_models", { provider, apiKey: typedKeyOf(this.draft) || null });
      return found.map((name) => ({ name }));
    }
    if (engine === "lmstudio") return call("fetch_lmstudio_models", { host: host.trim() || null });
    const found = await call("fetch_ollama_models", { host: null });
    return found.map(({ name, parameterSize }) => ({ name, size: parameterSize }));
  }
}
