// How the sync stands. The pill in the title bar and the block in the settings show the same.
import { auth } from "../account/account.svelte";
import { call } from "../bridge/bridge";
import { say, sayFailure } from "../text/say";
import type { SyncStatus } from "../generated/commands";
import { latest } from "../lib/latest";
import { kept } from "../state/kept.svelte";
import { onSyncCompleted } from "../state/syncCompleted";
import { fullSync } from "./fullSync";

export class SyncState {
  status = $state.raw<SyncStatus | null>(null);
  statusError = $state("");
  syncError = $state(""); // Of "Sync now", until another sync ends.
  isSyncing = $state(false);

  readonly #newest = latest();

  constructor() {
    $effect(() =>
      onSyncCompleted(() => {
        this.syncError = "";
        void this.load();
      }),
    );
  }

  get teamId(): string | null {
    return auth.teamId;
  }

  get failedRules(): number {
    return this.status?.rulesFailed ?? 0;
  }

  async load() {
    const isNewest = this.#newest();
    try {
      const status = await call("get_sync_status", {});
      if (isNewest()) [this.status, this.statusError] = [status, ""];
    } catch (failure) {
      if (isNewest()) this.statusError = sayFailure(failure);
    }
  }

  get lastFailure(): string {
    return say(this.status?.lastFailureError ?? "", this.status?.lastFailureErrorPhrase);
  }

  async syncNow() {
    if (this.isSyncing) return;
    [this.isSyncing, this.syncError] = [true, ""];
    const error = await fullSync(auth.token, this.teamId).then(() => "", sayFailure);
    await this.load();
    [this.isSyncing, this.syncError] = [false, error];
  }
}

export const keptSync = kept(() => new SyncState());
