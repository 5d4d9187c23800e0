// An undo moves files back, and leaves them the tags that a rule has given.
import { call } from "../bridge/bridge";
import type { HistoryEntry } from "../generated/commands";
import { hasTagAction } from "./runRule.svelte";

// Activity names the rules of a run by their ids: "Rule: Invoices, Letters (<id> <id>)".
export async function hasGivenTags({ prompt }: Pick<HistoryEntry, "prompt">): Promise<boolean> {
  const ids = /^Rule: .* \(([^()]+)\)$/s.exec(prompt ?? "")?.[1]?.split(" ") ?? [];
  const find = (ruleId: string) => call("get_rule", { ruleId }).catch(() => ({})); // It may be deleted.
  return (await Promise.all(ids.map(find))).some(hasTagAction);
}
