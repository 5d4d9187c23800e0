// The search page and the quick search. More of theirs stand in uiux.ts.
export default {
  heading: "Search",
  helpContext: "What is this page?",
  inputPlaceholder: "Find anything...",
  searching: "Searching...",
  refining: "Refining results...",
  noResults: 'No results for "{query}"',
  "away.one":
    "The folder {names} can’t be reached now. Quorva knows its files, and finds them again when it’s back.",
  "away.other":
    "These folders can’t be reached now: {names}. Quorva knows their files, and finds them again when they’re back.",
  onlyFilesWithText: "Search finds photos and videos by their names, and by when and where they were taken.",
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
