// For what takes the place of the control that had the keyboard, as the next step in a dialog does:
//
//   <h3 {@attach takeFocus}>
export function takeFocus(element: HTMLElement) {
  if (element.tabIndex < 0) {
    element.tabIndex = -1;
    element.style.outline = "none";
  }
  element.focus({ preventScroll: true });
}
