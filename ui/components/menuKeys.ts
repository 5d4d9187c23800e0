import { isTab } from "./focusTrap";

// The keys of an open menu, for the `onkeydown` of the element that has that role. That has the focus itself while
// nothing in it does.
export function moveInMenu(event: KeyboardEvent, close: () => void) {
  if (event.key === "Escape" || isTab(event)) return close();
  const items = [...(event.currentTarget as HTMLElement).querySelectorAll<HTMLElement>("[role^=menuitem]")];
  const here = items.indexOf(event.target as HTMLElement);
  const above = Math.max(here, 0) - 1;
  const next = { ArrowDown: (here + 1) % items.length, ArrowUp: above, Home: 0, End: -1 }[event.key];
  if (next === undefined) return;
  event.preventDefault();
  items.at(next)?.focus();
}
