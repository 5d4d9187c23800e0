// A search as the search page and the quick search run it, in two stages: a lookup answers each keystroke at
// once, and when the typing pauses the search in plain language replaces its results.
import { analytics } from "../analytics/analytics";
import { call, listen } from "../bridge/bridge";
import { isFileGone, openExistingFile } from "../bridge/openExistingFile";
import type { SmartSearchHit, SmartSearchResponse } from "../generated/commands";
import { latest } from "../lib/latest";
import { nameOf } from "../lib/paths";
import { t } from "../text/language.svelte";
import { sayFailure } from "../text/say";
import { IndexHealth } from "./indexHealth.svelte";
import { holdsAllWords } from "./resultTexts";

const kTypingPause = 300; // ms
const kMostResults = 20; // One more is asked for, which tells whether there are others.
const kGlance = 500; // ms that a person needs to see that another row is chosen now.

export type Action = "open_file" | "reveal_in_file_manager";

// One query's way through both stages. Late answers land in a round that nobody shows any more.
class Round {
  results = $state.raw<SmartSearchHit[]>([]);
  hasMore = $state(false); // Than are shown.
  chosenPath = $state<string>(); // The choice follows the file, not its row.
  lostChoiceAt = -Infinity; // When the file that stood chosen was deleted.
  gone: { hit: SmartSearchHit; place: number } | undefined; // What couldn't be opened. It may have a new name.
  response = $state.raw<SmartSearchResponse>();
  isLookingUp = $state(false);
  isRefining = $state(false);
  hasLookupFailed = $state(false);
  hasRefiningFailed = $state(false);
  actionError = $state("");
  isSecondTry = false;
  lookup = Promise.resolve();
}

// Files that stand first because their names hold all that was typed keep their places: Enter must open what the
// person sees there. For a description no name holds all words, and the better answer leads.
function belowNamed(shown: SmartSearchHit[], refined: SmartSearchHit[], query: string): SmartSearchHit[] {
  const end = shown.findIndex(({ fileName }) => !holdsAllWords(fileName, query));
  const named = shown.slice(0, end < 0 ? shown.length : end);
  const withReasons = (hit: SmartSearchHit) =>
    refined.find(({ filePath }) => filePath === hit.filePath) ?? hit;
  const others = refined.filter(({ filePath }) => !named.some((hit) => hit.filePath === filePath));
  return [...named.map(withReasons), ...others];
}

// What the person has chosen stays in its row when the better answer lacks it.
function withChosen(
  shown: SmartSearchHit[],
  refined: SmartSearchHit[],
  chosenPath?: string,
): SmartSearchHit[] {
  const isChosen = ({ filePath }: SmartSearchHit) => filePath === chosenPath;
  const place = refined.some(isChosen) ? -1 : shown.findIndex(isChosen);
  return place < 0 ? refined : refined.toSpliced(place, 0, shown[place]!);
}

export class Search {
  query = $state("");
  round = $state.raw(new Round());
  readonly index = new IndexHealth();
  readonly #place: "search" | "spotlight";
  readonly #newest = latest();
  #seenPath: string | undefined; // What stood chosen before the last letters.
  #timer: ReturnType<typeof setTimeout> | undefined;
  #runningLookup: Promise<unknown> = Promise.resolve();
  #runningRefining: Promise<unknown> = Promise.resolve();

  constructor(place: "search" | "spotlight") {
    this.#place = place;
  }

  get results(): SmartSearchHit[] {
    return this.round.results;
  }

  get selected(): number {
    return Math.max(
      0,
      this.results.findIndex(({ filePath }) => filePath === this.round.chosenPath),
    );
  }

  get isBlank(): boolean {
    return this.query.trim() === "";
  }

  get isBusy(): boolean {
    return this.round.isRefining || (this.round.isLookingUp && this.results.length === 0);
  }

  // Then "no results" would not be true.
  get isUnavailable(): boolean {
    return this.round.hasRefiningFailed || this.round.hasLookupFailed || this.index.isBroken;
  }

