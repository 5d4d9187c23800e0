// The page People & topics, with its graph.
export default {
  helpContext: "What are entities?",
  view: "View",
  viewList: "List",
  viewGraph: "Graph",
  searchPlaceholder: "Search entities...",
  allKinds: "All",
  mergeDuplicates: "Merge duplicates",
  merging: "Merging...",
  "mergeDone.one": "Merged {count} duplicate",
  "mergeDone.other": "Merged {count} duplicates",
  mergeNone: "No duplicates found. To join two entries that are the same, give one the other’s name.",
  loading: "Loading entities...",
  emptyTitle: "No entities yet",
  reindexBody:
    "If your folders were read before a language model was set up, reading them again finds the people and topics in them.",
  emptyBody:
    "Quorva finds people and topics when it reads the files in a folder. Add a folder to get started. It takes content analysis and a language model.",
  toModels: "AI processing settings",
  noMatches: "No entities match your filter.",
  "fileCount.one": "{count} file",
  "fileCount.other": "{count} files",

  graphLoading: "Building graph...",
  graphLabel: "Knowledge graph",
  zoomIn: "Zoom in",
  zoomOut: "Zoom out",
  fitView: "Fit to view",
  legendTitle: "Entity types",
  selectNodeHint: "Select a node to inspect",
  backToGraph: "Back to full graph",
  egoTitle: "Connections of {name}",
  egoDepth: "How far",
  egoDepth1: "1 hop",
  egoDepth2: "2 hops",
  egoSparse:
    "This entity has few connections so far. Relationships appear here as more of your files are indexed.",
};
