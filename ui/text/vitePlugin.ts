// Makes the texts of each language for the pages. Where a translation is missing it shows English, so that tests and
// pictures run meanwhile, but a build fails, and lists what is missing in build/missing_texts.json. So it does where an
// English text has changed since it was translated; there the list has the old translation, too.
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import type { Plugin } from "vite";
import { changed, faults, missing, unused } from "./form/check.ts";
import { englishTexts, kServicePages, servicePageTexts } from "./tables.ts";

const kLanguages = "ui/text/languages";
const kTranslatedFrom = "ui/text/translatedFrom.json";
const kList = "build/missing_texts.json";

const read = (path: string) => readFileSync(path, "utf8");

export function texts(): Plugin {
  const ofWindows = englishTexts();
  const english = { ...ofWindows, ...servicePageTexts() };
  return {
    name: "texts",
    load: {
      filter: { id: /\/ui\/text\/languages\/[\w-]+\.json$/ },
      handler: (path) => {
        const texts = Object.entries({ ...ofWindows, ...JSON.parse(read(path)) });
        return JSON.stringify(Object.fromEntries(texts.filter(([key]) => !key.startsWith(kServicePages))));
      },
    },
    buildStart() {
      if (this.environment.mode !== "build") return;
      for (const key of unused(ofWindows, sources())) this.warn(`No page shows ${key}`);

      const files = readdirSync(kLanguages).filter((file) => file.endsWith(".json") && file !== "en.json");
      const languages = files.map((file) => ({
        file,
        translated: JSON.parse(read(`${kLanguages}/${file}`)),
      }));
      const found = languages.flatMap(({ file, translated }) =>
        faults(english, translated).map((fault) => `${file}: ${fault}`),
      );
      if (found.length) this.error(`Faults in translations:\n${found.join("\n")}`);

      const outdated = Object.entries(changed(english, JSON.parse(read(kTranslatedFrom))));
      const gaps = languages.map(({ file, translated }) => {
        const before = outdated
          .filter(([key]) => key in translated)
          .map(([key, text]) => [key, { english: text, before: translated[key] }]);
        return [file, { ...missing(english, translated), ...Object.fromEntries(before) }] as const;
      });
      mkdirSync("build", { recursive: true });
      writeFileSync(kList, JSON.stringify(Object.fromEntries(gaps), null, 2));
      const lacking = gaps.filter(([, texts]) => Object.keys(texts).length);
      const counts = lacking.map(([file, texts]) => `${file} lacks ${Object.keys(texts).length} texts`);
      if (counts.length) this.error(`Not all is translated, see ${kList}:\n${counts.join("\n")}`);
    },
  };
}

// All code of the pages but the tables themselves.
function sources(): string {
  const paths = readdirSync("ui", { recursive: true, encoding: "utf8" });
  const code = paths.filter(
    (path) => /\.(ts|svelte)$/.test(path) && !/^(text\/tables|generated)\//.test(path),
  );
  return code.map((path) => read(`ui/${path}`)).join("\n");
}
