// Whether the search index is sound, and its repair.
import { call } from "../bridge/bridge";
import { codeOf } from "../bridge/failure";
import { readsFiles } from "../bridge/isOn";
import type { SearchIndexReport } from "../generated/commands";
import { latest } from "../lib/latest";
import { sayFailure } from "../text/say";

export class IndexHealth {
  isRepairing = $state(false);
  isAnalysisOff = $state(false); // Then no file is read, and none comes into the index.
  #report = $state.raw<SearchIndexReport>();
  #failure = $state<"check" | "repair">();
  reason = $state(""); // Why the repair failed, unless the index is beyond repair.
  #newest = latest();

  get isBroken(): boolean {
    return this.#report?.status === "unrepairable";
  }

  get trouble(): "repair" | "check" | "index" | undefined {
    return this.#failure ?? (this.isBroken ? "index" : undefined);
  }

  // Answers whether the index was damaged, and the core has just mended it.
  async check(): Promise<boolean> {
    void this.#readSetting();
    if (this.isRepairing) return false;
    const isNewest = this.#newest();
    const report = await call("search_index_health").catch(() => undefined);
    if (!isNewest()) return false;
    if (!report) {
      this.#failure ??= "check";
      return false;
    }
    this.#report = report;
    if (this.#failure === "check" || !this.isBroken) this.#failure = undefined;
    return report.status === "repaired";
  }

  // Answers whether the index is sound now.
  async repair(): Promise<boolean> {
    if (this.isRepairing) return false;
    this.isRepairing = true;
    this.#newest();
    this.reason = "";
    const report = await call("repair_search_index").catch((failure) => {
      if (codeOf(failure) !== "search.beyond_repair") this.reason = sayFailure(failure);
    });
    this.isRepairing = false;
    this.#failure = report ? undefined : "repair";
    this.#report = report ?? this.#report;
    return report !== undefined;
  }

  async #readSetting() {
    this.isAnalysisOff = !(await readsFiles());
  }
}
