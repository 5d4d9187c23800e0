// Whether something is shown on the open page. An answer stands there, and stays. Whoever is elsewhere when it comes
// is told by a toast.
//
//   <section {@attach onPage.show}>
import { SvelteSet } from "svelte/reactivity";

export class OnPage {
  readonly #shown = new SvelteSet<Element>();

  show = (element: Element) => {
    this.#shown.add(element);
    return () => void this.#shown.delete(element);
  };

  get isOpen(): boolean {
    return this.#shown.size > 0;
  }

  // Not behind another tab. Nothing is drawn anew when that changes.
  get isInSight(): boolean {
    return [...this.#shown].some((element) => element.checkVisibility?.() ?? true);
  }
}
