// What the page of Activity shows: the runs, a page at a time, and the files that a search finds.
import { call } from "../../bridge/bridge";
import { codeOf } from "../../bridge/failure";
import { t } from "../../text/language.svelte";
import { sayFailure } from "../../text/say";
import type { FileMoveMatch, HistoryEntry } from "../../generated/commands";
import { analytics } from "../../analytics/analytics";
import { latest } from "../../lib/latest";

export type Order = "desc" | "asc"; // "desc": newest first.

export const kPageSize = 50;
export const kMostShown = 100; // In any list of the page; the rest is counted.

export class Activity {
  entries = $state.raw<HistoryEntry[]>([]);
  hasMore = $state(false);
  isLoading = $state(true);
  loadError = $state("");

  query = $state(""); // What the lists answer to.
  files = $state.raw<FileMoveMatch[]>([]);
  hasMoreFiles = $state(false); // Than are shown.
  isFindingFiles = $state(false);

  backedUp = $state.raw<ReadonlyMap<string, number>>(new Map()); // How many files, by the ids of runs.
  order = $state<Order>("desc");

  private readonly newestList = latest();
  private readonly newestFiles = latest();

  async search(text: string) {
    const query = (this.query = text.trim());
    this.files = [];
    await this.reload();
    if (query && query === this.query) analytics.trackAction("file_lookup", { results: this.files.length });
  }

  async sortBy(order: Order) {
    this.order = order;
    this.entries = [];
    analytics.trackClick("history_order_changed", "history", { order });
    await this.reload();
  }

  // Also where the found files lie now: an undo or another run may have moved them.
  // As many runs are there again as before, so that nobody loses their place.
  reload = async () => void (await Promise.all([this.load(0), this.findFiles()]));

  async loadMore() {
    if (!this.hasMore || this.isLoading) return;
    analytics.trackClick("history_load_more", "history");
    await this.load(this.entries.length);
  }

  async loadBackups() {
    try {
      const { backups } = await call("list_backups");
      const files = new Map<string, number>(); // A run in a watched folder has a backup for each file.
      for (const { session_id: id, file_count } of backups) files.set(id, (files.get(id) ?? 0) + file_count);
      this.backedUp = files;
    } catch (failure) {
      console.warn("[history] the backups are not known:", failure);
    }
  }

  private async load(offset: number) {
    const isNewest = this.newestList();
    this.isLoading = true;
    const limit = offset ? kPageSize : Math.max(kPageSize, this.entries.length);
    try {
      const { sessions } = await call("get_sort_history", {
        limit,
        offset,
        search: this.query || null,
        order: this.order,
      });
      if (!isNewest()) return;
      // A run that has ended meanwhile moves the others on: the next page then begins with known ones.
      const known = new Set(offset ? this.entries.map(({ id }) => id) : []);
      this.entries = [...(offset ? this.entries : []), ...sessions.filter(({ id }) => !known.has(id))];
      this.hasMore = sessions.length === limit;
      this.loadError = "";
    } catch (failure) {
      if (!isNewest()) return;
      const error = sayFailure(failure);
      this.loadError = codeOf(failure) === "history.unreadable" ? error : t("history.loadFailed", { error });
    } finally {
      if (isNewest()) this.isLoading = false;
    }
  }

  private async findFiles() {
    const isNewest = this.newestFiles();
    this.isFindingFiles = this.query !== "";
    if (!this.query) return;
    const limit = kMostShown + 1; // Which tells whether there are more.
    const found = await call("find_file_moves", { query: this.query, limit }).catch((failure) => {
      console.warn("[history] files cannot be searched:", failure);
      return { matches: [] };
    });
    if (!isNewest()) return;
    // A file that several sorts have moved lies in one place.
    const places = new Set<string>();
    const isOther = ({ currentPath, targetPath }: FileMoveMatch) => {
      const place = currentPath || targetPath;
      return !places.has(place) && places.add(place);
    };
    this.files = found.matches.slice(0, kMostShown).filter(isOther);
    this.hasMoreFiles = found.matches.length > kMostShown;
    this.isFindingFiles = false;
  }
}
