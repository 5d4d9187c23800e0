// This device's connection to the relay, which all assistants share. The core keeps it; the page only reads
// it, and asks to enrol and to disconnect.
import { analytics } from "../../../analytics/analytics";
import { call } from "../../../bridge/bridge";
import { errorText } from "../../../bridge/failure";
import { sayFailure } from "../../../text/say";
import type { RelayStatus } from "../../../generated/commands";
import { latest } from "../../../lib/latest";
import { t } from "../../../text/language.svelte";

export class Device {
  status = $state.raw<RelayStatus>(); // Unknown until it has been read, and when that has failed.
  isEnrolling = $state(false);
  readonly #newest = latest();

  get isConnected(): boolean {
    return Boolean(this.status?.opted_in && this.status.enrolled);
  }

  async read() {
    const isNewest = this.#newest();
    const status = await call("relay_status").catch(() => undefined);
    if (isNewest()) this.status = status;
  }

  // Answers why it is not connected afterwards, or "".
  async enrol(assistant: string): Promise<string> {
    this.isEnrolling = true;
    try {
      const status = await call("relay_enroll");
      this.#newest(); // A read that began before knows less.
      this.status = status;
      const { device_name } = status;
      analytics.track(this.isConnected ? "relay_connected" : "relay_connect_failed", {
        assistant,
        device_name,
      });
      return this.isConnected ? "" : t("assistants.couldNotConnect");
    } catch (failure) {
      analytics.track("relay_connect_failed", { assistant, error: errorText(failure).slice(0, 120) });
      return sayFailure(failure) || t("assistants.couldNotConnect");
    } finally {
      this.isEnrolling = false;
    }
  }

  async disconnect(assistant?: string) {
    try {
      await call("relay_disconnect");
      analytics.track("relay_disconnected", assistant ? { assistant } : {});
    } finally {
      await this.read();
    }
  }
}
