// The page People & topics, with its graph.
import type { Texts } from "../form/texts";

export default {
  helpContext: { en: "What are entities?" },
  view: { en: "View" },
  viewList: { en: "List" },
  viewGraph: { en: "Graph" },
  searchPlaceholder: { en: "Search entities..." },
  allKinds: { en: "All" },
  mergeDuplicates: { en: "Merge duplicates" },
  merging: { en: "Merging..." },
  "mergeDone.one": { en: "Merged {count} duplicate" },
  "mergeDone.other": { en: "Merged {count} duplicates" },
  mergeNone: { en: "No duplicates found" },
  loading: { en: "Loading entities..." },
  emptyTitle: { en: "No entities yet" },
  emptyBody: {
    en: "Entities are extracted when you index files in a Space. Add a Space to get started. It takes content analysis and a language model.",
  },
  toModels: { en: "AI processing settings" },
  noMatches: { en: "No entities match your filter." },
  "fileCount.one": { en: "{count} file" },
  "fileCount.other": { en: "{count} files" },

  graphLoading: { en: "Building graph..." },
  graphLabel: { en: "Knowledge graph" },
  zoomIn: { en: "Zoom in" },
  zoomOut: { en: "Zoom out" },
  fitView: { en: "Fit to view" },
  legendTitle: { en: "Entity types" },
  selectNodeHint: { en: "Select a node to inspect" },
  backToGraph: { en: "Back to full graph" },
  egoTitle: { en: "Connections of {name}" },
  egoDepth: { en: "How far" },
  egoDepth1: { en: "1 hop" },
  egoDepth2: { en: "2 hops" },
  egoSparse: {
    en: "This entity has few connections so far. Relationships appear here as more of your files are indexed.",
  },
} satisfies Texts;
