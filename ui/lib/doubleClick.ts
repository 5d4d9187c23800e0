// The second half of a double click may hit what has just come into the place of what was pressed: another button, the
// tick of a plan, a link below a dialog that is gone. It presses nothing there, and marks no words.
let pressed: Element | null = null;

// A button's icon may change with each press.
const controlOf = (target: EventTarget | null) => (target as Element).closest?.("button, a, label") ?? target;
const hasGone = (press: MouseEvent) => press.detail > 1 && pressed?.isConnected === false;

// What is disabled lets a press through to what lies behind it.
function isOnButton({ target, clientX: x, clientY: y }: MouseEvent): boolean {
  if (!(target instanceof Element)) return false;
  return (
    target.closest("button") !== null ||
    [...target.querySelectorAll("button")].some((button) => {
      const { left, right, top, bottom } = button.getBoundingClientRect();
      return left <= x && x <= right && top <= y && y <= bottom;
    })
  );
}

export function guardDoubleClicks() {
  const hear = (name: "mousedown" | "click", take: (press: MouseEvent) => void) =>
    addEventListener(name, take, true);

  // A button's own words cannot be marked, so the web view would mark the nearest others.
  hear("mousedown", (press) => {
    if (hasGone(press) || (press.detail > 1 && isOnButton(press))) press.preventDefault();
  });
  hear("click", (click) => {
    if (!hasGone(click)) return void (pressed = controlOf(click.target) as Element);
    click.preventDefault();
    click.stopPropagation();
  });
}
