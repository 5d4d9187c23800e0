// A folder or file that is dropped anywhere on the page.
//
//   const drop = new FileDrop((path) => sort.open(path, "drag_drop"));   // While a component is built.
//   <div class={{ over: drop.isOver }}>
//
// The page sees that something is dragged over it, but only the core knows its path. It may tell it late.
import { listen } from "../bridge/bridge";

// Words can be dragged, too: into a text. Not every web view says "Files".
const mayBeFile = ({ dataTransfer }: DragEvent) =>
  dataTransfer?.types.some((type) => type === "Files" || type === "text/uri-list") ?? false;

// As can a link from a web page. Only when it is dropped can anybody read what it is.
const isLink = ({ dataTransfer }: DragEvent) =>
  /^(?!file:)\w+:/i.test(dataTransfer!.getData("text/uri-list"));

export class FileDrop {
  #elements = $state(0); // That the pointer has entered and not left: each tells it, also one within another.

  constructor(take: (path: string) => void) {
    let isDropped = false;
    let dragged: string | undefined;
    function takeDropped() {
      if (!isDropped || !dragged) return;
      take(dragged);
      dragged = undefined;
    }

    const listeners = {
      dragenter: (event: DragEvent) => {
        event.preventDefault(); // Otherwise the window would open it.
        if (this.#elements++ === 0) isDropped = false;
      },
      dragover: (event: DragEvent) => event.preventDefault(),
      dragleave: () => {
        if (--this.#elements === 0) dragged = undefined;
      },
      drop: (event: DragEvent) => {
        this.#elements = 0;
        if (isLink(event)) return;
        event.preventDefault();
        isDropped = true;
        takeDropped();
      },
    };
    $effect(() => {
      const end = new AbortController();
      for (const [name, hear] of Object.entries(listeners) as [
        keyof typeof listeners,
        (typeof listeners)["drop"],
      ][])
        document.addEventListener(name, (event) => mayBeFile(event) && hear(event), end);
      const heard = listen("paths-dragged", ({ payload }) => {
        dragged = payload.paths[0];
        takeDropped();
      });
      return () => {
        end.abort();
        void heard.then((release) => release());
      };
    });
  }

  get isOver(): boolean {
    return this.#elements > 0;
  }
}
