// What the walker sees of the window: what can be pressed, and whether work goes on.
import type { Page } from "playwright-core";

export interface Control {
  place: number; // Among those that `controlAt` knows.
  name: string;
  isField: boolean;
  isList: boolean; // Of which one entry is chosen.
  isOfFrame: boolean; // Sidebar and title bar.
  movesFiles: boolean;
}

interface Watched {
  walkControls: Element[];
  walkCalls: Set<string>; // To the core, and not answered yet.
}

export function watchCalls(page: Page) {
  return page.addInitScript(() => {
    const calls = ((window as unknown as Watched).walkCalls = new Set());
    const { fetch, EventSource } = window;
    window.fetch = (address, options) => {
      if (String(address).startsWith("/call?")) calls.add(JSON.parse(String(options!.body)).id);
      return fetch(address, options);
    };
    window.EventSource = class extends EventSource {
      constructor(address: string | URL) {
        super(address);
        this.addEventListener("message", ({ data }) => calls.delete(JSON.parse(data).id));
      }
    };
  });
}

// Until nothing has been asked of the core, and nothing has spun, for some frames in a row.
export async function untilCalm(page: Page) {
  const spinning = await page.evaluate(async () => {
    const kForEver = 90_000;
    const kBusy =
      '.starting, .spin, [role=progressbar], [aria-busy="true"], [data-moves-files][aria-disabled="true"]:enabled';
    const start = Date.now();
    for (let calm = 0; calm < 3;) {
      await new Promise((resolve) => setTimeout(resolve, 15));
      const isAsking = (window as unknown as Watched).walkCalls.size > 0;
      const isLoading = !document.querySelector("main :not(.page)");
      const busy =
        document.querySelector(kBusy)?.outerHTML ?? (isAsking ? "a call" : isLoading && "the page");
      calm = busy ? 0 : calm + 1;
      if (busy && Date.now() - start > kForEver) return busy;
    }
    return "";
  });
  if (spinning) throw new Error(`This never ends: ${spinning}`);
}

// Those of the topmost dialog, if one is open.
export function controlsOn(page: Page): Promise<Control[]> {
  return page.evaluate(() => {
    const kControls = "a[href], button, input, textarea, select, summary, label, [role=treeitem]";
    const top = [...document.querySelectorAll("[aria-modal=true]")].at(-1) ?? document;
    // A tick box is pressed by its label.
    const kOutOfReach =
      ':disabled, [aria-disabled="true"]:not([data-moves-files]), [inert] *, [target], label [type=checkbox], label [type=radio]';
    const all = [...top.querySelectorAll<HTMLElement>(kControls)].filter(
      (control) => control.checkVisibility() && !control.matches(kOutOfReach),
    );
    (window as unknown as Watched).walkControls = all;
    return all.map((control, place) => ({
      place,
      name: (control.ariaLabel || (control.closest("label") ?? control).textContent || control.tagName)
        .trim()
        .replace(/\s+/g, " "),
      isList: control.matches("select"),
      isField: control.matches("textarea, input:not([type=checkbox], [type=radio], [type=range])"),
      isOfFrame: top === document && !control.closest("main"),
      movesFiles: "movesFiles" in control.dataset,
    }));
  });
}

// What the window says in red.
export function complaintsOn(page: Page): Promise<string[]> {
  return page.evaluate(() => {
    const alerts = [...document.querySelectorAll<HTMLElement>("[role=alert]:not(.toast), .toast.error")];
    return alerts.filter((alert) => alert.checkVisibility()).map(({ innerText }) => innerText.trim());
  });
}

// Lines that no person should ever read.
export function slipsOn(page: Page): Promise<string[]> {
  return page.evaluate(() => {
    const kSlips =
      /.*(\bundefined\b|\bNaN\b|\[object |\{\w+\}|Command \S+ not found|Quorva does not answer).*/g;
    return document.body.innerText.match(kSlips) ?? [];
  });
}

export async function controlAt(page: Page, { place }: Control) {
  return page.evaluateHandle((at) => (window as unknown as Watched).walkControls[at]!, place);
}

export function focusedControl(page: Page): Promise<Pick<Control, "name" | "movesFiles">> {
  return page.evaluate(() => {
    const control = document.activeElement as HTMLElement;
    return {
      name: control.ariaLabel || (control.closest("label") ?? control).textContent.trim(),
      movesFiles: "movesFiles" in control.dataset,
    };
  });
}
