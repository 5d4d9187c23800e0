// For a bar that stays in sight while the page below it scrolls: <div {@attach overPage("bottom")}>
// What gets the keyboard is scrolled out from under it.
import { scrollerOf } from "./scrollerOf";

const kGap = 8;

export const overPage = (edge: "top" | "bottom") => (bar: HTMLElement) => {
  const scroller = scrollerOf(bar);
  if (!scroller) return;
  const padding = `scroll-padding-${edge}`;
  const sizes = new ResizeObserver(() => scroller.style.setProperty(padding, `${bar.offsetHeight + kGap}px`));
  sizes.observe(bar);
  return () => {
    sizes.disconnect();
    scroller.style.removeProperty(padding);
  };
};
