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
