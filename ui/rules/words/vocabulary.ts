// The fields that a condition can ask about, the comparators that fit each, and the keys of their texts.
import type { Json } from "../../generated/commands";
import { joinList, splitList } from "../../lib/splitList";
import type { TextKey } from "../../text/tables";

export type FieldKind =
  "text" | "extension" | "mime" | "size" | "content" | "path" | "date" | "number" | "tags" | "color";

// In the order in which the editor offers them.
export const offeredFields = new Map<string, TextKey>([
  ["file.name", "core.field.name"],
  ["file.folder", "core.field.folder"],
  ["file.extension", "core.field.extension"],
  ["file.size", "core.field.size"],
  ["file.type", "core.field.type"],
  ["file.content", "core.field.content"],
  ["file.created", "core.field.created"],
  ["file.modified", "core.field.modified"],
  ["file.opened", "core.field.opened"],
  ["file.image.width", "core.field.image_width"],
  ["file.image.height", "core.field.image_height"],
  ["file.video.orientation", "core.field.video_orientation"],
  ["file.video.width", "core.field.video_width"],
  ["file.video.height", "core.field.video_height"],
  ["file.exif.make", "core.field.camera_make"],
  ["file.exif.model", "core.field.camera_model"],
  ["file.exif.datetime", "core.field.taken"],
  ["file.exif.latitude", "core.field.latitude"],
  ["file.exif.longitude", "core.field.longitude"],
  ["file.exif.country", "core.field.country"],
  ["file.exif.state", "core.field.state"],
  ["file.exif.city", "core.field.city"],
  ["file.macos.tags", "core.field.tags"],
]);

const kFieldsOfKind: [FieldKind, string[]][] = [
  ["extension", ["file.extension", "extension"]],
  ["mime", ["file.type", "file.mime", "mime_type"]],
  ["size", ["file.size", "size"]],
  ["content", ["file.content", "content", "content_preview"]],
  ["path", ["file.folder", "file.path", "path"]],
  ["date", ["file.created", "file.modified", "file.opened", "file.exif.datetime"]],
  ["date", ["created_at", "modified_at", "accessed_at", "exif_datetime", "date_taken"]],
  ["number", ["file.image.width", "file.image.height", "file.video.width", "file.video.height"]],
  ["number", ["file.exif.latitude", "file.exif.longitude"]],
  ["number", ["image_width", "image_height", "gps_latitude", "gps_longitude"]],
  ["tags", ["file.macos.tags", "finder_tags", "tags"]],
  ["color", ["file.macos.color", "color_label", "color"]],
];

export function kindOf(field: string): FieldKind {
  return kFieldsOfKind.find(([, fields]) => fields.includes(field))?.[0] ?? "text";
}

const kForTexts = "equals not_equals contains not_contains starts_with ends_with in matches_wildcard regex";
const kComparators: Record<FieldKind, string> = {
  text: kForTexts,
  content: kForTexts,
  path: `${kForTexts} not_in`,
  color: kForTexts,
  mime: "starts_with equals not_equals contains not_contains ends_with in matches_wildcard regex",
  extension: "equals not_equals in not_in matches_wildcard",
  size: "gt lt gte lte equals",
  number: "gt lt gte lte equals not_equals",
  date: "older_than newer_than equals not_equals gt lt",
  tags: "is is_not contains is_any_of is_none_of exists not_exists",
};

// The one that a condition has is always among them.
export function comparatorsOf(field: string, current?: string): string[] {
  const offered = kComparators[kindOf(field)].split(" ");
  return !current || offered.includes(current) ? offered : [...offered, current];
}

export const takesList = (comparator: string) =>
  ["in", "not_in", "is_any_of", "is_none_of"].includes(comparator);
export const takesValue = (comparator: string) => comparator !== "exists" && comparator !== "not_exists";
// In these a blank is a text to look for.
export const looksForPart = (comparator: string) =>
  ["contains", "not_contains", "starts_with", "ends_with", "regex"].includes(comparator);
const takesAge = (comparator: string) => comparator === "older_than" || comparator === "newer_than";

export function knowsLetterCase(field: string, comparator: string): boolean {
  return takesValue(comparator) && !["size", "date", "number"].includes(kindOf(field));
}

