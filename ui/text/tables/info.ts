// The small window about one file.
import type { Texts } from "../form/texts";

export default {
  noFileSelected: { en: "No file selected" },
  loading: { en: "Loading file info..." },
  fileType: { en: "{ext} file" },
  modified: { en: "Modified {date}" },
  unreadable: { en: "This file could not be looked at. It may have moved or become unavailable." },
  whatQuorvaFound: { en: "What Quorva found" },
  noEntities: { en: "No people or topics. Finding them takes content analysis and a language model." },
  relatedFiles: { en: "Related files" },
  noRelatedFiles: { en: "No related files found." },
  openInQuorva: { en: "Open in Quorva" },
} satisfies Texts;
