// The form of a table of texts: each key with its languages side by side. Only English must be there.
import type { Locale } from "./locales.ts";

export type Text = { en: string } & Partial<Record<Locale, string>>;
export type Texts = Record<string, Text>;
