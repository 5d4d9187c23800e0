// The words of a rule in the person's language. What the editor does not know is shown by its stored name.
import { t } from "../../text/language.svelte";
import type { TextKey } from "../../text/tables";
import { isOffered, offeredActions } from "./actions";
import { comparatorKey, offeredFields } from "./vocabulary";

// Fields that the editor doesn't offer, but models and older rules use.
const kOtherFields = new Map<string, TextKey>([
  ["file.stem", "autoCreate.field.fileStem"],
  ["file.path", "autoCreate.field.filePath"],
  ["file.macos.color", "autoCreate.field.tagColor"],
]);

export function fieldLabel(field: string): string {
  const key = offeredFields.get(field) ?? kOtherFields.get(field);
  if (key) return t(key);
  const [, date, part] = /^(.+)\.(day|month|year|date)$/.exec(field) ?? [];
  const dateKey = date && offeredFields.get(date);
  return dateKey ? t(`autoCreate.fieldPart.${part as "day"}`, { date: t(dateKey) }) : field;
}

export function comparatorLabel(field: string, comparator: string): string {
  const key = comparatorKey(field, comparator);
  return key ? t(key) : comparator;
}

export function actionLabel(type: string): string {
  return isOffered(type) ? t(offeredActions[type].label) : type;
}
