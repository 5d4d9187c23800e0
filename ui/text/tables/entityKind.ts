// The kinds of entities, by their stored names.
import type { Texts } from "../form/texts";

export default {
  person: { en: "Person" },
  organization: { en: "Organization" },
  document: { en: "Document" },
  location: { en: "Location" },
  date: { en: "Date" },
  financial: { en: "Amount" },
  topic: { en: "Topic" },
} satisfies Texts;
