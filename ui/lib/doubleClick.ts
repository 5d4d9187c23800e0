// The second half of a double click may hit what has just come into the place of what was pressed: another button, the
// tick of a plan, a dialog, a link below a dialog that is gone. It presses nothing there, and marks no words.
let pressed: Element | null = null;

// A button's icon may change with each press.
const controlOf = (target: EventTarget | null) => (target as Element).closest?.("button, a, label") ?? target;
const dialogOf = (element: Element) => element.closest?.("[role=dialog], [role=alertdialog]");

// Not for what only lies beside the pressed control: a label presses its box, too.
function isAnother({ detail, target }: MouseEvent): boolean {
  if (detail < 2 || !pressed) return false;
  return !pressed.isConnected || dialogOf(pressed) !== dialogOf(target as Element);
}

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
    if (press.detail < 2) pressed = controlOf(press.target) as Element;
    else if (!pressed?.contains(press.target as Node) || isOnButton(press)) press.preventDefault();
  });
  hear("click", (click) => {
    if (!isAnother(click)) return;
    click.preventDefault();
    click.stopPropagation();
  });
}
