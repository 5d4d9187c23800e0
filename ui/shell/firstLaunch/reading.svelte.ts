// The folder's documents on their way into the index, and who and what was found in them.
import { analytics } from "../../analytics/analytics";
import { call } from "../../bridge/bridge";
import { nameOf } from "../../lib/paths";
import { inReadingOrder, isWorthShowing, type FoundEntity } from "./documents";

const kMostFiles = 500;
const kAtOnce = 4; // More would only queue up in the core, in front of the sort.
const kPatience = 15_000; // ms, for all of them.

export class Reading {
  readonly total: number;
  tried = $state(0);
  read = $state(0); // Without those that failed or came too late.
  isDone = $state(false);
  cards = $state<{ file: string; entities: FoundEntity[] }[]>([]);
  entities = $state<FoundEntity[]>([]);

  #waiting: string[];

  constructor(documents: string[]) {
    this.#waiting = inReadingOrder(documents).slice(0, kMostFiles);
    this.total = this.#waiting.length;
  }

  async run() {
    analytics.trackFunnel("onboarding", "indexing_started", { file_count: this.total });
    const deviceId = await call("get_or_create_device_id").catch(() => "");
    const readers = Array.from({ length: kAtOnce }, () => this.#readOn(deviceId));
    await Promise.race([Promise.all(readers), new Promise((resolve) => setTimeout(resolve, kPatience))]);
    if (this.isDone) return;
    this.stop();
    analytics.trackFunnel("onboarding", "indexing_completed", { entity_count: this.entities.length });
  }

  stop() {
    this.isDone = true;
  }

  async #readOn(deviceId: string) {
    while (!this.isDone && this.#waiting.length > 0) {
      const filePath = this.#waiting.shift()!;
      // One that fails only adds no card.
      const found = await call("ingest_single_file", { filePath, deviceId }).catch(() => undefined);
      if (this.isDone) return;
      ++this.tried;
      if (found) this.#take(filePath, found.entities);
    }
  }

  #take(file: string, found: FoundEntity[]) {
    ++this.read;
    const entities = found.filter((entity) => isWorthShowing(entity, file)).slice(0, 4);
    if (entities.length > 0) this.cards.push({ file: nameOf(file), entities });
    const keyOf = ({ kind, name }: FoundEntity) => `${kind} ${name}`.toLowerCase();
    for (const entity of entities) {
      if (!this.entities.some((known) => keyOf(known) === keyOf(entity))) this.entities.push(entity);
    }
  }
}
