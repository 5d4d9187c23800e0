// The small window about one file.
export default {
  noFileSelected: "No file selected",
  loading: "Loading file info...",
  fileType: "{ext} file",
  modified: "Modified {date}",
  unreadable: "This file could not be looked at. It may have moved or become unavailable.",
  whatQuorvaFound: "What Quorva found",
  noEntities: "No people or topics. Finding them takes content analysis and a language model.",
  relatedFiles: "Related files",
  noRelatedFiles: "No related files found.",
  openInQuorva: "Open in Quorva",
};
