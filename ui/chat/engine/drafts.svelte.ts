// What the person has half typed, for each conversation. It is still there after a look at another one, or another page.
import { kept } from "../../state/kept.svelte";

class Drafts {
  readonly #texts = $state<Record<string, string>>({});

  // Without an id: on the start view.
  of(id = "") {
    return this.#texts[id] ?? "";
  }

  set(text: string, id = "") {
    this.#texts[id] = text;
  }

  // A new conversation takes the start view's place, and whoever types there types on.
  moveInto(id: string) {
    this.set(this.of(), id);
    this.set("");
  }
}

export const keptDrafts = kept(() => new Drafts());