  start(query = this.query) {
    this.stop();
    this.query = query;
    this.#seenPath = this.results[this.selected]?.filePath ?? this.#seenPath;
    this.round = new Round();
    if (this.isBlank) return void (this.#seenPath = undefined);
    const { round } = this;
    round.isLookingUp = round.isRefining = true;
    round.lookup = this.#lookUp(round, query.trim());
    this.#timer = setTimeout(() => void this.#refine(round, query.trim()), kTypingPause);
  }

  stop() {
    clearTimeout(this.#timer);
    this.#newest();
  }

  // Files that are renamed, moved or deleted while they are listed. The answer ends it.
  followFiles(): () => void {
    const listening = [
      listen("watcher-file-renamed", ({ payload: { old_path, new_path } }) =>
        this.#follow(old_path, new_path),
      ),
      listen("watcher-file-removed", ({ payload: { path } }) => this.#follow(path)),
    ];
    return () => {
      for (const release of listening) void release.then((end) => end());
    };
  }

  #follow(path: string, newPath?: string) {
    if (newPath && this.round.gone?.hit.filePath === path) this.#bringBack(this.round.gone);
    const { round, selected } = this;
    const place = round.results.findIndex(({ filePath }) => filePath === path);
    if (place < 0) return;
    if (place === selected && !newPath) round.lostChoiceAt = performance.now();
    if (round.chosenPath === path)
      round.chosenPath = newPath ?? (round.results[place + 1] ?? round.results[place - 1])?.filePath;
    round.results = round.results.flatMap((hit) => {
      if (hit.filePath === newPath) return []; // It was replaced.
      if (hit.filePath !== path) return hit;
      return newPath ? { ...hit, filePath: newPath, fileName: nameOf(newPath) } : [];
    });
  }

  // A rename is told two seconds later, and whoever is faster has found the file gone.
  #bringBack({ hit, place }: { hit: SmartSearchHit; place: number }) {
    const { round } = this;
    round.gone = undefined;
    round.actionError = "";
    round.results = round.results.toSpliced(place, 0, hit);
    if (round.lostChoiceAt > -Infinity) round.chosenPath = hit.filePath; // Nothing else was chosen since.
  }

  select(place: number) {
    this.round.lostChoiceAt = -Infinity;
    this.round.chosenPath = this.results[place]?.filePath ?? this.round.chosenPath;
  }

  // Answers whether the key was an arrow that belongs to the list.
  moveByKey({ key }: KeyboardEvent): boolean {
    if ((key !== "ArrowDown" && key !== "ArrowUp") || this.results.length === 0) return false;
    this.select(this.selected + (key === "ArrowDown" ? 1 : -1));
    return true;
  }

  // A fast typist's Enter comes before the lookup's answer, and waits for it. It opens only what stood chosen before
  // the last letters, too: nobody means a file that they haven't seen.
  async actByKey({ ctrlKey, metaKey }: KeyboardEvent) {
    const { round } = this;
    const isUnseen = this.results.length === 0;
    if (isUnseen) await round.lookup;
    if (round !== this.round || (isUnseen && this.results[this.selected]?.filePath !== this.#seenPath))
      return;
    await this.act(ctrlKey || metaKey ? "reveal_in_file_manager" : "open_file");
  }

  // On the selected result. Where that was deleted a moment ago, the person is told so, since they mean no other.
  async act(action: Action) {
    const { round } = this;
    const hasLostChoice = performance.now() - round.lostChoiceAt < kGlance;
    round.actionError = hasLostChoice ? t("uiux.search.actionError") : "";
    const place = this.selected;
    const hit = this.results[place];
    if (!hit || hasLostChoice) return;
    const path = hit.filePath;
    this.trackChoice();
    const acting = action === "open_file" ? openExistingFile(path) : call(action, { path });
    await acting.catch((failure) => {
      round.actionError = sayFailure(failure);
      if (!isFileGone(failure)) return;
      this.#follow(path); // Nobody has told yet that it was deleted.
      round.gone = { hit, place };
    });
  }

  trackChoice() {
    analytics.trackSearchResultClick(
      this.results[this.selected]!.filePath,
      this.selected,
      this.query,
      this.#place,
    );
  }

  async repairIndex() {
    if (await this.index.repair()) this.start();
  }

  // One at a time: the beginning of a word can take long, and nobody waits for it once more is typed.
  async #lookUp(round: Round, query: string) {
    await this.#runningLookup;
    if (round !== this.round) return;
    const lookup = call("typeahead_search", { query, limit: kMostResults + 1 }).catch(() => undefined);
    this.#runningLookup = lookup;
    const hits = await lookup;
    round.isLookingUp = false;
    round.hasLookupFailed = !hits;
    this.#show(round, hits?.map((hit) => ({ ...hit, matchReasons: [] })) ?? []);
  }

  // The search may have come upon damage, which the core mends when it is asked for the health of the index.
  async #lookAfterFailure(round: Round, isNewest: () => boolean) {
    const isMended = await this.index.check();
    if (!isNewest()) return;
    round.isRefining = false;
    round.hasRefiningFailed = true;
    if (!isMended || round.isSecondTry) return;
    this.start();
    this.round.isSecondTry = true;
  }

  #show(round: Round, hits: SmartSearchHit[]) {
    round.results = hits.slice(0, kMostResults);
    round.hasMore = hits.length > kMostResults;
  }

  // One at a time, too: each asks the model, and of what is typed meanwhile only the newest text waits.
  async #refine(round: Round, query: string) {
    const isNewest = this.#newest();
    await this.#runningRefining;
    if (!isNewest()) return;
    const begin = performance.now();
    const refining = call("smart_search_explained", { query, limit: kMostResults + 1 }).catch(
      () => undefined,
    );
    this.#runningRefining = refining;
    const response = await refining;
    await round.lookup; // It tells which names hold all that was typed.
    if (!isNewest()) return;
    if (!response) return this.#lookAfterFailure(round, isNewest);
    round.isRefining = false;
    round.response = response;
    // Where it has nothing to say, what the lookup found stays.
    if (response.results.length > 0 || response.interpretedQuery) {
      const refined = belowNamed(round.results, response.results, query);
      this.#show(round, withChosen(round.results, refined, round.chosenPath));
      round.hasLookupFailed = false;
    }
    analytics.trackSearch(query, round.results.length, Math.round(performance.now() - begin), this.#place);
  }
}
