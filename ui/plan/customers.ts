// Whose folder a document would go into. Models like to file one under a customer or partner who has nothing to do with
// it: a document that names another one, and not this one, is no good reason for that folder. The core judges its plans
// alike.
import { isRegion } from "./regions";

const kCollections =
  /^(?:(?:\d+\s*[-_.]\s*)?)(?:customers?|clients?(?: and opportunities)?|client work|customer work|partners?|channel partners?(?: and distributors)?|distributors?)$/i;
// "My partner and I" asks for none.
const kOrganisations =
  /customers?|clients?|\bpartners\b|\b(?:by|per|each|every|business|channel) partner\b|organi[sz]ations?|departments?/i;
const kCatchAll = /^(?:other|unknown|unclassified|uncategorized|general|all|review)(?:\b|$)/i;
const kParties =
  /(?:prepared for|(?:project plan|proposal|quote|invoice|statement of work|request|rfi(?: technical responses)?|rfq|tender)\s+(?:prepared\s+)?(?:from|for))\s+([^\n.;]{2,160})/gi;
// "A new pit", "March" and "the second quarter" are nobody.
const kSomebody = /^(?:[Tt]he )?\p{Lu}/u;
const kNobody =
  /^(?:the )?(?:an?|my|our|your|(?:jan|febr)uary|march|april|may|june|july|august|(?:septem|octo|novem|decem)ber|jan|feb|mar|apr|jun|jul|aug|sept?|oct|nov|dec)\b/i;

const setOf = (words: string) => new Set(words.split(/\s+/));

// They tell what kind of company it is, not which.
const kCompanyForms = setOf(
  "pty ltd limited inc llc corp corporation nsw png gmbh ag kg sa sarl bv and und et y",
);

// Below the customers, these are folders for all of them: "Clients/Invoices".
const kKinds = setOf(
  `invoices contracts agreements letters correspondence emails documents docs files people staff projects proposals
  quotes offers orders reports taxes receipts statements payments presentations templates meetings minutes forms notes
  photos images archive misc active inactive current former new old rechnungen vertrage briefe dokumente unterlagen
  angebote berichte projekte facturas contratos documentos factures contrats courriers`,
);

interface Known {
  name: string[];
  needed: string[]; // What has to stand in a text beside the word by which it is found.
}

export class Customers {
  readonly #isByRegion: boolean;
  readonly #known = new Map<string, Known[]>(); // By a word of a text that may mean them.

  constructor(prompt: string, folders: Iterable<string>) {
    this.#isByRegion = kOrganisations.test(prompt);
    for (const folder of new Set(folders)) this.#know(this.of(folder));
  }

  of(folder: string): string | undefined {
    return customerOfFolder(folder, this.#isByRegion);
  }

  // The customer of the folder, when the document is somebody else's.
  mistaken(folder: string, evidence: string): string | undefined {
    const customer = this.of(folder);
    if (!customer || isNamedIn(customer, evidence)) return undefined;
    return this.#namesAnother(tellingWords(customer), evidence) ? customer : undefined;
  }

  #know(customer: string | undefined) {
    const name = tellingWords(customer ?? "");
    if (!customer || name.length === 0) return;
    const add = (word: string, needed: string[]) => {
      const known = this.#known.get(word) ?? [];
      if (!known.some((other) => other.name.join() === name.join())) known.push({ name, needed });
      this.#known.set(word, known);
    };
    add(name[0]!, name);
    add(name.join(""), []);
    const initials = initialsOf(customer);
    if (initials) add(initials, []);
  }

  #namesAnother(customer: string[], evidence: string): boolean {
    const words = new Set(wordsOf(evidence));
    const isNamed = ({ name, needed }: Known) =>
      needed.every((word) => words.has(word)) && !isSame(name, customer);
    if ([...words].some((word) => this.#known.get(word)?.some(isNamed))) return true;
    return [...evidence.replaceAll("_", " ").matchAll(kParties)].some(([, party = ""]) => {
      if (!kSomebody.test(party) || kNobody.test(party)) return false;
      const named = new Set(wordsOf(party));
      return !customer.some((word) => named.has(word));
    });
  }
}

// "Kestrel" for "Clients/Australia/Kestrel/2024"; with `isByRegion` also for "Australia/Kestrel".
export function customerOfFolder(folder: string, isByRegion: boolean): string | undefined {
  const names = folder.split(/[/\\]/);
  const isPlace = (name: string) => isRegion(wordsOf(name).join(" "));
  let above = names.findIndex((name) => kCollections.test(name.trim()));
  // "HR" is a department more often than Croatia.
  if (above < 0 && isByRegion) above = names.findIndex((name) => name.length > 2 && isPlace(name));
  if (above < 0) return undefined;
  const customer = names.slice(above + 1).find((name) => !isPlace(name));
  return customer && !isKindOrYear(customer) && !kCatchAll.test(customer) ? customer : undefined;
}

// "Kestrel Mining Pty Ltd" is named in "Invoice for KESTREL mining", and "Big Blue Sky" in "BBS report".
export function isNamedIn(name: string, text: string): boolean {
  const telling = tellingWords(name);
  const words = new Set(wordsOf(text));
  if (telling.length === 0) return false;
  return (
    telling.every((word) => words.has(word)) || words.has(telling.join("")) || words.has(initialsOf(name))
  );
}

// Two folders may have become one: "Kestrel" and "Kestrel Mining" are the same.
function isSame(one: string[], other: string[]): boolean {
  return one.every((word) => other.includes(word)) || other.every((word) => one.includes(word));
}

function isKindOrYear(name: string): boolean {
  return wordsOf(name).every((word) => kKinds.has(word) || kCompanyForms.has(word) || /^\d+$/.test(word));
}

function tellingWords(name: string): string[] {
  return wordsOf(name).filter((word) => !kCompanyForms.has(word));
}

function initialsOf(name: string): string {
  const words = wordsOf(name);
  return words.length > 2 ? words.map((word) => [...word][0]).join("") : "";
}

// "KestrelCorp Café GmbH" gives kestrel, corp, cafe, gmbh.
function wordsOf(text: string): string[] {
  const apart = text.replace(/(\p{Ll})(\p{Lu})(?=\p{L})/gu, "$1 $2");
  const plain = apart.normalize("NFKD").replace(/\p{M}/gu, "").toLowerCase();
  return plain.match(/[\p{L}\p{N}]+/gu) ?? [];
}
