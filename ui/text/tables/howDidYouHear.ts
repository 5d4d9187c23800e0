// The question how the person found Quorva.
export default {
  dialogLabel: "How you found Quorva",
  title: "Quick question — how'd you find Quorva?",
  skip: "Skip",
  "source.aiAssistant": "ChatGPT / AI assistant",
  "source.search": "Google / search",
  "source.reddit": "Reddit",
  "source.directory": "An AI tool directory",
  "source.friend": "A friend or colleague",
  "source.elsewhere": "Somewhere else",
  otherPlaceholder: "Where was that?",
  aiFollowupPlaceholder: "What did you ask it? (optional)",
  otherSubmit: "Done",
};
