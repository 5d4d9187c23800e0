// Looks a text up in one language and fills in its parameters.
import type { Locale } from "./form/locales";
import { findText, type TextKey } from "./tables";

export type Parameters = Record<string, string | number>;

// A parameter `count` that is a number picks the plural form, and is shown with the language's digit grouping.
export function translate(locale: Locale, key: TextKey, parameters?: Parameters): string {
  const count = parameters?.["count"];
  if (typeof count === "number") {
    const category = new Intl.PluralRules(locale).select(count);
    const plural = lookUp(locale, `${key}.${category}`) ?? lookUp(locale, `${key}.other`);
    if (plural !== undefined) return fillIn(plural, { ...parameters, count: formatNumber(locale, count) });
  }
  return fillIn(lookUp(locale, key) ?? key, parameters);
}

export function formatNumber(locale: Locale, value: number): string {
  return Number.isFinite(value) ? new Intl.NumberFormat(locale).format(value) : String(value);
}

function lookUp(locale: Locale, key: string): string | undefined {
  const text = findText(key);
  return text?.[locale] ?? text?.en;
}

function fillIn(text: string, parameters: Parameters = {}): string {
  return text.replace(/\{(\w+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(parameters, name) ? String(parameters[name]) : placeholder,
  );
}
