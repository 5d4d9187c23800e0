// The search of the last step. The index may still be empty, so the folder is searched for names, too.
import { call } from "../../bridge/bridge";
import { latest } from "../../lib/latest";
import { commonestWord, type FoundEntity } from "./documents";
import type { Trial } from "./trial.svelte";

const kMostHits = 10;
const kShortestQuery = 2;

export interface Hit {
  path: string;
  entities: FoundEntity[];
}

const sleep = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

export class TrySearch {
  query = $state("");
  hits = $state.raw<Hit[]>([]);
  stage = $state<"idle" | "searching" | "done" | "failed">("idle");
  examples = $state.raw<string[]>([]); // Names that were found in the files, one of each kind.

  #trial: () => Trial;
  #newest = latest();

  constructor(trial: () => Trial) {
    this.#trial = trial;
  }

  // Types a query as a person would, until they do something themselves.
  async demonstrate() {
    const isNewest = this.#newest();
    const oneOfEach = new Map(this.#trial().reading.entities.map(({ kind, name }) => [kind, name]));
    this.examples = [...oneOfEach.values()].slice(0, 4);
    await sleep(500);
    const query = this.examples[0] ?? commonestWord(this.#trial().files);
    for (const character of query) {
      await sleep(50 + 30 * Math.random());
      if (!isNewest()) return;
      this.query += character;
    }
    await this.search(query);
  }

  async type(text: string) {
    const isNewest = this.#newest();
    this.query = text;
    this.hits = [];
    this.stage = "idle";
    await sleep(300);
    if (isNewest()) await this.search(text);
  }

  async search(text: string) {
    const query = text.trim();
    if (query.length < kShortestQuery) return;
    const isNewest = this.#newest();
    this.query = text;
    this.hits = [];
    this.stage = "searching";

    const asked = call("smart_search", { query, limit: kMostHits }).catch(() => undefined);
    const wanted = { path: this.#trial().folder, words: query, maxFiles: kMostHits };
    const paths = await call("find_by_name", wanted).catch(() => []);
    if (!isNewest()) return;
    const named = paths.map((path): Hit => ({ path, entities: [] }));
    this.hits = named;

    const found = await asked;
    if (!isNewest()) return;
    const indexed = (found ?? []).map(({ filePath, matchedEntities }) => ({
      path: filePath,
      entities: matchedEntities,
    }));
    this.hits = [...new Map([...named, ...indexed].map((hit) => [hit.path, hit])).values()].slice(
      0,
      kMostHits,
    );
    this.stage = found ? "done" : "failed";
  }

  stop() {
    this.#newest();
  }
}
