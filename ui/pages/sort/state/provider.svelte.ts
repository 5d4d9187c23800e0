// Which model plans the sort. It is asked anew before each step that depends on it, because people change it.
import { call } from "../../../bridge/bridge";
import type { LlmSettingsView } from "../../../generated/commands";
import { engineOf, type Engine } from "../../../state/ai.svelte";

export class Provider {
  engine = $state<Engine>("cloud");
  isKnown = $state(true); // Nothing is planned by a guess.
  settings = $state.raw<LlmSettingsView>();

  async confirm(): Promise<boolean> {
    const settings = await call("get_llm_settings").catch((failure) => {
      console.warn("[sort] the AI settings cannot be read:", failure);
    });
    this.isKnown = Boolean(settings?.strategy);
    if (settings?.strategy) {
      this.settings = settings;
      this.engine = engineOf(settings);
    }
    return this.isKnown;
  }

  get isCloud(): boolean {
    return this.engine === "cloud";
  }
}
