// Plans like to file documents under a customer who has nothing to do with them. A customer's folder needs a file
// that speaks for that one. The core judges its plans alike; it takes "a" and "an" for names, too.
import { isRegion } from "./regions";

const kCollections =
  /^(?:(?:\d+\s*[-_.]\s*)?)(?:customers?|clients?(?: and opportunities)?|client work|customer work|partners?|channel partners?(?: and distributors)?|distributors?)$/i;
const kOrganisations = /customers?|clients?|partners?|organisations?|organizations?|departments?/i;
const kCatchAll = /^(?:other|unknown|unclassified|uncategorized|general|all|review)(?:\b|$)/i;
const kParties =
  /(?:prepared for|(?:project plan|proposal|quote|invoice|statement of work|request|rfi(?: technical responses)?|rfq|tender)\s+(?:prepared\s+)?(?:from|for))\s+([^\n.;]{2,160})/gi;

// They tell what kind of company it is, not which.
const kCompanyForms = new Set("pty ltd limited inc llc corp corporation nsw png".split(" "));

// The customer or partner whose folder it is, when nothing in the file speaks for that one.
export function unsupportedCustomer(folder: string, evidence: string, prompt: string): string | undefined {
  const customer = customerOfFolder(folder, namesOrganisations(prompt));
  if (!customer) return undefined;
  const parties = [...evidence.replaceAll("_", " ").matchAll(kParties)]
    .map(([, party]) => party!)
    .filter((party) => !/^an? /i.test(party));
  const isForOthers = parties.length > 0 && !parties.some((party) => isNamedIn(customer, party));
  return isForOthers || !isNamedIn(customer, evidence) ? customer : undefined;
}

export function namesOrganisations(prompt: string): boolean {
  return kOrganisations.test(prompt);
}

// "Kestrel" for "Clients/Australia/Kestrel/2024"; with `isByRegion` also for "Australia/Kestrel".
export function customerOfFolder(folder: string, isByRegion: boolean): string | undefined {
  const names = folder.split(/[/\\]/);
  const isPlace = (name: string) => isRegion(wordsOf(name).join(" "));
  let above = names.findIndex((name) => kCollections.test(name.trim()));
  if (above < 0 && isByRegion) above = names.findIndex(isPlace);
  if (above < 0) return undefined;
  const customer = names.slice(above + 1).find((name) => !isPlace(name));
  return customer && !kCatchAll.test(customer) ? customer : undefined;
}

// "Kestrel Mining Pty Ltd" is named in "Invoice for KESTREL mining", and "Big Blue Sky" in "BBS report".
export function isNamedIn(name: string, text: string): boolean {
  const all = wordsOf(name);
  const telling = all.filter((word) => !kCompanyForms.has(word));
  const words = new Set(wordsOf(text));
  if (telling.length === 0) return false;
  if (telling.every((word) => words.has(word)) || words.has(telling.join(""))) return true;
  const initials = all.map((word) => [...word][0]).join("");
  return all.length > 2 && words.has(initials);
}

// "KestrelCorp Café" gives kestrel, corp, cafe.
function wordsOf(text: string): string[] {
  const apart = text.replace(/(\p{Ll})(\p{Lu})/gu, "$1 $2");
  const plain = apart.normalize("NFKD").replace(/\p{M}/gu, "").toLowerCase();
  return plain.match(/[\p{L}\p{N}]+/gu) ?? [];
}
