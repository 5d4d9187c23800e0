// What keeps a draft from being saved, previewed or run. The core checks more; this tells early, and tells where.
import type { TextKey } from "../../../text/tables";
import { tagMode, tagNames } from "../../../rules/words/actions";
import {
  isEmpty,
  storedValue,
  type Draft,
  type DraftAction,
  type DraftCondition,
  type DraftGroup,
} from "./draft";
import { looksForPart, takesValue, valueText } from "../../../rules/words/vocabulary";

export interface Problem {
  key: TextKey;
  n?: number; // Of the condition, group or action, counted from the top.
  field?: string;
  type?: string;
}

export function draftProblems({ conditions: root, actions }: Draft): Problem[] {
  const problems: Problem[] = [];
  const seen = { conditions: 0, groups: 0 };

  function walk(group: DraftGroup) {
    for (const condition of group.conditions) {
      const [n, key] = [++seen.conditions, conditionProblem(condition)];
      if (key) problems.push({ key, n, field: condition.field });
    }
    for (const child of group.children) {
      const n = ++seen.groups;
      if (isEmpty(child)) problems.push({ key: "autoCreate.validation.emptyGroup", n });
      walk(child);
    }
  }
  walk(root);

  if (actions.length === 0) problems.push({ key: "autoCreate.validation.noActions" });
  actions.forEach((action, place) => {
    const key = actionProblem(action);
    if (key) problems.push({ key, n: place + 1, type: action.actionType });
  });
  return problems;
}

export function conditionProblem(condition: DraftCondition): TextKey | undefined {
  if (!takesValue(condition.comparator)) return;
  const isGiven = (text: string) => (looksForPart(condition.comparator) ? text : text.trim()) !== "";
  if (![storedValue(condition)].flat().some((item) => isGiven(valueText(item)))) {
    return "autoCreate.validation.conditionValue";
  }
  if (condition.comparator === "regex" && !compiles(condition.value))
    return "autoCreate.validation.invalidRegex";
}

// The core's dialect has flags and names inside a pattern that a web view refuses.
function compiles(pattern: string): boolean {
  const plain = pattern
    .replace(/\(\?[a-zA-Z-]+\)/g, "")
    .replace(/\(\?[a-zA-Z-]+:/g, "(?:")
    .replace(/\(\?P?<(?![=!])[^>]*>/g, "(");
  try {
    new RegExp(plain);
    return true;
  } catch {
    return false;
  }
}

export function actionProblem({ actionType, params }: DraftAction): TextKey | undefined {
  const isBlank = (name: string) => !valueText(params[name]).trim();
  switch (actionType) {
    case "MOVE":
      return isBlank("destination") ? "core.rules.needs_destination" : undefined;
    case "RENAME":
      return isBlank("pattern") && !params["find"] ? "core.rules.needs_pattern" : undefined;
    case "TAG":
      return tagNames(params).length === 0 && tagMode(params) !== "replace"
        ? "autoCreate.validation.tagsEmpty"
        : undefined;
    default:
      return "core.rules.unknown_action";
  }
}
