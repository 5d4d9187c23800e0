// The end of a run as a toast, which is seen on whichever page the person is by then.
import { toast } from "../components/toast.svelte";
import type { RuleRunResult } from "../generated/commands";
import { number, t } from "../text/language.svelte";
import { runOutcome } from "./runDecision";

export function tellOutcome(result: RuleRunResult) {
  const { filesProcessed, filesFailed, filesSkipped } = result;
  const outcome = runOutcome(result);
  if (outcome === "success") {
    toast.success(t("automations.filesProcessedSuccess", { count: filesProcessed }));
  } else if (outcome === "partial") {
    const counts = { processed: number(filesProcessed), failed: number(filesFailed) };
    toast.warning(t("automations.filesProcessedPartial", counts));
  } else if (outcome === "stopped") {
    toast.info(t("automations.stoppedMidway"));
  } else if (outcome === "skipped" && filesSkipped > 0) {
    toast.info(t("automations.runSkipped", { count: filesSkipped }));
  } else {
    toast.info(t("uiux.rules.copy.automations.runNoMatch"));
  }
}
