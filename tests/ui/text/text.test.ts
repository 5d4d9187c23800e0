import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { changed, faults, hashOf, missing, unused } from "../../../ui/text/form/check";
import { contentLanguageNameOf, resolveLocale, type Locale } from "../../../ui/text/form/locales";
import { englishTexts, kServicePages, servicePageTexts, type TextKey } from "../../../ui/text/tables";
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

test.for<[string, string, string, Locale?]>([
  ["fr", "de-DE", "French"],
  ["", "ja-JP", "Japanese"],
  ["", "uk-UA", "English"],
  ["xx", "ko", "Korean"],
  ["", "zh-TW", "Chinese (Traditional)"],
  ["", "zh-Hant-HK", "Chinese (Traditional)"],
  ["", "zh-TW", "Chinese", "zh-CN"],
  ["zh", "en-US", "Chinese"],
  ["zh", "en-US", "Chinese (Traditional)", "zh-TW"],
  ["ja", "zh-TW", "Japanese", "zh-TW"],
])("folder names for the choice %j on a system in %s are %s", ([code, system, name, pages = "en"]) => {
  expect(contentLanguageNameOf(code, system, pages)).toBe(name);
});

test.for<[Locale, string, Parameters | undefined, string]>([
  ["en", "common.itemsSelected", { count: 1 }, "1 item selected"],
  ["en", "common.itemsSelected", { count: 1234 }, "1,234 items selected"],
  ["de", "common.itemsSelected", { count: 1500 }, "1.500 Elemente ausgewählt"],
  ["fr", "common.itemsSelected", { count: 0 }, "0 élément sélectionné"],
  ["ko", "common.itemsSelected", { count: 1 }, "항목 1개 선택됨"],
  ["en", "common.itemsSelected", { count: Infinity }, "Infinity items selected"],
  ["en", "common.itemsSelected", { count: "3" }, "common.itemsSelected"],
  ["en", "toast.dismissAll", { count: 3 }, "Dismiss all (3)"],
  ["en", "toast.dismissAll", { total: 3 }, "Dismiss all ({count})"],
  ["en", "toast.dismissAll", undefined, "Dismiss all ({count})"],
  ["es", "nowhere.at.all", undefined, "nowhere.at.all"],
  ["es", "atWork.stopFailed", { error: "Lleno" }, "No se pudo detener. Lleno."],
  ["es", "atWork.stopFailed", { error: "Dice: «No.»" }, "No se pudo detener. Dice: «No.»"],
  [
    "fr",
    "atWork.stopFailed",
    { error: "Il dit : « Non. »" },
    "Impossible d’arrêter l’opération. Il dit : « Non. »",
  ],
])("in %s, %s with %j reads %j", async ([locale, key, parameters, text]) => {
  const { default: texts } = await import(`../../../ui/text/languages/${locale}.json`);
  expect(translate({ locale, texts }, key as TextKey, parameters)).toBe(text);
});

test("what is wrong with a translation is told, and what it lacks", () => {
  const english = { "a.b": "{name} in {folder}", "a.c.one": "one file", "a.c.other": "{count} files" };
  const korean = { "a.b": "{folder}의 {name}", "a.c.one": "파일 {count}개", "a.c.other": "파일 {count}개" };
  expect(faults(english, korean)).toEqual([]);
  expect(missing(english, korean)).toEqual({});
  const german = { "a.b": "{name}", "a.c.one": "", "a.old": "Alt" };
  expect(faults(english, german)).toEqual([
    "a.b has other placeholders than the English text",
    "a.c.one is empty",
    "a.old has no English text",
  ]);
  expect(missing(english, german)).toEqual({ "a.c.other": "{count} files" });
});

test("an English text that has changed since it was translated is told", () => {
  const translatedFrom = { "a.b": hashOf("Undo"), "a.c": hashOf("Apply") };
  expect(changed({ "a.b": "Undo", "a.c": "Apply plan" }, translatedFrom)).toEqual({ "a.c": "Apply plan" });
});

// Else nobody would be told when its English text changes. script/translated adds it.
test("of each text is known from which English one it was translated", () => {
  const translatedFrom = JSON.parse(readFileSync("ui/text/translatedFrom.json", "utf8"));
  const keys = Object.keys({ ...englishTexts(), ...servicePageTexts() });
  expect(keys.filter((key) => !(key in translatedFrom))).toEqual([]);
});

test("texts that no page shows are found", () => {
  const english = { "a.shown": "", "a.many.one": "", "a.state.busy": "", "a.forgotten": "", "core.gone": "" };
  expect(unused(english, 't("a.shown"), t("a.many", { count }), t(`a.state.${state}`)')).toEqual([
    "a.forgotten",
  ]);
});

test("each text of the service's pages is shown on one", () => {
  const read = (ending: RegExp) =>
    readdirSync("service", { recursive: true, encoding: "utf8" })
      .filter((path) => ending.test(path))
      .map((path) => readFileSync(`service/${path}`, "utf8"))
      .join("\n");
  const [pages, code] = [read(/\.html$/), read(/\.(cpp|h)$/)];
  // Code names a text as "back.connected", or as the "allDone" in "message.allDone.title".
  const isShown = (key: string) =>
    pages.includes(` ${key}}}`) || [key, key.split(".")[1]].some((name) => code.includes(`"${name}"`));
  const keys = Object.keys(servicePageTexts()).map((key) => key.slice(kServicePages.length));
  expect(keys.filter((key) => !isShown(key))).toEqual([]);
});

// Else a line could begin with one of them.
test("French signs have no-break spaces", () => {
  const texts: Record<string, string> = JSON.parse(readFileSync("ui/text/languages/fr.json", "utf8"));
  expect(Object.entries(texts).filter(([, text]) => / [:;!?»%]|« /.test(text))).toEqual([]);
});
