import { expect, test } from "vitest";
import type { Locale } from "../../../ui/text/form/locales";
import { setLocale } from "../../../ui/text/language.svelte";
import { nameOrder } from "../../../ui/text/nameOrder";
import { startCore } from "../core";

test.each([
  ["zh-CN", ["1月", "2月", "11月", "电费", "会议", "租赁"]], // dian, hui, zu
  ["de", ["Ärger", "Woche 2", "Woche 10", "Zeugnis"]],
] as [Locale, string[]][])("in %s, names stand as people look for them", async (language, names) => {
  startCore({ save_setting: () => null });
  await setLocale(language);
  expect(names.toReversed().sort(nameOrder())).toEqual(names);
});
