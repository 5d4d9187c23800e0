// A hint that shows when the pointer rests on an element:
//
//   <button {@attach tooltip(() => t("…"))}>     or     tooltip(() => ({ text, position: "right" }))
import type { Attachment } from "svelte/attachments";
import "./tooltip.css";

export type Position = "top" | "bottom" | "left" | "right";
export type Hint = string | { text: string; position?: Position };

export interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

const kDelay = 400;
const kGap = 6;
const kLetterTails = 4; // Hang out of a low line.

export function tooltip(hint: () => Hint): Attachment<HTMLElement> {
  return (target) => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    let shown: HTMLElement | undefined;

    const show = () => {
      shown = showHint(target, hint());
    };
    const hide = () => {
      clearTimeout(timer);
      shown?.remove();
      shown = undefined;
    };
    const showSoon = () => {
      hide();
      timer = setTimeout(show, kDelay);
    };

    // A hint that changes while it shows is built anew.
    $effect(() => {
      hint();
      if (!shown) return;
      hide();
      show();
    });

    target.addEventListener("pointerenter", showSoon);
    target.addEventListener("pointerleave", hide);
    target.addEventListener("click", hide);
    return () => {
      hide();
      target.removeEventListener("pointerenter", showSoon);
      target.removeEventListener("pointerleave", hide);
      target.removeEventListener("click", hide);
    };
  };
}

function showHint(target: HTMLElement, hint: Hint): HTMLElement | undefined {
  const { text, position = "top" } = typeof hint === "string" ? { text: hint } : hint;
  const isWhole =
    target.scrollWidth <= target.clientWidth && target.scrollHeight <= target.clientHeight + kLetterTails;
  const isReadAnyway = target.textContent.trim() === text && isWhole;
  if (!text || isReadAnyway) return undefined;

  const dialog = target.closest<HTMLElement>("dialog[open]");
  const element = document.createElement("div");
  element.className = `quorva-tooltip quorva-tooltip-${position}`;
  element.role = "tooltip";
  element.textContent = text;
  if (dialog) element.style.maxWidth = `${Math.min(260, dialog.getBoundingClientRect().width - 24)}px`;
  (dialog ?? document.body).append(element);

  // Its own rectangle would be too small: it is still growing.
  const size = { width: element.offsetWidth, height: element.offsetHeight };
  const { left, top } = placeHint(
    target.getBoundingClientRect(),
    size,
    position,
    dialog?.getBoundingClientRect(),
  );
  element.style.left = `${left}px`;
  element.style.top = `${top}px`;
  return element;
}

// Beside the target, but never out of the dialog or window that it stands in.
export function placeHint(
  target: Box,
  { width, height }: { width: number; height: number },
  position: Position,
  dialog?: Box,
): { left: number; top: number } {
  const centredLeft = target.left + (target.width - width) / 2;
  const centredTop = target.top + (target.height - height) / 2;
  const { left, top } = {
    top: { left: centredLeft, top: target.top - height - kGap },
    bottom: { left: centredLeft, top: target.top + target.height + kGap },
    left: { left: target.left - width - kGap, top: centredTop },
    right: { left: target.left + target.width + kGap, top: centredTop },
  }[position];

  if (!dialog) return { left: clamp(left, 8, innerWidth - width - 8), top: Math.max(8, top) };
  return {
    left: clamp(left, dialog.left + 12, dialog.left + dialog.width - width - 12),
    top: clamp(top, dialog.top + 12, dialog.top + dialog.height - height - 12),
  };
}

function clamp(value: number, least: number, most: number): number {
  return Math.max(least, Math.min(value, most));
}
