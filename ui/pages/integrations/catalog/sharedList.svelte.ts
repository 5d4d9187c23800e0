// Something that the service lists. A failed refresh keeps the last good content. What a refresh brings is never older
// than the call: while one runs, all others share the next.
import { sayFailure } from "../../../text/say";
import { t } from "../../../text/language.svelte";
import type { TextKey } from "../../../text/tables";

export class SharedList<Content> {
  content: Content;
  isLoading = $state(false);
  isLoaded = $state(false);
  error = $state("");

  readonly #load: () => Promise<Content>;
  readonly #failed: TextKey;
  #running: Promise<void> = Promise.resolve();
  #next: Promise<void> | undefined;

  constructor(first: Content, load: () => Promise<Content>, failed: TextKey) {
    this.content = $state.raw(first);
    this.#load = load;
    this.#failed = failed;
  }

  refresh(): Promise<void> {
    return (this.#next ??= this.#running.then(() => {
      this.#next = undefined;
      return (this.#running = this.#refresh());
    }));
  }

  async #refresh() {
    this.isLoading = true;
    try {
      this.content = await this.#load();
      this.isLoaded = true;
      this.error = "";
    } catch (failure) {
      this.error = sayFailure(failure) || t(this.#failed);
    } finally {
      this.isLoading = false;
    }
  }
}