// "kind comparator" where a kind has its own words.
const kComparatorLabels = new Map<string, TextKey>([
  ["tags is", "autoCreate.tagComparator.is"],
  ["tags is_not", "autoCreate.tagComparator.isNot"],
  ["tags contains", "autoCreate.tagComparator.contains"],
  ["tags is_any_of", "autoCreate.tagComparator.isAnyOf"],
  ["tags is_none_of", "autoCreate.tagComparator.isNoneOf"],
  ["tags exists", "autoCreate.tagComparator.hasAnyTag"],
  ["tags not_exists", "autoCreate.tagComparator.hasNoTags"],
  ["date equals", "autoCreate.comparator.isOn"],
  ["date not_equals", "autoCreate.comparator.isNotOn"],
  ["date gt", "autoCreate.comparator.after"],
  ["date gte", "autoCreate.comparator.after"],
  ["date lt", "autoCreate.comparator.before"],
  ["date lte", "autoCreate.comparator.before"],
  ["size gt", "autoCreate.comparator.largerThan"],
  ["size lt", "autoCreate.comparator.smallerThan"],
  ["equals", "core.comparator.equals"],
  ["not_equals", "core.comparator.not_equals"],
  ["contains", "core.comparator.contains"],
  ["not_contains", "core.comparator.not_contains"],
  ["starts_with", "core.comparator.starts_with"],
  ["ends_with", "core.comparator.ends_with"],
  ["in", "core.comparator.in"],
  ["not_in", "core.comparator.not_in"],
  ["matches_wildcard", "core.comparator.matches_wildcard"],
  ["regex", "core.comparator.regex"],
  ["gt", "core.comparator.gt"],
  ["lt", "core.comparator.lt"],
  ["gte", "core.comparator.gte"],
  ["lte", "core.comparator.lte"],
  ["older_than", "core.comparator.older_than"],
  ["newer_than", "core.comparator.newer_than"],
  ["between", "core.comparator.between"],
  ["exists", "core.comparator.exists"],
  ["not_exists", "core.comparator.not_exists"],
]);

export function comparatorKey(field: string, comparator: string): TextKey | undefined {
  const name = comparator.toLowerCase();
  return kComparatorLabels.get(`${kindOf(field)} ${name}`) ?? kComparatorLabels.get(name);
}

export function placeholderKey(field: string, comparator: string): TextKey {
  const kind = kindOf(field);
  const isList = takesList(comparator);
  if (comparator === "matches_wildcard" && (kind === "text" || kind === "extension")) {
    return "autoCreate.placeholder.wildcard";
  }
  switch (kind) {
    case "extension":
      return isList ? "autoCreate.placeholder.extensionList" : "autoCreate.placeholder.extension";
    case "mime":
      return isList ? "autoCreate.placeholder.mimeList" : "autoCreate.placeholder.mime";
    case "date":
      return takesAge(comparator) ? "autoCreate.placeholder.age" : "autoCreate.placeholder.date";
    case "tags":
      return isList ? "autoCreate.tagListPlaceholder" : "autoCreate.tagNamePlaceholder";
    case "text":
      if (comparator === "regex") return "autoCreate.placeholder.regex";
      return isList ? "autoCreate.placeholder.nameList" : "autoCreate.placeholder.name";
    default:
      return `autoCreate.placeholder.${kind}`;
  }
}

export function hintKey(field: string, comparator: string): TextKey | undefined {
  const kind = kindOf(field);
  if (kind === "mime" || kind === "size") return `autoCreate.hint.${kind}`;
  if (kind === "date") return takesAge(comparator) ? "autoCreate.hint.age" : "autoCreate.hint.date";
  if (comparator === "matches_wildcard") return "autoCreate.hint.wildcard";
  return takesList(comparator) ? "autoCreate.hint.list" : undefined;
}

// A stored value as a person reads and edits it.
export function valueText(value: Json | undefined): string {
  if (Array.isArray(value)) return joinList(value.map(valueText));
  return typeof value === "string" ? value : value == null ? "" : JSON.stringify(value);
}

// The same for a condition. A comma between two digits belongs to a number, so "1,2 MB, 3,4 MB" needs no quotation
// marks.
export function conditionValueText(field: string, value: Json | undefined): string {
  return Array.isArray(value) && isNumber(field) ? value.map(valueText).join(", ") : valueText(value);
}

export function splitConditionValue(field: string, text: string): string[] {
  if (!isNumber(field)) return splitList(text);
  const parts = text.replaceAll(/["“”]/g, "").split(/(?<!\d),|,(?!\d)|[，、\n]/);
  return parts.map((part) => part.trim()).filter(Boolean);
}

const isNumber = (field: string) => ["size", "number"].includes(kindOf(field));
