// Clio's matters, as pages show them and name them to the core.
import { call } from "../../bridge/bridge";
import { errorText } from "../../bridge/failure";
import type { ClioMatterBrief } from "../../generated/commands";
import { t } from "../../text/language.svelte";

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

// Of an upload: Clio may have the document all the same.
export const isUnconfirmed = (error: string | null) => error?.startsWith("upload not confirmed") ?? false;

export function explained(failure: unknown): string {
  const text = errorText(failure);
  if (text.endsWith("clio auth missing locally")) return t("clio.upload.notConnected");
  return /re-?auth/i.test(text) ? t("clio.upload.reauthError") : text.replace(/\{.*\}$/s, sentenceIn);
}

export async function explainedUpload(failure: unknown): Promise<string> {
  const text = errorText(failure);
  if (isUnconfirmed(text)) return t("clio.upload.unconfirmed", { why: explained(text) });
  const id = /^already uploaded to matter (\d+)/.exec(text)?.[1]; // It may be another than the one wanted now.
  return id ? t("clio.upload.wentBefore", { matter: labelOf(await matterCalled(id)) }) : explained(text);
}

// The core quotes a refusal of Clio or the service whole.
function sentenceIn(reply: string): string {
  try {
    const { error, message } = JSON.parse(reply);
    return String(error?.message ?? message ?? reply);
  } catch {
    return reply; // Cut short, or no JSON.
  }
}
