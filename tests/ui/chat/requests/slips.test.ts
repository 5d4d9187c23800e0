import { beforeAll, expect, test } from "vitest";
import { loadWords, withoutSlips } from "../../../../ui/chat/requests/words";
import { locales, type Locale } from "../../../../ui/text/form/locales";

beforeAll(() => Promise.all(locales.map(({ code }) => loadWords(code))));

test.each<[Locale, string, string]>([
  ["en", "sort my downlods, seperate by type pls", "sort my downloads, separate by type pls"],
  ["en", "look for duplicaate docuemnts", "look for duplicate documents"],
  ["de", "Sortiere meine Dokumnete nach Jahren", "Sortiere meine dokumente nach Jahren"],
  ["fr", "Range mon buraeu", "Range mon bureau"],
  ["es", "¿Me puedes ayudar con mis desacrgas?", "¿Me puedes ayudar con mis descargas?"],
  ["es", "dnde esta el contrato", "dónde esta el contrato"],
  ["en", "wehre is my lease", "where is my lease"],
  ["en", "srot my desktop", "sort my desktop"],
  ["ko", "다운로두 폴더 정리해줘", "다운로드 폴더 정리해줘"],
  // Names, paths and what is in quotes stay.
  ["en", 'Put Kestrel into ~/Docuemnts/"seperate"', 'Put Kestrel into ~/Docuemnts/"seperate"'],
])("in %s, %j means %j", (language, typed, meant) => {
  expect(withoutSlips(typed, language)).toBe(meant);
});
