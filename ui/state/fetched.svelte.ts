// Something that is asked of the core: its value, or that it is on its way, or why it did not come. Only the
// answer to the newest question counts.
import { sayFailure } from "../text/say";
import { latest } from "../lib/latest";

export class Fetched<Value> {
  value = $state.raw<Value>();
  error = $state("");
  isLoading = $state(false);
  readonly #ask: () => Promise<Value>;
  readonly #newest = latest();

  constructor(ask: () => Promise<Value>) {
    this.#ask = ask;
  }

  // The old value stays meanwhile. Answers the new one, when it is taken.
  async load(): Promise<Value | undefined> {
    const isNewest = this.#newest();
    this.isLoading = true;
    this.error = "";
    try {
      const value = await this.#ask();
      return isNewest() ? (this.value = value) : undefined;
    } catch (failure) {
      if (isNewest()) this.error = sayFailure(failure);
    } finally {
      if (isNewest()) this.isLoading = false;
    }
  }

  change(changed: (value: Value) => Value) {
    if (this.value !== undefined) this.value = changed(this.value);
  }

  drop() {
    this.#newest();
    this.value = undefined;
    this.error = "";
    this.isLoading = false;
  }
}
