// The search page and the quick search. More of theirs stand in uiux.ts.
export default {
  heading: "Search",
  helpContext: "What is this page?",
  inputPlaceholder: "Find anything...",
  searching: "Searching...",
  refining: "Refining results...",
  noResults: 'No results for "{query}"',
  onlyFilesWithText: "Search finds films and photos without text only by their names.",
  analysisOff:
    "Content analysis is off, so Quorva reads no files. What it has not read cannot be found, not even by name.",
  analysisSetting: "Turn it on in Settings",
  fromAnywhere: "Super+Shift+S opens a quick search over any program.",
  hintNavigate: "Navigate",
  hintOpen: "Open",
  hintReveal: "Reveal",
  fileBadge: "FILE", // In place of "PDF", where a file has no extension. At most five letters.
};
