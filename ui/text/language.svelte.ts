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
  resolveLocale,
  type Locale,
} from "./form/locales";
import type { TextKey } from "./tables";
import { formatNumber, translate, type Parameters } from "./translate";

const kLocale = "quorva_ui_locale";
const kContentLanguage = "quorva_content_language";

const stored = localStorage.getItem(kLocale);
let current = $state<Locale>(isLocale(stored) ? stored : resolveLocale(navigator.language));
let content = $state(localStorage.getItem(kContentLanguage) ?? "");
tellDocument();

// Another window of the program changed it.
addEventListener("storage", ({ key, newValue }) => {
  if (key === kLocale && isLocale(newValue)) use(newValue);
  if (key === kContentLanguage && newValue !== null) useContent(newValue);
});

export const locale = {
  get current(): Locale {
    return current;
  },
};

export const contentLanguage = {
  get current(): string {
    return content;
  },
};

export function t(key: TextKey, parameters?: Parameters): string {
  return translate(current, key, parameters);
}

// "12,000", with the digit grouping of the language.
export function number(value: number): string {
  return formatNumber(current, value);
}

export async function setLocale(code: Locale): Promise<void> {
  use(code);
  await save("ui_locale", code);
}

export async function setContentLanguage(code: string): Promise<void> {
  useContent(code);
  await save("content_language", code);
}

export async function syncLocaleFromSettings(): Promise<void> {
  const before = current;
  const saved = await read("ui_locale");
  if (saved === undefined || current !== before) return; // Unreadable, or the user was faster.
  if (saved === null) await save("ui_locale", current);
  else use(resolveLocale(saved));
}

export async function syncContentLanguageFromSettings(): Promise<void> {
  const before = content;
  const saved = await read("content_language");
  if (typeof saved === "string" && content === before) useContent(saved);
}

// The English name of the content language, as the core takes it.
export function contentLanguageName(): string {
  return contentLanguageNameOf(content, navigator.language);
}

// What the settings offer, named in the language of the pages.
export function contentLanguageOptions(): { code: string; name: string }[] {
  const names = new Intl.DisplayNames(current, { type: "language" });
  const languages = contentLanguages.map(({ code, name }) => ({ code, name: names.of(code) ?? name }));
  return [{ code: "", name: t("language.content.system") }, ...languages];
}

function use(code: Locale) {
  current = code;
  localStorage.setItem(kLocale, code);
  tellDocument();
}

function useContent(code: string) {
  content = code;
  localStorage.setItem(kContentLanguage, code);
}

function tellDocument() {
  document.documentElement.lang = current;
  document.documentElement.dir = "ltr";
}

// The choice holds in this window also when it cannot be saved.
async function save(key: string, value: string) {
  await call("save_setting", { key, value }).catch(() => {});
}

async function read(key: string): Promise<string | null | undefined> {
  return call("get_setting", { key }).catch(() => undefined);
}
