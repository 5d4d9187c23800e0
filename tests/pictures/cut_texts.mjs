// The texts of the pages that are cut off, or don't fit into what they stand in. Runs in the browser. Names may be cut:
// people and models make them as long as they like.
export function cutTexts() {
  const names = [...window.names, "Quorva Cloud"]; // The AI in use gives way to the long name of a team.
  const asWords = (text) => ` ${text.replace(/[^\p{L}\p{N}]+/gu, " ").trim()} `;
  const isName = (text) =>
    names.some(
      (name) =>
        name.includes(text.replace(/…$/, "")) || (name.length > 3 && asWords(text).includes(asWords(name))),
    );
  function holds(element) {
    const { overflowX, position } = getComputedStyle(element);
    return overflowX !== "visible" || position === "fixed" || element.matches("button, .card, .badge");
  }
  const found = new Set();
  const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const text = node.data.trim();
    const element = node.parentElement;
    if (element.closest("[role=tree]")) continue; // A line for each file, whose tooltip has it all.
    if (element.closest("pre")) continue; // Commands, which scroll sideways.
    if (!text || !element.checkVisibility({ visibilityProperty: true })) continue;
    const range = document.createRange();
    range.selectNodeContents(node);
    const { left, right, width } = range.getBoundingClientRect();
    if (width === 0 || isName(text)) continue;
    let box = element;
    while (box.parentElement && !holds(box)) box = box.parentElement;
    const edge = box.getBoundingClientRect();
    if (edge.width < 2) continue; // It is there for screen readers only.
    if (right > edge.right + 1 || left < edge.left - 1) found.add(text);
    const dialog = box.matches("button") && box.closest("[aria-modal]")?.getBoundingClientRect();
    if (dialog && (edge.right > dialog.right || edge.left < dialog.left)) found.add(text);
  }
  return [...found];
}
