// The fields that a condition can ask about, the comparators that fit each, and the keys of their texts.
import type { Json } from "../../generated/commands";
import type { TextKey } from "../../text/tables";

export type FieldKind =
  "text" | "extension" | "mime" | "size" | "content" | "path" | "date" | "number" | "tags" | "color";

// In the order in which the editor offers them.
export const offeredFields = new Map<string, TextKey>([
  ["file.name", "autoCreate.field.fileName"],
  ["file.extension", "autoCreate.field.fileExtension"],
  ["file.size", "autoCreate.field.fileSize"],
  ["file.type", "autoCreate.field.fileType"],
  ["file.content", "autoCreate.field.fileContent"],
  ["file.created", "autoCreate.field.dateCreated"],
  ["file.modified", "autoCreate.field.dateModified"],
  ["file.opened", "autoCreate.field.dateOpened"],
  ["file.image.width", "autoCreate.field.imageWidth"],
  ["file.image.height", "autoCreate.field.imageHeight"],
  ["file.video.orientation", "autoCreate.field.videoOrientation"],
  ["file.video.width", "autoCreate.field.videoWidth"],
  ["file.video.height", "autoCreate.field.videoHeight"],
  ["file.exif.make", "autoCreate.field.cameraMake"],
  ["file.exif.model", "autoCreate.field.cameraModel"],
  ["file.exif.datetime", "autoCreate.field.exifDate"],
  ["file.exif.latitude", "autoCreate.field.latitude"],
  ["file.exif.longitude", "autoCreate.field.longitude"],
  ["file.exif.country", "autoCreate.field.country"],
  ["file.exif.state", "autoCreate.field.state"],
  ["file.exif.city", "autoCreate.field.city"],
  ["file.macos.tags", "autoCreate.field.finderTag"],
]);

const kFieldsOfKind: [FieldKind, string[]][] = [
  ["extension", ["file.extension", "extension"]],
  ["mime", ["file.type", "file.mime", "mime_type"]],
  ["size", ["file.size", "size"]],
  ["content", ["file.content", "content", "content_preview"]],
  ["path", ["file.path", "path"]],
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
  path: kForTexts,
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
  ["equals", "autoCreate.comparator.equals"],
  ["not_equals", "autoCreate.comparator.notEquals"],
  ["contains", "autoCreate.comparator.contains"],
  ["not_contains", "autoCreate.comparator.notContains"],
  ["starts_with", "autoCreate.comparator.startsWith"],
  ["ends_with", "autoCreate.comparator.endsWith"],
  ["in", "autoCreate.comparator.isOneOf"],
  ["not_in", "autoCreate.comparator.isNoneOf"],
  ["matches_wildcard", "autoCreate.comparator.matchesWildcard"],
  ["regex", "autoCreate.comparator.matchesRegex"],
  ["gt", "autoCreate.comparator.greaterThan"],
  ["lt", "autoCreate.comparator.lessThan"],
  ["gte", "autoCreate.comparator.atLeast"],
  ["lte", "autoCreate.comparator.atMost"],
  ["older_than", "autoCreate.comparator.olderThan"],
  ["newer_than", "autoCreate.comparator.newerThan"],
  ["between", "autoCreate.comparator.between"],
  ["exists", "autoCreate.comparator.exists"],
  ["not_exists", "autoCreate.comparator.notExists"],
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
  if (Array.isArray(value)) return value.map(valueText).join(", ");
  return typeof value === "string" ? value : value == null ? "" : JSON.stringify(value);
}
