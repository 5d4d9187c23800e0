// Chance that can be repeated: the same seed gives the same throws.
import { createHash } from "node:crypto";

export class Dice {
  #throws = 0;

  constructor(readonly seed: number) {}

  // From 0 to just below 1.
  roll(): number {
    return createHash("sha256").update(`${this.seed} ${this.#throws++}`).digest().readUInt32BE() / 2 ** 32;
  }

  pick<Item>(items: readonly Item[], weightOf: (item: Item) => number = () => 1): Item {
    let rest = this.roll() * items.reduce((sum, item) => sum + weightOf(item), 0);
    return items.find((item) => (rest -= weightOf(item)) < 0)!;
  }
}
