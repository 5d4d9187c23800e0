import { expect, test, vi } from "vitest";
import { contentLanguageNameOf, resolveLocale, type Locale } from "../../../ui/text/form/locales";
import { allTexts, gaps, type TextKey } from "../../../ui/text/tables";
import { translate, type Parameters } from "../../../ui/text/translate";

test.for([
  ["zh-Hant-HK", "zh-TW"],
  ["zh-HK", "zh-TW"],
  ["zh-tw", "zh-TW"],
  ["zh", "zh-CN"],
  ["zh-SG", "zh-CN"],
  ["de-AT", "de"],
  ["EN-us", "en"],
  ["pt-BR", "en"],
  ["", "en"],
  [null, "en"],
] as const)("a system in %j gets pages in %s", ([tag, locale]) => {
  expect(resolveLocale(tag)).toBe(locale);
});

test.for([
  ["fr", "de-DE", "French"],
  ["", "ja-JP", "Japanese"],
  ["", "uk-UA", "English"],
  ["xx", "ko", "Korean"],
] as const)("folder names for the choice %j on a system in %s are %s", ([code, system, name]) => {
  expect(contentLanguageNameOf(code, system)).toBe(name);
});

test.for<[Locale, string, Parameters | undefined, string]>([
  ["en", "common.itemsSelected", { count: 1 }, "1 item selected"],
  ["en", "common.itemsSelected", { count: 1234 }, "1,234 items selected"],
  ["de", "common.itemsSelected", { count: 1500 }, "1.500 Elemente ausgewählt"],
  ["fr", "common.itemsSelected", { count: 0 }, "0 élément sélectionné"],
  ["ko", "common.itemsSelected", { count: 1 }, "1개 항목 선택됨"],
  ["en", "common.itemsSelected", { count: Infinity }, "Infinity items selected"],
  ["en", "common.itemsSelected", { count: "3" }, "common.itemsSelected"],
  ["en", "toast.dismissAll", { count: 3 }, "Dismiss all (3)"],
  ["en", "toast.dismissAll", { total: 3 }, "Dismiss all ({count})"],
  ["en", "toast.dismissAll", undefined, "Dismiss all ({count})"],
  ["es", "nowhere.at.all", undefined, "nowhere.at.all"],
])("in %s, %s with %j reads %j", ([locale, key, parameters, text]) => {
  expect(translate(locale, key as TextKey, parameters)).toBe(text);
});

test("a text that is not translated yet is shown in English", async () => {
  vi.resetModules();
  vi.doMock("../../../ui/text/tables/misc", () => ({
    default: { "helpBadge.label": { en: "What is this?" } },
  }));
  const { translate } = await import("../../../ui/text/translate");
  expect(translate("ko", "misc.helpBadge.label")).toBe("What is this?");
});

test("texts that lack a language are listed", () => {
  expect(
    gaps([
      ["a.whole", { en: "a", "zh-CN": "a", "zh-TW": "a", ko: "a", de: "a", es: "a", fr: "a" }],
      ["a.german", { en: "a", "zh-CN": "a", "zh-TW": "a", ko: "a", es: "a", fr: "a" }],
      ["a.english", { en: "", "zh-CN": "a", "zh-TW": "a", ko: "a", de: "a", es: "a", fr: "a" }],
    ]),
  ).toEqual([
    { key: "a.german", missing: ["de"] },
    { key: "a.english", missing: ["en"] },
  ]);
});

test("every translation has the placeholders of its English text", () => {
  for (const [key, text] of allTexts()) {
    // "One file" needs no number.
    const pattern = key.endsWith(".one") ? /\{(?!count\})\w+\}/g : /\{\w+\}/g;
    const placeholders = (text: string) => text.match(pattern)?.sort() ?? [];
    for (const [locale, translated] of Object.entries(text)) {
      expect(placeholders(translated), `${key} in ${locale}`).toEqual(placeholders(text.en));
    }
  }
});
