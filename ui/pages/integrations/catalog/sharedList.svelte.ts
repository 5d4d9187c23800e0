// Something that the service lists. A failed refresh keeps the last good content; a second refresh joins the
// one that runs.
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
  #running: Promise<void> | undefined;

  constructor(first: Content, load: () => Promise<Content>, failed: TextKey) {
    this.content = $state.raw(first);
    this.#load = load;
    this.#failed = failed;
  }

  refresh(): Promise<void> {
    return (this.#running ??= this.#refresh().finally(() => (this.#running = undefined)));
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
