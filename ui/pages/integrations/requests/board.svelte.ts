// The board on which people ask for integrations, and vote for them.
import { SvelteSet } from "svelte/reactivity";
import { sayFailure } from "../../../text/say";
import { toast } from "../../../components/toast.svelte";
import { ask } from "../../../integrations/client";
import { t } from "../../../text/language.svelte";
import { isFound } from "../catalog/entries";
import { SharedList } from "../catalog/sharedList.svelte";

interface Votes {
  vote_count: number;
  has_voted: boolean;
}

export interface Request extends Votes {
  id: string;
  name: string;
  display_name: string;
  note?: string | null;
  is_mine: boolean;
}

const kAssistants = ["chatgpt", "claude", "google gemini", "gemini"]; // They have their cards.

async function load() {
  const reply = await ask<{ results?: Request[]; mine?: Request[] | Request | null }>(
    "GET",
    "requests/?top=50",
  );
  return { results: reply.results ?? [], mine: [reply.mine ?? []].flat() };
}

export class Board extends SharedList<{ results: Request[]; mine: Request[] }> {
  readonly saving = new SvelteSet<string>(); // The requests whose votes are on their way.

  constructor() {
    super({ results: [], mine: [] }, load, "integrations.loadRequestsFailed");
  }

  found(search: string): Request[] {
    return this.content.results
      .filter(({ name }) => !kAssistants.includes(name.toLowerCase()))
      .filter(({ display_name, name, note }) => isFound(search, [display_name, name, note]))
      .sort((a, b) => b.vote_count - a.vote_count);
  }

  async vote({ id, has_voted, vote_count }: Request) {
    if (this.saving.has(id)) return;
    const vote = !has_voted;
    this.saving.add(id);
    this.#show(id, { has_voted: vote, vote_count: Math.max(0, vote_count + (vote ? 1 : -1)) });
    try {
      this.#show(id, await ask<Votes>("POST", `requests/${encodeURIComponent(id)}/vote/`, { vote }));
    } catch (failure) {
      this.#show(id, { has_voted, vote_count });
      toast.error(sayFailure(failure) || t("integrations.couldNotSaveVote"));
    } finally {
      this.saving.delete(id);
    }
  }

  // Answers what to tell the person.
  async submit(name: string): Promise<string> {
    const reply = await ask<{ request: Request; status: string }>("POST", "requests/", { name });
    const isNew = reply.status === "created";
    const request = { ...reply.request, has_voted: true };
    const { results, mine } = this.content;
    this.content = {
      results: [request, ...results.filter(({ id }) => id !== request.id)],
      mine: isNew ? [{ ...request, is_mine: true }, ...mine] : mine,
    };
    this.#show(request.id, request);
    return t(isNew ? "intg.request.addedToBoard" : "intg.request.alreadyRequested", {
      name: request.display_name,
    });
  }

  #show(id: string, { has_voted, vote_count }: Votes) {
    const change = (request: Request) =>
      request.id === id ? { ...request, has_voted, vote_count } : request;
    this.content = { results: this.content.results.map(change), mine: this.content.mine.map(change) };
  }
}
