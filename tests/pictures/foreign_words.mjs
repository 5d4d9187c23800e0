// What can be read on a page in the language "brackets" (language.mjs), and came neither from its tables nor from its
// data. Both functions run in the browser.

// Before the page: remembers the names that it gets to know, from the core, the service, its address and the person.
export function rememberNames() {
  const names = (window.names = new Set());
  const kSentences =
    /^(error|errors|reason|reasons|message|warning|warnings|detail|details|status|kind|statusMessage|description)$/i;
  function remember(value, field = "") {
    if (typeof value === "string") {
      if (!kSentences.test(field)) names.add(value);
    } else if (value && typeof value === "object") {
      for (const [key, inner] of Object.entries(value)) remember(inner, Array.isArray(value) ? field : key);
    }
  }
  window.remember = remember;
  remember(decodeURIComponent(location.href));
  for (const text of Object.values(localStorage)) remember(text.startsWith("{") ? JSON.parse(text) : text);
  addEventListener("input", ({ target }) => remember(target.value), true);
  const { json } = Response;
  Response.json = (value, options) => (remember(value), json.call(Response, value, options));
}

export function foreignWords() {
  const kNames =
    "Quorva Cloud, OpenAI, Anthropic, OpenRouter, Ollama, LM Studio, Google Drive, Zotero, Clio, ChatGPT, Claude, " +
    "Gemini, KB, MB, GB, TB";
  const kSameEverywhere = "code, kbd, [translate=no], body [lang]";
  const wordsOf = (text) => text.match(/\p{Script=Latin}[\p{Script=Latin}\p{M}'’]+/gu) ?? [];
  const known = [...window.names, ...kNames.split(", ")].map(wordsOf);
  // A name may be cut short, and a wish is told without its "my".
  function isName(text) {
    const words = wordsOf(text);
    return known.some((name) => {
      let place = 0;
      for (const word of name) if (word === words[place]) place += 1;
      return place === words.length;
    });
  }

  // Brackets may open in one element of a line, and close in another.
  const lines = new Map();
  const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    let block = node.parentElement;
    if (!block.checkVisibility({ visibilityProperty: true }) || block.closest(kSameEverywhere)) continue;
    while (getComputedStyle(block).display === "inline" && block.parentElement) block = block.parentElement;
    lines.set(block, [...(lines.get(block) ?? []), node.data]);
  }
  const texts = [...lines].map(([element, parts]) => [element, parts.join("\u0001")]);
  for (const name of ["aria-label", "title", "placeholder", "alt", "aria-description"]) {
    for (const element of document.querySelectorAll(`[${name}]`)) texts.push([element, element.getAttribute(name)]);
  }
  for (const field of document.querySelectorAll("textarea, input:not([type=radio], [type=checkbox])"))
    texts.push([field, field.value]);
  texts.push([document.body, document.title]);

  const found = texts
    .filter(([element]) => !element.closest(kSameEverywhere))
    .flatMap(([, text]) =>
      text
        .replace(/⟦[^⟧]*⟧|\{[\w.|]+\}/g, "\u0001") // "{file.name}" is the same in all languages.
        .split(/[\u0001\n·•:;,()→›|+—、和]+/)
        .filter((part) => wordsOf(part).length > 0 && !isName(part))
        .map((part) => part.trim()),
    );
  return [...new Set(found)];
}
