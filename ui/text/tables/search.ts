// The search page and the quick search. More of theirs stand in uiux.ts.
import type { Texts } from "../form/texts";

export default {
  heading: { en: "Search" },
  helpContext: { en: "What is this page?" },
  inputPlaceholder: { en: "Find anything..." },
  searching: { en: "Searching..." },
  refining: { en: "Refining results..." },
  noResults: { en: 'No results for "{query}"' },
  onlyFilesWithText: {
    en: "Search finds only files that Quorva could read text from: no films, and no photos without text.",
  },
  analysisOff: {
    en: "Content analysis is off, so Quorva reads no files. What it has not read cannot be found, not even by name.",
  },
  analysisSetting: { en: "Turn it on in Settings" },
  fromAnywhere: { en: "Super+Shift+S opens a quick search over any program." },
  hintNavigate: { en: "Navigate" },
  hintOpen: { en: "Open" },
  hintReveal: { en: "Reveal" },
} satisfies Texts;
