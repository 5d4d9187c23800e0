// The second half of a double click may hit what has just come into the place of what was pressed: another button, the
// tick of a plan, a link below a dialog that is gone. It presses nothing there, and marks no words.
let pressed: Element | null = null;

// A button's icon may change with each press.
const controlOf = (target: EventTarget | null) => (target as Element).closest?.("button, a, label") ?? target;
const hasGone = (press: MouseEvent) => press.detail > 1 && pressed?.isConnected === false;

export function guardDoubleClicks() {
  addEventListener(
    "mousedown",
    (press) => {
      // A button's own words cannot be marked, so the web view would mark the nearest others.
      if (hasGone(press) || (press.detail > 1 && (press.target as Element).closest?.("button")))
        press.preventDefault();
    },
    true,
  );
  addEventListener(
    "click",
    (click) => {
      if (!hasGone(click)) return void (pressed = controlOf(click.target) as Element);
      click.preventDefault();
      click.stopPropagation();
    },
    true,
  );
}
