// The service's calls for Zotero.
import type { SaidPhrase } from "../../../generated/commands";
import { ask } from "../../../integrations/client";
import { t } from "../../../text/language.svelte";

export interface Collection {
  key: string; // Empty for the top of the library.
  name: string;
  path: string;
}

export interface Paper {
  name: string;
  local_path: string;
  size: number;
  content_type: "application/pdf";
  text_content?: string;
}

export interface PlannedPaper {
  file: string;
  local_path: string;
  targetCollection: string;
  targetCollectionIsNew: boolean;
  citation: { title: string; creators: { firstName: string; lastName: string }[]; date: string; DOI: string };
}

export interface Job {
  job_id: string;
  plan: {
    rootCollectionName: string;
    newCollections: string[];
    items: PlannedPaper[];
    leftOut?: string[]; // The names of files that are no papers.
    alreadyThere?: number; // Others, which the library still has.
    message?: string;
    messagePhrase?: SaidPhrase;
  };
}

export const topOfLibrary = (): Collection => ({
  key: "",
  name: t("intg.collection.libraryRootName"),
  path: t("intg.collection.libraryRootPath"),
});

export const zoteroCalls = {
  connect: (api_key: string) =>
    ask<{ account_label: string }>("POST", "zotero/connect-with-key", { api_key }),

  // The top of the library comes first, where it fits.
  async collections(text: string): Promise<Collection[]> {
    const query = new URLSearchParams({ ...(text && { q: text }), limit: "25" });
    const { results } = await ask<{ results: Collection[] }>("GET", `zotero/collections?${query}`);
    const top = topOfLibrary();
    return top.name.toLowerCase().includes(text.toLowerCase()) ? [top, ...results] : results;
  },

  // The paths of those that the library still has from an earlier sort.
  filed: async (files: { local_path: string; size: number }[]) =>
    (await ask<{ filed: string[] }>("POST", "zotero/sort/filed", { files })).filed,

  preview: ({ key, path }: Collection, prompt: string, files: Paper[], signal: AbortSignal) =>
    ask<Job>(
      "POST",
      "zotero/sort/preview",
      { collection_key: key, collection_path: path, prompt, files },
      signal,
    ),

  apply: (job: Job) => ask<{ created: number; failed: number }>("POST", "zotero/sort/apply", job),
};
