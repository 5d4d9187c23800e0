// The question how the person found Quorva.
import type { Texts } from "../form/texts";

export default {
  dialogLabel: { en: "How you found Quorva" },
  title: { en: "Quick question — how'd you find Quorva?" },
  skip: { en: "Skip" },
  "source.aiAssistant": { en: "ChatGPT / AI assistant" },
  "source.search": { en: "Google / search" },
  "source.reddit": { en: "Reddit" },
  "source.directory": { en: "An AI tool directory" },
  "source.friend": { en: "A friend or colleague" },
  "source.elsewhere": { en: "Somewhere else" },
  otherPlaceholder: { en: "Where was that?" },
  aiFollowupPlaceholder: { en: "What did you ask it? (optional)" },
  otherSubmit: { en: "Done" },
} satisfies Texts;
