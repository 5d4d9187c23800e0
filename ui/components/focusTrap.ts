// Keeps the keyboard inside a modal card: <div {@attach focusTrap(() => ({ onEscape: close }))}>
//
// Open cards form a stack, and only the topmost takes keys. When a card goes, the focus returns to where it was.
import type { Attachment } from "svelte/attachments";

export interface FocusTrapOptions {
  initialFocus?: string; // A selector; otherwise the element marked with data-autofocus.
  onEscape?: () => void;
}

interface Trap {
  card: HTMLElement;
  options: () => FocusTrapOptions; // Asked when needed, so that they may change.
}

const traps: Trap[] = [];

export function focusTrap(options: () => FocusTrapOptions = () => ({})): Attachment<HTMLElement> {
  return (card) => {
    const trap = { card, options };
    const cameFrom = document.activeElement;
    if (!card.hasAttribute("tabindex")) card.tabIndex = -1;
    if (traps.push(trap) === 1) document.addEventListener("keydown", onKeydown);
    queueMicrotask(() => {
      if (traps.at(-1) === trap) focusFirst(trap);
    });

    return () => {
      traps.splice(traps.indexOf(trap), 1);
      const below = traps.at(-1);
      if (!below) document.removeEventListener("keydown", onKeydown);
      const mayReturn = cameFrom?.isConnected && (!below || below.card.contains(cameFrom));
      if (mayReturn && cameFrom instanceof HTMLElement) cameFrom.focus();
    };
  };
}

function focusFirst({ card, options }: Trap) {
  const wanted = card.querySelector<HTMLElement>(options().initialFocus ?? "[data-autofocus]");
  const first = wanted && !wanted.matches(":disabled") ? wanted : focusableIn(card)[0];
  (first ?? card).focus();
}

// The web view has no name for the key that Shift+Tab makes on Linux.
export const isTab = ({ key, code }: KeyboardEvent) =>
  key === "Tab" || (key === "Unidentified" && code === "Tab");

function onKeydown(event: KeyboardEvent) {
  const trap = traps.at(-1);
  if (!trap || event.defaultPrevented) return;
  const { onEscape } = trap.options();
  if (event.key === "Escape" && onEscape) {
    event.preventDefault();
    event.stopPropagation();
    onEscape();
  } else if (isTab(event)) {
    const next = nextInRound(trap.card, event.shiftKey);
    if (!next) return;
    event.preventDefault();
    next.focus();
  }
}

// Where Tab must be led by hand; nothing where the browser's own order is right.
function nextInRound(card: HTMLElement, backwards: boolean): HTMLElement | undefined {
  const elements = focusableIn(card);
  const first = elements[0];
  const last = elements.at(-1);
  if (!first || !last) return card;

  const focused = document.activeElement;
  const isInside = focused !== card && card.contains(focused);
  if (backwards) return !isInside || focused === first ? last : undefined;
  return !isInside || focused === last ? first : undefined;
}

function focusableIn(card: HTMLElement): HTMLElement[] {
  const candidates = card.querySelectorAll<HTMLElement>(
    "a[href], button, input, select, textarea, [tabindex]",
  );
  return [...candidates].filter(
    (element) =>
      element.tabIndex >= 0 &&
      !element.matches(":disabled") &&
      !element.closest("[inert]") &&
      isVisibleIn(card, element),
  );
}

function isVisibleIn(card: HTMLElement, element: HTMLElement): boolean {
  for (let at: HTMLElement | null = element; at && at !== card; at = at.parentElement) {
    const { display, visibility } = getComputedStyle(at);
    if (at.hidden || display === "none" || visibility === "hidden") return false;
  }
  return true;
}
