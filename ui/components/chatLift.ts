// Lifts the round chat button above other things that float in its corner: <div {@attach chatLift}>
import { scrollerOf } from "./scrollerOf";

const kButton = { size: 36, right: 8, bottom: 46 };
const kGap = 8;

const floating = new Set<HTMLElement>();
const observed = new Map<Element, number>(); // How many floating elements need each.
const sizes = typeof ResizeObserver === "undefined" ? undefined : new ResizeObserver(updateSoon);
let frame = 0;
let lift = 0;

export function chatLift(element: HTMLElement) {
  const around = [element, element.parentElement, scrollerOf(element)].filter((at) => at !== null);
  if (floating.size === 0) watchDocument(true);
  floating.add(element);
  for (const at of around) observe(at);
  updateSoon();

  return () => {
    floating.delete(element);
    for (const at of around) unobserve(at);
    if (floating.size === 0) watchDocument(false);
    updateSoon();
  };
}

// How far the button must rise so that none of the boxes comes near it; never so far that it leaves the window.
export function liftAbove(boxes: DOMRectReadOnly[], width: number, height: number): number {
  const left = width - kButton.right - kButton.size - kGap;
  const right = width - kButton.right + kGap;
  const top = height - kButton.bottom - kButton.size - kGap;
  const bottom = height - kButton.bottom + kGap;
  let needed = 0;
  // From the lowest up: above one box the button may meet the next, such as a card above a bar.
  for (const box of boxes.toSorted((one, other) => other.bottom - one.bottom)) {
    if (box.width === 0 || box.height === 0 || box.left >= right || box.right <= left) continue;
    if (box.top < bottom - needed && box.bottom > top - needed)
      needed = height - box.top + kGap - kButton.bottom;
  }
  return Math.round(Math.min(needed, Math.max(0, height - 136)));
}

function updateSoon() {
  frame ||= requestAnimationFrame(update);
}

function update() {
  frame = 0;
  const boxes = [...floating].map((element) => element.getBoundingClientRect());
  const needed = liftAbove(boxes, innerWidth, innerHeight);
  if (needed === lift) return;
  lift = needed;
  const { style } = document.documentElement;
  if (lift) style.setProperty("--chat-fab-lift", `${lift}px`);
  else style.removeProperty("--chat-fab-lift");
}

function watchDocument(on: boolean) {
  const change = on ? "addEventListener" : "removeEventListener";
  window[change]("resize", updateSoon);
  for (const event of ["scroll", "animationend", "transitionend"]) document[change](event, updateSoon, true);
}

function observe(element: Element) {
  const users = observed.get(element) ?? 0;
  observed.set(element, users + 1);
  if (users === 0) sizes?.observe(element);
}

function unobserve(element: Element) {
  const users = observed.get(element)! - 1;
  if (users > 0) return void observed.set(element, users);
  observed.delete(element);
  sizes?.unobserve(element);
}
