// An undo moves files back, and leaves them the tags that a rule has given.
import { call } from "../bridge/bridge";
import type { HistoryEntry } from "../generated/commands";
import { hasTagAction } from "./runRule.svelte";

// Activity names the rule of a run by its id: "Rule: Invoices (<id>)".
export async function hasGivenTags({ prompt }: Pick<HistoryEntry, "prompt">): Promise<boolean> {
  const ruleId = /^Rule: .* \(([^()]+)\)$/s.exec(prompt ?? "")?.[1];
  if (!ruleId) return false;
  const rule = await call("get_rule", { ruleId }).catch(() => undefined); // It may be deleted.
  return rule !== undefined && hasTagAction(rule);
}
