// Looks a text up in one language and fills in its parameters.
import type { Locale } from "./form/locales";
import type { TextKey } from "./tables";

export type Parameters = Record<string, string | number>;

export interface Language {
  locale: Locale;
  texts: Record<string, string>;
}

// A parameter `count` that is a number picks the plural form, and is shown with the language's digit grouping.
export function translate({ locale, texts }: Language, key: TextKey, parameters?: Parameters): string {
  const count = parameters?.["count"];
  if (typeof count === "number") {
    const category = new Intl.PluralRules(locale).select(count);
    const plural = texts[`${key}.${category}`] ?? texts[`${key}.other`];
    if (plural !== undefined) return fillIn(plural, { ...parameters, count: formatNumber(locale, count) });
  }
  return fillIn(texts[key] ?? key, parameters);
}

export function formatNumber(locale: Locale, value: number, decimals?: number): string {
  if (!Number.isFinite(value)) return String(value);
  const digits = { minimumFractionDigits: decimals, maximumFractionDigits: decimals };
  return new Intl.NumberFormat(locale, digits).format(value);
}

function fillIn(text: string, parameters: Parameters = {}): string {
  return text.replace(/\{(\w+)\}([.。]?)/g, (placeholder, name: string, stop: string) => {
    if (!Object.hasOwn(parameters, name)) return placeholder;
    const value = String(parameters[name]);
    // A whole sentence brings its own, also one that is quoted.
    return /[.。!?！？…][\s"”“»」]*$/.test(value) ? value : value + stop;
  });
}
