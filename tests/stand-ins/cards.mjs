// The cards that the scripted model writes of files when no script says otherwise. It knows
//
//   "Ann Lee", two words with capitals, as a person
//   "Kestrel Mining Ltd" (or Inc, LLC, GmbH) as an organization, for which the first person works
//   "2026-01-15" as a date, and "$1,200.50" as an amount
//
// The first word of a file is its kind, and its first line the summary.
const kHead = /^===== FILE \d+ OF \d+: .* =====\nFile: (.*)\nType: .*\nSize: .*\nContent:\n/m;

const entitiesIn = (text, pattern, describe) =>
  [...new Set(text.match(pattern))].map((name) => ({ name, confidence: "high", ...describe(name) }));

function cardOf(file, text) {
  const names = entitiesIn(text, /\b[A-Z][a-z]+ [A-Z][a-z]+(?: (?:Ltd|Inc|LLC|GmbH))?\b/g, (name) => ({
    kind: name.split(" ").length > 2 ? "organization" : "person",
  }));
  const dates = entitiesIn(text, /\b\d{4}-\d\d-\d\d\b/g, () => ({ kind: "date" }));
  const amounts = entitiesIn(text, /\$[\d,]+(?:\.\d\d)?/g, (name) => ({
    kind: "financial",
    amount: Number(name.replace(/[$,]/g, "")),
    currency: "USD",
  }));
  const [person, organization] = ["person", "organization"].map((kind) => names.find((n) => n.kind === kind));
  const doc_type = text.match(/\p{L}+/u)?.[0] ?? "";
  return {
    file,
    doc_type,
    summary: text.trim().split("\n", 1)[0].slice(0, 200),
    entities: [...names, ...dates, ...amounts],
    relationships: [
      organization && { source: doc_type, target: organization.name, kind: "authored_by" },
      organization && person && { source: person.name, target: organization.name, kind: "works_for" },
    ].filter(Boolean),
  };
}

// From the texts of a request. Nothing when it is about something else.
export function cardsFor(texts) {
  const [, ...parts] = texts.find((text) => kHead.test(text))?.split(kHead) ?? [];
  const files = [];
  while (parts.length) files.push(cardOf(...parts.splice(0, 2)));
  return files.length ? JSON.stringify({ files }) : undefined;
}
