// The kinds of entities that Quorva finds in files, and how each is marked.

const marks = new Map([
  ["person", { label: "PERSON", token: "person" }],
  ["organization", { label: "ORG", token: "org" }],
  ["document", { label: "DOC", token: "doc" }],
  ["location", { label: "LOCATION", token: "location" }],
  ["date", { label: "DATE", token: "date" }],
  ["financial", { label: "AMOUNT", token: "financial" }],
  ["topic", { label: "TOPIC", token: "topic" }],
]);

export const knownKinds = [...marks.keys()];

export function kindLabel(kind: string): string {
  return marks.get(kind)?.label ?? kind.toUpperCase();
}

// For a style attribute: sets --kind, --kind-bg and --kind-border.
export function kindColors(kind: string): string {
  const token = marks.get(kind)?.token;
  if (!token)
    return "--kind: var(--text-secondary); --kind-bg: var(--border-light); --kind-border: var(--border)";
  return ["", "-bg", "-border"].map((part) => `--kind${part}: var(--kind-${token}${part})`).join("; ");
}

export function kindsAmong(entities: readonly { kind: string }[]): string[] {
  return [...new Set(entities.map(({ kind }) => kind))].sort((a, b) => a.localeCompare(b));
}
