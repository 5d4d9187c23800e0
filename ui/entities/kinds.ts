// The kinds of entities that Quorva finds in files, and how each is marked.
import { t } from "../text/language.svelte";

const kTokens = {
  person: "person",
  organization: "org",
  document: "doc",
  location: "location",
  date: "date",
  financial: "financial",
  topic: "topic",
} as const;

type Kind = keyof typeof kTokens;

export const knownKinds = Object.keys(kTokens) as Kind[];

export const isKnownKind = (kind: string): kind is Kind => Object.hasOwn(kTokens, kind);

export function kindLabel(kind: string): string {
  return isKnownKind(kind) ? t(`entityKind.label.${kind}`) : kind.toUpperCase();
}

const kDocuments = [
  "invoice",
  "receipt",
  "contract",
  "lease",
  "letter",
  "email",
  "note",
  "meeting_notes",
  "report",
  "form",
  "tax_form",
  "bank_statement",
  "payslip",
  "quote",
  "order_confirmation",
  "booking_confirmation",
  "delivery_note",
  "price_list",
  "insurance_policy",
  "medical_report",
  "inspection_report",
  "certificate",
  "resume",
  "manual",
  "recipe",
  "presentation",
  "spreadsheet",
  "boarding_pass",
] as const;

// As it is shown. What a document is was stored in English, "Bank Statement": the usual ones are said in the person's
// language.
export function shownName({ name, kind }: { name: string; kind: string }): string {
  const slug = name.toLowerCase().replaceAll(" ", "_");
  const document = kind === "document" && kDocuments.find((document) => document === slug);
  return document ? t(`entityKind.document.${document}`) : name;
}

// For a style attribute: sets --kind, --kind-bg and --kind-border.
export function kindColors(kind: string): string {
  if (!isKnownKind(kind))
    return "--kind: var(--text-secondary); --kind-bg: var(--border-light); --kind-border: var(--border)";
  return ["", "-bg", "-border"]
    .map((part) => `--kind${part}: var(--kind-${kTokens[kind]}${part})`)
    .join("; ");
}

export function kindsAmong(entities: readonly { kind: string }[]): string[] {
  return [...new Set(entities.map(({ kind }) => kind))].sort((a, b) => a.localeCompare(b));
}
