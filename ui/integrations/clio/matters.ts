// Clio's matters, as pages show them and name them to the core.
import { call } from "../../bridge/bridge";
import type { ClioMatterBrief, SaidPhrase } from "../../generated/commands";
import { t } from "../../text/language.svelte";
import { say } from "../../text/say";

export type Matter = ClioMatterBrief;

// One that the index on this computer does not have.
export function bareMatter(id: string): Matter {
  return { id, display_number: "", description: "", client_name: "", party_names: "" };
}

export async function matterCalled(matterId: string): Promise<Matter> {
  return (await call("clio_get_matter", { matterId }).catch(() => null)) ?? bareMatter(matterId);
}

export function labelOf({ id, display_number, client_name }: Matter): string {
  return [display_number, client_name].filter(Boolean).join(" — ") || t("clio.matter.byId", { id });
}

// Uploads take the id as a number. One that had to be rounded would be another client's matter.
export function numberOf({ id }: Matter): number {
  const number = /^\d+$/.test(id) ? Number(id) : 0;
  if (number === 0 || !Number.isSafeInteger(number)) throw new Error(t("clio.matter.invalidId", { id }));
  return number;
}

const kFreshFor = 60_000; // ms
const kNewFor = 10_000;
let longest = 0; // ms that a renewal took: a firm with tens of thousands of matters doesn't wait for one each minute.
let renewing: Promise<boolean> | undefined;

// Brings this computer's copy of the matters up to date, unless that was done a moment ago: new ones are made in Clio
// all day long, and papers of a missing one would go to another of that client. Answers whether it is newer now.
export function renewMatters(freshFor = kFreshFor): Promise<boolean> {
  return (renewing ??= renew(freshFor).finally(() => (renewing = undefined)));
}

async function renew(freshFor: number): Promise<boolean> {
  try {
    const { connected, last_full_refresh_at } = await call("clio_get_status");
    if (!connected || Date.now() - Date.parse(last_full_refresh_at ?? "") < Math.max(freshFor, 10 * longest))
      return false;
    const begun = Date.now();
    await call("clio_refresh_matter_index");
    longest = Math.max(longest, Date.now() - begun);
    return true;
  } catch (failure) {
    console.warn("[clio] the matters stay as they were known:", failure);
    return false;
  }
}

// Whoever looks for one in vain may have made it just now.
export async function searchMatters(query: string): Promise<Matter[]> {
  if (query.length < 2) return [];
  const search = () => call("clio_search_matters", { query, limit: 12 });
  const found = await search();
  return found.length === 0 && (await renewMatters(kNewFor)) ? search() : found;
}

// What became of an upload, in words: the core knows matters by their ids.
export async function sayUpload(text: string, phrase?: SaidPhrase | null): Promise<string> {
  if (phrase?.code !== "clio.sent_before") return say(text, phrase);
  const matter = labelOf(await matterCalled(String(phrase.facts["matter"])));
  return say(text, { ...phrase, facts: { matter } });
}
