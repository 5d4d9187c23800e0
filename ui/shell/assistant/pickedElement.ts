// What is told about the part of the window that feedback is about. Never what was typed into a field.

import { cut } from "../../lib/cut";

const kInteractive =
  'button, a[href], input, select, textarea, summary, [role="button"], [role="link"], [role="menuitem"], [role="tab"], [role="switch"], [role="checkbox"], [role="option"]';

// The first that fits counts.
const kRegions = {
  chat: ".chat-panel, .chat-fab",
  modal: 'dialog, [role="dialog"], [role="alertdialog"]',
  sidebar: ".frame > nav",
  status: ".frame > footer",
  footer: "footer",
  header: "header",
  main: "main",
};

const kTagWords: Record<string, string> = {
  button: "a button",
  a: "a link",
  img: "an image",
  svg: "an icon",
  table: "a table",
  tr: "a table row",
  td: "a table cell",
  li: "a list item",
  ul: "a list",
  ol: "a list",
  h1: "a heading",
  h2: "a heading",
  h3: "a heading",
  h4: "a heading",
  p: "a paragraph",
  label: "a label",
  nav: "the navigation",
  aside: "the sidebar",
  header: "the header",
  footer: "the footer",
};

export type PickedElement = ReturnType<typeof recordOf>;

// Whoever hits the icon in a button means the button.
export function meantElement(target: Element): Element {
  return lineOf(target, 4).find((element) => element.matches(kInteractive)) ?? target;
}

export function recordOf(element: Element) {
  const { x, y, width, height } = element.getBoundingClientRect();
  const { round } = Math;
  return {
    tag: element.localName,
    id: tidy(element.id, 40),
    classes: classesOf(element)
      .slice(0, 8)
      .map((name) => cut(name, 40)),
    role: tidy(element.getAttribute("role"), 40),
    label: tidy(labelOf(element), 200),
    text: tidy(textOf(element), 400),
    input_kind:
      element instanceof HTMLInputElement ? element.type : isField(element) ? element.localName : null,
    path: tidy(lineOf(element, 12).reverse().map(stepOf).join(" > "), 600),
    heading: tidy(headingOf(element)?.textContent, 200),
    region: Object.entries(kRegions).find(([, selector]) => element.closest(selector))?.[0] ?? null,
    rect: { x: round(x), y: round(y), w: round(width), h: round(height), vw: innerWidth, vh: innerHeight },
    html: tidy(markupOf(element), 1_500),
  };
}

export function inWords({ label, input_kind, tag }: PickedElement): string {
  if (label) return cut(label, 60);
  return input_kind ? `a ${input_kind} field` : (kTagWords[tag] ?? "an element");
}

// The element and those around it, from the inside out.
function lineOf(element: Element, count: number): Element[] {
  const line: Element[] = [];
  for (
    let at: Element | null = element;
    at && at !== document.body && line.length < count;
    at = at.parentElement
  ) {
    line.push(at);
  }
  return line;
}

const classesOf = (element: Element) => [...element.classList].filter((name) => !name.startsWith("svelte-"));

function stepOf(element: Element): string {
  const [first] = classesOf(element);
  return element.localName + (element.id ? `#${element.id}` : first ? `.${first}` : "");
}

const isField = (element: Element): element is HTMLInputElement => element.matches("input, textarea, select");
const textOf = (element: Element) => (element as HTMLElement).innerText || element.textContent;

function ownLabel(element: Element | null): string | null | undefined {
  return ["aria-label", "title", "alt"].map((name) => element?.getAttribute(name)?.trim()).find(Boolean);
}

function labelOf(element: Element) {
  if (isField(element)) return ownLabel(element) || element.placeholder || element.labels?.[0]?.textContent;
  return (
    ownLabel(element) ||
    textOf(element)?.trim() ||
    ownLabel(element.querySelector("[aria-label], [title], img[alt]"))
  );
}

function headingOf(element: Element): Element | undefined {
  for (let around = element.parentElement; around; around = around.parentElement) {
    const heading = [...around.querySelectorAll("h1, h2, h3, h4")].findLast(
      (heading) => element.compareDocumentPosition(heading) === Node.DOCUMENT_POSITION_PRECEDING,
    );
    if (heading) return heading;
  }
  return undefined;
}

function markupOf(element: Element): string {
  const copy = element.cloneNode(true) as Element;
  for (const part of [copy, ...copy.querySelectorAll("*")]) {
    for (const { name, value } of [...part.attributes]) {
      if (name === "value" || name === "style") part.removeAttribute(name);
      else if (value.length > 60) part.setAttribute(name, `${value.slice(0, 60)}…`);
    }
  }
  return copy.outerHTML;
}

function tidy(text: string | null | undefined, limit: number): string | null {
  return cut((text ?? "").replace(/\s+/g, " ").trim(), limit) || null;
}
