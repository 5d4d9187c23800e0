// When the rules of a Space run, and its AI step with them.
import { analytics } from "../../../analytics/analytics";
import { toast } from "../../../components/toast.svelte";
import type { Space } from "../../../generated/commands";
import { changeSpace } from "../../../spaces/spaces.svelte";
import { t } from "../../../text/language.svelte";
import { sayFailure } from "../../../text/say";

export type RunMode = "manual" | "on_open" | "on_change";

export function runModeOf({ autoRunOnChange, autoSort }: Space): RunMode {
  return autoRunOnChange ? "on_change" : autoSort ? "on_open" : "manual";
}

export async function chooseRunMode({ id, name }: Space, mode: RunMode) {
  try {
    await changeSpace(id, () => ({ autoSort: mode === "on_open", autoRunOnChange: mode === "on_change" }));
    analytics.track("space_autorun_mode_set", { name, mode });
  } catch (failure) {
    toast.error(t("uiux.folders.saveFailed", { error: sayFailure(failure) }));
  }
}
