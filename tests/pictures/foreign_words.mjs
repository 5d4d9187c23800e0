// What can be read on a page in the language "brackets" (language.mjs), and came neither from its tables nor from its
// data. Both functions run in the browser.

// Before the page: remembers the names that it gets to know, from the core, the service, its address and the person.
// What models and people have written counts as names. What the core says does not: it comes with a phrase.
export function rememberNames() {
  const names = (window.names = new Set());
  const kSaid = /(errors?|message|warnings?)$|^(kind|status|phase)$/i;
  function remember(value, field = "") {
    if (typeof value === "string") names.add(value);
    if (!value || typeof value !== "object") return;
    for (const [key, inner] of Object.entries(value)) {
      const name = Array.isArray(value) ? field : key;
      if (!kSaid.test(name) && !value[`${name}Phrase`]) remember(inner, name);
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
    "Gemini, KB, MB, GB, TB, _Duplicates, _Needs Review, Needs Review";
  const kSameEverywhere = "code, kbd, [translate=no], body [lang]";
  const languages = [...document.querySelectorAll("body [lang]")].map((name) => name.textContent);
  const wordsOf = (text) => text.toLowerCase().match(/\p{Script=Latin}[\p{Script=Latin}\p{M}'’]+/gu) ?? [];
  const known = [...window.names, ...kNames.split(", "), ...languages].map(wordsOf);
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
    for (const element of document.querySelectorAll(`[${name}]`))
      texts.push([element, element.getAttribute(name)]);
  }
  for (const field of document.querySelectorAll("textarea, input:not([type=radio], [type=checkbox])"))
    texts.push([field, field.value]);
  texts.push([document.body, document.title]);

  const own = texts.filter(([element]) => !element.closest(kSameEverywhere));
  const unfilled = own.flatMap(([, text]) => text.match(/(?<=⟧)\{\w+\}(?=⟦)/g) ?? []);
  const found = own.flatMap(([, text]) =>
    text
      .replace(/⟦[^⟧]*⟧|\{[\w.|]+(⟦[^⟧]*⟧)?\}|https?:\S+|\b\w+\.com\b|_\w+\$/g, "\u0001") // Code is the same in all languages.
      .split(/[\u0001\n·•:;,()→›|+—、和]+/)
      .filter((part) => wordsOf(part).length > 0 && !isName(part))
      .map((part) => part.trim()),
  );
  return [...new Set([...unfilled, ...found])];
}
