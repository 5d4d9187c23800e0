// The catalog: what can be connected. The last one that the service sent is kept, and shown while the next loads.
import type { SaidPhrase } from "../../../generated/commands";
import { ask } from "../../../integrations/client";

export interface Entry {
  slug: string;
  display_name: string;
  description: string;
  descriptionPhrase?: SaidPhrase | null;
  icon_url?: string | null;
  categories: string[];
  visibility: "public" | "beta" | "hidden";
  min_app_version: string | null;
  sort_order: number;
  missing?: string | null; // What must be set up before it can be connected.
  missingPhrase?: SaidPhrase | null;
}

const kSaved = "quorva_integrations_catalog_v2";

export function savedEntries(): Entry[] {
  try {
    const { entries, loadedAt } = JSON.parse(localStorage.getItem(kSaved) ?? "{}");
    return Array.isArray(entries) && typeof loadedAt === "number" ? entries : [];
  } catch {
    return []; // Unreadable: the next load replaces it.
  }
}

export async function loadEntries(): Promise<Entry[]> {
  const { results: entries = [] } = await ask<{ results?: Entry[] }>("GET", "catalog/");
  localStorage.setItem(kSaved, JSON.stringify({ entries, loadedAt: Date.now() }));
  return entries;
}

export function isFound(search: string, texts: (string | null | undefined)[]): boolean {
  const wanted = search.trim().toLowerCase();
  return texts.some((text) => text?.toLowerCase().includes(wanted));
}

// An app whose version is unknown may be too old.
export function needsUpdate({ min_app_version: least }: Entry, version: string): boolean {
  if (!least) return false;
  if (!version) return true;
  const numbers = (text: string) => text.split(".").map((part) => parseInt(part, 10) || 0);
  const [have, need] = [numbers(version), numbers(least)];
  const place = need.findIndex((number, at) => number !== (have[at] ?? 0));
  return place >= 0 && (have[place] ?? 0) < need[place]!;
}
