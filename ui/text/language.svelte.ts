// The language of the pages, and the one in which the core names folders. Both are remembered in the settings
// of the core, and in local storage so that the first paint already speaks the right language.
//
//   <button>{t("confirm.defaultCancel")}</button>        changes with the language
//   toast.info(t("common.itemsSelected", { count }));    stays as it was built
import { call } from "../bridge/bridge";
import {
  contentLanguageNameOf,
  contentLanguages,
  isLocale,
  locales,
  resolveLocale,
  type Locale,
} from "./form/locales";
import type { TextKey } from "./tables";
import { formatNumber, translate, type Language, type Parameters } from "./translate";

const kLocale = "quorva_ui_locale";
const kContentLanguage = "quorva_content_language";

// A window loads the texts of its own language only. The build has filled their gaps with English.
const files = import.meta.glob<Language["texts"]>("./languages/*.json", { import: "default" });

const stored = localStorage.getItem(kLocale);
let chosen: Locale = isLocale(stored) ? stored : resolveLocale(navigator.language);
let shown = $state.raw<Language>({ locale: "en", texts: {} }); // Follows `chosen` as soon as its texts are there.
let content = $state(localStorage.getItem(kContentLanguage) ?? "");

// Await this before the first paint: until then there are no texts. Should they not load, the pages speak English.
export const firstLanguage = show(chosen).catch(() => show((chosen = "en")));

// Another window of the program changed it.
addEventListener("storage", ({ key, newValue }) => {
  if (key === kLocale && isLocale(newValue)) void use(newValue);
  if (key === kContentLanguage && newValue !== null) useContent(newValue);
});

export const locale = {
  get current(): Locale {
    return shown.locale;
  },
};

export const contentLanguage = {
  get current(): string {
    return content;
  },
};

export function t(key: TextKey, parameters?: Parameters): string {
  return translate(shown, key, parameters);
}

// "12,000", with the digit grouping of the language, and as many decimals as are asked for.
export function number(value: number, decimals?: number): string {
  return formatNumber(shown.locale, value, decimals);
}

// "a, b and c", as the language has it; "a, b and 7 more" when there are more than these.
export function list(names: readonly (string | false | undefined)[], total = 0): string {
  const named = names.filter((name) => typeof name === "string" && name !== "") as string[];
  if (total > named.length) named.push(t("common.more", { count: total - named.length }));
  const code = shown.locale === "en" ? "en-GB" : shown.locale; // Without a comma in front of "and".
  const words = new Intl.ListFormat(code).formatToParts(named).map(({ value }) => value);
  return words
    .map((word, place) =>
      place % 2 && word === "和" ? apart(word, words[place - 1]!, words[place + 1]!) : word,
    )
    .join("");
}

// In Chinese, a blank stands between a word and a Latin name beside it.
function apart(word: string, before: string, after: string): string {
  return (
    (/[\p{Script=Latin}\d]$/u.test(before) ? " " : "") +
    word +
    (/^[\p{Script=Latin}\d]/u.test(after) ? " " : "")
  );
}

// Short clauses of one sentence: "9 files moved, 2 renamed".
export function clauses(texts: readonly (string | false)[]): string {
  return texts.filter(Boolean).join(shown.locale.startsWith("zh") ? "，" : ", ");
}

// One behind the other. In Chinese no blank stands between them.
export function sentences(texts: readonly (string | false | 0 | null | undefined)[]): string {
  return texts.filter(Boolean).join(shown.locale.startsWith("zh") ? "" : " ");
}

export async function setLocale(code: Locale): Promise<void> {
  const isShown = use(code);
  await save("ui_locale", code);
  await isShown;
}

export async function setContentLanguage(code: string): Promise<void> {
  useContent(code);
  await save("content_language", code);
}

export async function syncLocaleFromSettings(): Promise<void> {
  const before = chosen;
  const saved = await read("ui_locale");
  if (saved === undefined || chosen !== before) return; // Unreadable, or the user was faster.
  if (saved === null) await save("ui_locale", chosen);
  else await use(resolveLocale(saved));
}

export async function syncContentLanguageFromSettings(): Promise<void> {
  const before = content;
  const saved = await read("content_language");
  if (typeof saved === "string" && content === before) useContent(saved);
}

// The English name of the pages' language, for models that answer the person.
export function pageLanguageName(): string {
  return locales.find(({ code }) => code === shown.locale)!.englishName;
}

// The English name of the content language, as the core takes it.
export function contentLanguageName(): string {
  return contentLanguageNameOf(content, navigator.language, shown.locale);
}

// What the settings offer, named in the language of the pages.
export function contentLanguageOptions(): { code: string; name: string }[] {
  const names = new Intl.DisplayNames(shown.locale, { type: "language" });
  const languages = contentLanguages.map(({ code, name }) => {
    const own = names.of(code) ?? name;
    return { code, name: own.charAt(0).toUpperCase() + own.slice(1) }; // Each stands alone in a list.
  });
  return [{ code: "", name: t("language.content.system") }, ...languages];
}

function use(code: Locale): Promise<void> {
  chosen = code;
  localStorage.setItem(kLocale, code);
  return show(code);
}

async function show(code: Locale) {
  const texts = await files[`./languages/${code}.json`]!();
  if (code !== chosen) return; // Another language was chosen meanwhile.
  shown = { locale: code, texts };
  document.documentElement.lang = code;
  document.documentElement.dir = "ltr";
}

function useContent(code: string) {
  content = code;
  localStorage.setItem(kContentLanguage, code);
}

// The choice holds in this window also when it cannot be saved.
async function save(key: string, value: string) {
  await call("save_setting", { key, value }).catch(() => {});
}

async function read(key: string): Promise<string | null | undefined> {
  return call("get_setting", { key }).catch(() => undefined);
}
