// Lifts the round chat button above other things that float in its corner: <div {@attach chatLift}>
// Toasts float there too, and are lifted above the rest in the same way.
import { scrollerOf } from "./scrollerOf";

const kButton = { size: 36, right: 8, bottom: 36 };
const kGap = 8;

const floating = new Set<HTMLElement>();
const observed = new Map<Element, number>(); // How many floating elements need each.
const sizes = typeof ResizeObserver === "undefined" ? undefined : new ResizeObserver(updateSoon);
let frame = 0;
let lift = 0;
let toasts: HTMLElement | undefined;
let toastsLifted = 0;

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

export function toastLift(column: HTMLElement) {
  toasts = column;
  return chatLift(column);
}

// How far the button must rise so that none of the boxes comes near it; never so far that it leaves the window.
export function liftAbove(boxes: DOMRectReadOnly[], width: number, height: number): number {
  const left = width - kButton.right - kButton.size - kGap;
  const right = width - kButton.right + kGap;
  const top = height - kButton.bottom - kButton.size - kGap;
  const bottom = height - kButton.bottom + kGap;
  let needed = 0;
  // From the lowest up: above one box the button may meet the next, such as a toast above a bar.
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
  liftToasts();
  const boxes = [...floating].map((element) => element.getBoundingClientRect());
  const needed = liftAbove(boxes, innerWidth, innerHeight);
  if (needed === lift) return;
  lift = needed;
  const { style } = document.documentElement;
  if (lift) style.setProperty("--chat-fab-lift", `${lift}px`);
  else style.removeProperty("--chat-fab-lift");
}

function liftToasts() {
  if (!toasts?.isConnected) return;
  const { left, right, height, bottom: lifted } = toasts.getBoundingClientRect();
  const bottom = lifted + toastsLifted;
  const needed = [...floating]
    .filter((element) => element !== toasts)
    .map((element) => element.getBoundingClientRect())
    .filter((box) => box.left < right && box.right > left && box.top < bottom && box.bottom > bottom - height)
    .map((box) => bottom - box.top + kGap);
  toastsLifted = Math.round(Math.max(0, ...needed));
  document.documentElement.style.setProperty("--toast-lift", `${toastsLifted}px`);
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
