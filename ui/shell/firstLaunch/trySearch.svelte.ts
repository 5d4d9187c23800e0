// The search of the last step. The index may still be empty, so the names of the folder's files are searched too.
import { call } from "../../bridge/bridge";
import { latest } from "../../lib/latest";
import { commonestWord, namedLike, type FoundEntity } from "./documents";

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

  #files: () => string[]; // Where they lie now.
  #entities: () => FoundEntity[];
  #newest = latest();

  constructor(files: () => string[], entities: () => FoundEntity[]) {
    this.#files = files;
    this.#entities = entities;
  }

  // Types a query as a person would, until they do something themselves.
  async demonstrate() {
    const isNewest = this.#newest();
    const oneOfEach = new Map(this.#entities().map(({ kind, name }) => [kind, name]));
    this.examples = [...oneOfEach.values()].slice(0, 4);
    await sleep(500);
    const query = this.examples[0] ?? commonestWord(this.#files());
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
    const named = namedLike(this.#files(), query).map((path): Hit => ({ path, entities: [] }));
    this.query = text;
    this.hits = named.slice(0, kMostHits);
    this.stage = "searching";

    const found = await call("smart_search", { query, limit: kMostHits }).catch(() => undefined);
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
