// The keys of an open menu, for the `onkeydown` of the element that has that role.
export function moveInMenu(event: KeyboardEvent, close: () => void) {
  if (event.key === "Escape" || event.key === "Tab") return close();
  const items = [...(event.currentTarget as HTMLElement).querySelectorAll<HTMLElement>("[role^=menuitem]")];
  const here = items.indexOf(event.target as HTMLElement);
  const next = { ArrowDown: (here + 1) % items.length, ArrowUp: here - 1, Home: 0, End: -1 }[event.key];
  if (next === undefined) return;
  event.preventDefault();
  items.at(next)?.focus();
}
