// The kinds of relationships. Models spell them as they like: "Works-For" and "works for" are one.
import { t } from "../text/language.svelte";

const kKnownKinds = [
  "authored_by",
  "addressed_to",
  "party_to",
  "works_for",
  "invoices",
  "located_at",
  "governed_by",
  "cites",
  "related_to",
  "appears_with",
  "mentions",
  "contains",
] as const;

const kBeginnings = [
  ["mention", "mentions"],
  ["author", "authored_by"],
  ["relat", "related_to"],
  ["contain", "contains"],
] as const;

export function normalRelationKind(written: string): string {
  const kind = written
    .toLowerCase()
    .trim()
    .replace(/[\s-]+/g, "_");
  return kBeginnings.find(([beginning]) => kind.startsWith(beginning))?.[1] ?? (kind || "related_to");
}

export function relationLabel(written: string): string {
  const kind = normalRelationKind(written);
  const known = kKnownKinds.find((name) => name === kind);
  return known ? t(`entityEdit.rel.${known}`) : kind.replaceAll("_", " ");
}
