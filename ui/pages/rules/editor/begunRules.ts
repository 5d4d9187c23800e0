// The rules that a person has begun to write or to change, and has neither saved nor cancelled. They outlive the page:
// whoever leaves it, perhaps only by the "/" key, finds their words as they were.
import { kept } from "../../../state/kept.svelte";
import { Editor } from "./editor.svelte";
import { Trial } from "./trial.svelte";

export interface BegunRule {
  address: string; // The query of the editor's address.
  editor: Editor;
  trial: Trial;
}

const begun = kept(() => new Set<BegunRule>());

// "New rule" goes on with the newest one that is in no list of rules yet.
export function openRule(query: URLSearchParams): BegunRule {
  const address = query.toString();
  const ruleId = query.get("edit") || null;
  const known = [...begun.get()].findLast(
    (rule) => rule.editor.ruleId === ruleId && (ruleId || !address || rule.address === address),
  );
  if (known) {
    known.trial.isPageOpen = true;
    return known;
  }
  const [folder = "", ...alsoIn] = query.getAll("folder");
  const editor = new Editor(ruleId, {
    prompt: query.get("prompt") ?? "",
    folder,
    isOnce: query.get("once") === "true",
  });
  const rule = { address, editor, trial: new Trial(editor) };
  if (folder) void rule.trial.useFolder(folder, alsoIn);
  begun.get().add(rule);
  return rule;
}

export function leaveRule(rule: BegunRule) {
  rule.trial.isPageOpen = false;
  if (!rule.editor.isUnfinished) begun.get().delete(rule);
}
