// The search page and the quick search. More of theirs stand in uiux.ts.
export default {
  heading: "Search",
  helpContext: "What is this page?",
  inputPlaceholder: "Find anything...",
  searching: "Searching...",
  refining: "Refining results...",
  noResults: 'No results for "{query}"',
  onlyFilesWithText: "Search finds videos, and photos without text, only by their names.",
  analysisOff:
    "Content analysis is off, so Quorva reads no files. What it has not read cannot be found, not even by name.",
  analysisSetting: "Turn it on in Settings",
  fromAnywhere: "{keys} opens a quick search over any program.",

  // Keys are called as keyboards of that language have them.
  keysFromAnywhere: "Super+Shift+S",
  keysReveal: "Ctrl+↵",
  keyEscape: "Esc",

  hintNavigate: "Navigate",
  hintOpen: "Open",
  hintReveal: "Reveal",
  fileBadge: "FILE", // In place of "PDF", where a file has no extension. At most five letters.

  // Why a file fits a request in plain language. "That period" is the one that the person asked for.
};
