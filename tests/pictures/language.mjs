// The texts of one language, as the built pages load them. "brackets" is a language for tests alone: each text stands in
// ⟦brackets⟧, and what is filled into it stands outside. So whatever else can be read there didn't come from the tables
// (foreign_words.mjs). It takes the place of Chinese, whose dates and lists have no Latin letters.
import { readdirSync } from "node:fs";
import { runnerImport } from "vite";

const kAssets = new URL("../../build/ui/assets/", import.meta.url);

export async function loadLanguage(name) {
  if (name !== "brackets") return languageOf(name, ...(await read(name)));
  const [, english] = await read("en");
  const [file] = await read("zh-CN");
  const texts = Object.entries(english).map(([key, text]) => [key, inBrackets(text)]);
  return languageOf("zh-CN", file, Object.fromEntries(texts));
}

async function languageOf(locale, file, texts) {
  const { module } = await runnerImport("./ui/text/translate.ts");
  function text(key, parameters) {
    if (!(key in texts) && !(`${key}.other` in texts)) throw new Error(`There is no text "${key}"`);
    return module.translate({ locale, texts }, key, parameters);
  }
  return { locale, file, texts, text };
}

async function read(locale) {
  for (const file of readdirSync(kAssets).filter((name) => new RegExp(`^${locale}-.{8}\\.js$`).test(name))) {
    const texts = (await import(new URL(file, kAssets))).default;
    if ("toast.close" in texts) return [file, texts]; // The words of wishes have files of the same name.
  }
  throw new Error(`The pages don't speak "${locale}"`);
}

const inBrackets = (text) => `⟦${text.replace(/\{\w+\}[.。]?/g, "⟧$&⟦")}⟧`;
