// A rule while it is edited, and the way from a stored rule to that and back.
import type {
  Action,
  Condition,
  ConditionGroup,
  GeneratedRule,
  Json,
  Rule,
} from "../../../generated/commands";
import { canonicalParams, defaultParams, type Params } from "../../../rules/words/actions";
import {
  conditionValueText,
  kindOf,
  splitConditionValue,
  takesList,
  valueText,
} from "../../../rules/words/vocabulary";

export interface DraftCondition {
  field: string;
  comparator: string;
  value: string;
  case_sensitive?: boolean;
  negate?: boolean;
  // A text cannot hold every value, such as a number. So what was not edited is saved as it came.
  loaded?: { comparator: string; value: Json };
}

export interface DraftGroup {
  operator: string;
  conditions: DraftCondition[];
  children: DraftGroup[];
}

export interface DraftAction {
  id?: string;
  actionType: string;
  params: Params;
  continueOnError: boolean;
}

export type Draft = Omit<Rule, "description" | "conditions" | "actions"> & {
  description: string;
  conditions: DraftGroup;
  actions: DraftAction[];
};

// The editor has no controls for these; a stored rule keeps its own.
const kUnedited = {
  scopeGlobPattern: null,
  elseRuleId: null,
  isPublic: false,
  isTemplate: false,
  schemaVersion: 1,
};
// Files that are only tagged are still there for the other rules. Those would keep them from a later one.
const kBeforeOthers = { priority: 50, stopOnMatch: false };
const kAmongOthers = { priority: 100, stopOnMatch: true };
const kNoTimes = { createdAt: null, updatedAt: null, lastExecutedAt: null }; // The core sets them.

export const onlyTags = (actions: readonly { actionType: string }[]) =>
  actions.length > 0 && actions.every(({ actionType }) => actionType === "TAG");
export const orderOf = (isOnlyTagging: boolean) => (isOnlyTagging ? kBeforeOthers : kAmongOthers);

export function newDraft(): Draft {
  return {
    id: null,
    name: "",
    description: "",
    enabled: true,
    ...kAmongOthers,
    scopeFolderPath: null,
    triggerType: "manual",
    conditions: { operator: "ALL", conditions: [], children: [] },
    actions: [],
    ...kUnedited,
    ...kNoTimes,
  };
}

export const newCondition = (): DraftCondition => ({
  field: "file.extension",
  comparator: "equals",
  value: "",
});
export const newGroup = (): DraftGroup => ({ operator: "ALL", conditions: [newCondition()], children: [] });
export const newAction = (): DraftAction => ({
  actionType: "MOVE",
  params: defaultParams("MOVE"),
  continueOnError: false,
});

export function draftOf(rule: Rule): Draft {
  return {
    ...rule,
    description: rule.description ?? "",
    conditions: draftGroup(rule.conditions),
    actions: rule.actions.map(draftAction),
  };
}

export function draftGroup({ operator, conditions = [], children = [] }: ConditionGroup): DraftGroup {
  return {
    operator: operator.toUpperCase() || "ALL",
    conditions: conditions.map(draftCondition),
    children: children.map(draftGroup).filter((child) => !isEmpty(child)),
  };
}

function draftCondition({
  field,
  comparator: given,
  value,
  case_sensitive,
  negate,
}: Condition): DraftCondition {
  const comparator = given.toLowerCase() || "equals";
  return {
    field: field || "file.extension",
    comparator,
    value: conditionValueText(field, value),
    ...(typeof case_sensitive === "boolean" && { case_sensitive }),
    ...(negate && { negate }),
    loaded: { comparator, value },
  };
}

export function draftAction({ id, actionType: given, params, continueOnError }: Action): DraftAction {
  const actionType = given.toUpperCase() || "MOVE";
  return { ...(id && { id }), actionType, params: canonicalParams(actionType, params), continueOnError };
}

export function ruleOf(draft: Draft, untitled: string): Rule {
  return {
    ...draft,
    name: draft.name.trim() ? draft.name : untitled,
    description: draft.description || null,
    conditions: storedGroup(draft.conditions),
    actions: draft.actions.map((action, orderIndex) => ({ ...action, orderIndex })),
    ...kNoTimes,
  };
}

// A further rule of the same request. It shares the settings of the first, unless only one of them moves files.
export interface Companion extends GeneratedRule {
  id?: string | null; // Once it is stored.
}

export function companionOf(draft: Draft, companion: Companion): Draft {
  const { id = null, name, description, conditions, actions } = companion;
  return {
    ...draft,
    ...kUnedited,
    ...(onlyTags(actions) !== onlyTags(draft.actions) && orderOf(onlyTags(actions))),
    id,
    name: name ?? "",
    description: description ?? "",
    conditions: draftGroup(conditions),
    actions: actions.map(draftAction),
  };
}

function storedGroup({ operator, conditions, children }: DraftGroup): ConditionGroup {
  return {
    operator,
    conditions: conditions.map((condition) => {
      const { loaded: _, ...stored } = condition;
      return { ...stored, value: storedValue(condition) };
    }),
    children: children.map(storedGroup),
  };
}

export function storedValue({ field, comparator, value, loaded }: DraftCondition): Json {
  if (loaded && value === conditionValueText(field, loaded.value)) {
    if (comparator === loaded.comparator || (takesList(comparator) && Array.isArray(loaded.value)))
      return loaded.value;
  }
  if (comparator === "between") return boundsOf(field, value);
  const before = Array.isArray(loaded?.value) ? loaded.value : [];
  const isStillList = before.length > 0 && comparator === loaded?.comparator; // "contains", too, may have one.
  if (!takesList(comparator) && !isStillList) return value;
  return splitConditionValue(field, value).map(
    (item) => before.find((old) => inOneLine(valueText(old)) === item) ?? item,
  );
}

const inOneLine = (text: string) => text.replaceAll(/[\r\n]/g, ""); // As a field shows it.

// They are shown as "1MB, 5MB" or as {"min":1,"max":5}, as they were stored.
function boundsOf(field: string, text: string): Json {
  try {
    return JSON.parse(text) as Json;
  } catch {
    return splitConditionValue(field, text);
  }
}

export function isEmpty({ conditions, children }: DraftGroup): boolean {
  return conditions.length === 0 && children.length === 0;
}

export function countConditions({ conditions, children }: DraftGroup): number {
  return children.reduce((sum, child) => sum + countConditions(child), conditions.length);
}

// "wasser.pdf" is moved once: no other file will ever match.
export const isForNamedFiles = (group: DraftGroup) =>
  demands(group, ({ field, comparator }) => field === "file.name" && ["equals", "in"].includes(comparator));

// "Folder is Bills" finds nothing at the top of Downloads.
export function isForSubfolders(group: DraftGroup, chosen: string): boolean {
  const isAbove = (folder: Json) =>
    chosen.toLowerCase().includes(valueText(folder).split("/").at(-1)!.toLowerCase());
  return demands(
    group,
    (condition) =>
      kindOf(condition.field) === "path" &&
      !condition.comparator.startsWith("not") &&
      ![storedValue(condition)].flat().some(isAbove),
  );
}

// Whether each file that the group takes meets such a condition.
function demands(
  { operator, conditions, children }: DraftGroup,
  isSuch: (condition: DraftCondition) => boolean,
): boolean {
  const parts = [
    ...conditions.map((condition) => !condition.negate && isSuch(condition)),
    ...children.map((child) => demands(child, isSuch)),
  ];
  return operator === "ANY"
    ? parts.length > 0 && parts.every(Boolean)
    : operator === "ALL" && parts.some(Boolean);
}
