// The languages that Quorva speaks, and those in which it can name folders.

export const locales = [
  { code: "en", nativeName: "English", englishName: "English" },
  { code: "zh-CN", nativeName: "简体中文", englishName: "Chinese (Simplified)" },
  { code: "zh-TW", nativeName: "繁體中文", englishName: "Chinese (Traditional)" },
  { code: "ko", nativeName: "한국어", englishName: "Korean" },
  { code: "de", nativeName: "Deutsch", englishName: "German" },
  { code: "es", nativeName: "Español", englishName: "Spanish" },
  { code: "fr", nativeName: "Français", englishName: "French" },
] as const;

export type Locale = (typeof locales)[number]["code"];

export const contentLanguages = [
  { code: "en", name: "English" },
  { code: "de", name: "German" },
  { code: "fr", name: "French" },
  { code: "es", name: "Spanish" },
  { code: "pt", name: "Portuguese" },
  { code: "it", name: "Italian" },
  { code: "nl", name: "Dutch" },
  { code: "ja", name: "Japanese" },
  { code: "zh", name: "Chinese" },
  { code: "ko", name: "Korean" },
  { code: "ru", name: "Russian" },
  { code: "ar", name: "Arabic" },
  { code: "sv", name: "Swedish" },
  { code: "no", name: "Norwegian" },
  { code: "da", name: "Danish" },
  { code: "fi", name: "Finnish" },
  { code: "pl", name: "Polish" },
  { code: "tr", name: "Turkish" },
  { code: "he", name: "Hebrew" },
  { code: "th", name: "Thai" },
];

export function isLocale(code: string | null | undefined): code is Locale {
  return locales.some((locale) => locale.code === code);
}

// From any language tag, such as "de-AT" or "zh-Hant-HK", to the language that comes closest.
export function resolveLocale(tag: string | null | undefined): Locale {
  const wanted = (tag ?? "").toLowerCase();
  const exact = locales.find(({ code }) => code.toLowerCase() === wanted);
  if (exact) return exact.code;

  const language = primarySubtag(wanted);
  if (language === "zh") return /(^|-)(tw|hk|mo|hant)\b/.test(wanted) ? "zh-TW" : "zh-CN";
  return locales.find(({ code }) => primarySubtag(code) === language)?.code ?? "en";
}

// The English name that the core is told. Without a choice it is the language of the system. Chinese is written with the
// signs of the pages, or else with those of the system.
export function contentLanguageNameOf(code: string, systemTag: string, pages: Locale): string {
  const isKnown = (wanted: string) => contentLanguages.some((language) => language.code === wanted);
  const chosen = [code, primarySubtag(systemTag)].find(isKnown) ?? "en";
  const signs = pages.startsWith("zh") ? pages : resolveLocale(systemTag);
  if (chosen === "zh" && signs === "zh-TW") return "Chinese (Traditional)";
  return contentLanguages.find((language) => language.code === chosen)!.name;
}

function primarySubtag(tag: string): string {
  return tag.split("-")[0]!.toLowerCase();
}
