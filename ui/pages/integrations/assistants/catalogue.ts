// The AI assistants that have a card. They are built in: no account at the service connects to them.
import { t } from "../../../text/language.svelte";
import type { Entry } from "../catalog/entries";

export interface Assistant extends Entry {
  setupPage?: string; // Where its connectors are added. Without one it is "coming soon".
}

// A white sign on a coloured square.
function icon(colour: string, path: string): string {
  const sign = `<path d="${path}" fill="none" stroke="#fff" stroke-width="1.7" stroke-linecap="round" stroke-linejoin="round"/>`;
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24"><rect width="24" height="24" rx="6" fill="${colour}"/>${sign}</svg>`;
  return `data:image/svg+xml,${encodeURIComponent(picture)}`;
}

const kEntries = [
  {
    slug: "chatgpt",
    display_name: "ChatGPT",
    icon_url: icon("#0d8f6f", "M6.5 7.5h11v7.5h-6l-3 2.5V15h-2z"),
    setupPage: "https://chatgpt.com/",
  },
  {
    slug: "claude",
    display_name: "Claude",
    icon_url: icon("#c8623f", "M12 6v12M6 12h12M7.8 7.8l8.4 8.4M16.2 7.8l-8.4 8.4"),
    setupPage: "https://claude.ai/customize/connectors?modal=add-custom-connector",
  },
  {
    slug: "gemini",
    display_name: "Gemini",
    icon_url: icon("#3f74e0", "M12 5.5q1 5.5 6.5 6.5q-5.5 1-6.5 6.5q-1-5.5-6.5-6.5q5.5-1 6.5-6.5z"),
  },
];

export const kAssistants: Assistant[] = kEntries.map((entry, place) => ({
  ...entry,
  get description() {
    return t(entry.setupPage ? "assistants.description" : "assistants.comingSoon", {
      name: entry.display_name,
    });
  },
  categories: ["AI Assistants"],
  visibility: "public",
  min_app_version: null,
  sort_order: place - kEntries.length,
}));
