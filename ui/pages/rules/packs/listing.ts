// What a new pack says about itself, and what of a rule becomes public with it.
import type { Rule } from "../../../generated/commands";
import type { TextKey } from "../../../text/tables";
import { splitList } from "../../../lib/splitList";

export interface Listing {
  title: string;
  description: string;
  vertical: string; // The category.
  tags: string;
  ruleIds: string[];
}

export function publishData({ title, description, vertical, tags, ruleIds }: Listing) {
  return {
    title: title.trim(),
    description: description.trim(),
    vertical: vertical.trim(),
    tags: [...new Set(splitList(tags))],
    rule_ids: [...new Set(ruleIds)],
  };
}

export function listingErrors(listing: Listing): TextKey[] {
  const { title, description, vertical, tags, rule_ids } = publishData(listing);
  const errors: TextKey[] = [];
  if ([...title].length < 5) errors.push("uiux.rules.share.titleError");
  if ([...description].length < 20) errors.push("uiux.rules.share.descriptionError");
  if (!vertical) errors.push("uiux.rules.share.categoryError");
  if (rule_ids.length === 0) errors.push("uiux.rules.share.selectionError");
  if (tags.length > 10) errors.push("uiux.rules.share.tagsError");
  return errors;
}

// Not the folder, the trigger or the times: those are the person's own.
export function shareRecord(rule: Rule) {
  const { id, name, description, priority, conditions, actions } = rule;
  return {
    id,
    name,
    description,
    priority,
    stop_on_match: rule.stopOnMatch,
    scope_glob_pattern: rule.scopeGlobPattern,
    schema_version: rule.schemaVersion,
    else_rule_id: rule.elseRuleId,
    conditions,
    actions,
  };
}

export function reasonsNotToShare({ conditions, elseRuleId }: Rule): TextKey[] {
  const reasons: TextKey[] = [];
  if (conditions.children?.length) reasons.push("uiux.rules.share.nestedUnsupported");
  if (elseRuleId) reasons.push("uiux.rules.share.fallbackUnsupported");
  return reasons;
}

const kPersonal = /(?:\/Users\/|\/home\/|[A-Za-z]:[\\/]|~[\\/]|\\\\[^\\]+\\|[\w.+-]+@[\w.-]+\.[A-Za-z]{2,})/;

// A path or an address, at any depth.
export function holdsPersonalValue(value: unknown): boolean {
  if (typeof value === "string") return kPersonal.test(value);
  return typeof value === "object" && value !== null && Object.values(value).some(holdsPersonalValue);
}
