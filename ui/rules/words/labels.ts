// The words of a rule in the person's language. What the editor does not know is shown by its stored name.
import { t } from "../../text/language.svelte";
import { isOffered, offeredActions } from "./actions";
import { comparatorKey, offeredFields } from "./vocabulary";

export function fieldLabel(field: string): string {
  const key = offeredFields.get(field);
  return key ? t(key) : field;
}

export function comparatorLabel(field: string, comparator: string): string {
  const key = comparatorKey(field, comparator);
  return key ? t(key) : comparator;
}

export function actionLabel(type: string): string {
  return isOffered(type) ? t(offeredActions[type].label) : type;
}
