import { beforeEach, expect, test, vi } from "vitest";
import { startCore } from "../core";

type Settings = Record<string, string>;

beforeEach(() => {
  vi.resetModules();
  localStorage.clear();
  vi.spyOn(navigator, "language", "get").mockReturnValue("fr-CH");
});

async function startWith(settings: Settings) {
  startCore({
    get_setting: ({ key }: { key: string }) => settings[key],
    save_setting: ({ key, value }: { key: string; value: string }) => void (settings[key] = value),
  });
  const language = await import("../../../ui/text/language.svelte");
  await language.firstLanguage;
  return language;
}

test("the first start speaks the language of the system and remembers it", async () => {
  const settings: Settings = {};
  const language = await startWith(settings);
  expect(language.t("confirm.defaultCancel")).toBe("Annuler");
  expect(document.documentElement.lang).toBe("fr");

  await language.syncLocaleFromSettings();
  expect(settings).toEqual({ ui_locale: "fr" });
});

test("pages whose language can't be loaded speak English", async () => {
  vi.doMock("../../../ui/text/languages/fr.json", () => Promise.reject(new Error("No such file")));
  const language = await startWith({});
  vi.doUnmock("../../../ui/text/languages/fr.json");
  expect([language.t("confirm.defaultCancel"), language.locale.current]).toEqual(["Cancel", "en"]);
  expect(document.documentElement.lang).toBe("en");
});

test("a choice in the settings wins over what the window remembers", async () => {
  localStorage.setItem("quorva_ui_locale", "es");
  const language = await startWith({ ui_locale: "de-DE", content_language: "" });
  expect(language.locale.current).toBe("es");

  await language.syncLocaleFromSettings();
  expect(language.locale.current).toBe("de");
  expect(localStorage.getItem("quorva_ui_locale")).toBe("de");
  expect(document.documentElement.lang).toBe("de");
});

test("who chooses a language while the settings are being read keeps it", async () => {
  const language = await startWith({ ui_locale: "de" });
  const synced = language.syncLocaleFromSettings();
  await language.setLocale("ko");
  await synced;
  expect(language.locale.current).toBe("ko");
});

test("languages can be chosen while nothing can be saved", async () => {
  startCore({});
  const language = await import("../../../ui/text/language.svelte");
  await language.setLocale("zh-TW");
  await language.setContentLanguage("ja");
  await language.syncLocaleFromSettings();
  await language.syncContentLanguageFromSettings();
  expect(language.t("confirm.defaultCancel")).toBe("取消");
  expect(language.contentLanguageName()).toBe("Japanese");
});

test("all windows follow the choice made in one", async () => {
  const language = await startWith({});
  const change = { key: "quorva_ui_locale", newValue: "de" };
  window.dispatchEvent(new StorageEvent("storage", change));
  await vi.waitFor(() => expect(language.t("confirm.defaultCancel")).toBe("Abbrechen"));
  expect(document.documentElement.lang).toBe("de");
});

test.each([
  ["en", "a, b and c", "a and 3 more"],
  ["de", "a, b und c", "a und 3 weitere"],
  ["zh-CN", "a、b 和 c", "a 和另外 3 个"],
])("in %s, a list reads %s", async (ui_locale, whole, cut) => {
  localStorage.setItem("quorva_ui_locale", ui_locale);
  const { list } = await startWith({ ui_locale });
  expect([list(["a", "", "b", false, "c"]), list(["a"], 4)]).toEqual([whole, cut]);
  if (ui_locale === "zh-CN") expect(list(["照片和信", "税务"])).toBe("照片和信和税务");
});
