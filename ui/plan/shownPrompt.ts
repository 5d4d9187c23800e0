// The prompt of an entry of History, for a person; empty when they gave none. The core puts an English word before it
// where the entry is of no ordinary sort. Rules and the AI step end theirs with an id, by which they know their own
// output again.
import { kDefaultPrompt } from "./sortPrompt";
import { t } from "../text/language.svelte";
import { kArchived } from "../undo/staysInClio";

const kWithId = /^((?:Rule|AI step): .+) \([0-9a-f -]{36,}\)$/s;
const kMergedFolders = "[folder_consolidation]"; // In place of the words that a person gave.
const kWithKind = /^(Rule|AI step|Rename|Move): (.+)$/s;

export function shownPrompt(prompt: string | null | undefined): string {
  const shown = (prompt ?? "").trim().replace(kWithId, "$1");
  if (shown === kDefaultPrompt) return "";
  if (shown === kMergedFolders) return t("history.mergedFolders");
  if (shown === kArchived) return t("history.archived");
  if (shown === "Rename files") return t("core.rules.rename");
  if (shown === "Move items") return t("core.rules.move");
  const [, kind, text = ""] = kWithKind.exec(shown) ?? [];
  if (kind === "Rule") return t("aiStep.badge.rule", { label: text });
  if (kind === "AI step") return t("common.labelled", { label: t("aiStep.title"), text });
  if (!kind) return shown;
  return t("common.labelled", {
    label: t(kind === "Move" ? "core.rules.move" : "core.rules.rename"),
    text,
  });
}
