// The page of settings: its sections, and what each is for.
import type { Texts } from "../form/texts";

export default {
  brand: { en: "Quorva" },
  title: { en: "Settings" },
  "account.label": { en: "Account" },
  "account.title": { en: "Account" },
  "account.subtitle": { en: "The account you're signed in with on this computer." },
  "privacy.label": { en: "Privacy" },
  "privacy.title": { en: "Privacy" },
  "privacy.subtitle": { en: "Control what you share with us, and manage your data." },
  "appearance.label": { en: "Appearance" },
  "appearance.title": { en: "Appearance" },
  "appearance.subtitle": { en: "Pick a theme. System matches your operating system." },
  "general.label": { en: "General" },
  "general.title": { en: "General" },
  "general.subtitle": { en: "Launch options and other app-wide preferences." },
  "language.label": { en: "Language" },
  "language.title": { en: "Language" },
  "language.subtitle": { en: "Choose the language for new folder names." },
  "about.label": { en: "About" },
  "about.title": { en: "About" },
  "about.subtitle": { en: "App version, system info, and support details." },
} satisfies Texts;
