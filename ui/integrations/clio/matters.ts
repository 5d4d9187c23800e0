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

export async function searchMatters(query: string): Promise<Matter[]> {
  return query.length < 2 ? [] : call("clio_search_matters", { query, limit: 12 });
}

// What became of an upload, in words: the core knows matters by their ids.
export async function sayUpload(text: string, phrase?: SaidPhrase | null): Promise<string> {
  if (phrase?.code !== "clio.sent_before") return say(text, phrase);
  const matter = labelOf(await matterCalled(String(phrase.facts["matter"])));
  return say(text, { ...phrase, facts: { matter } });
}
