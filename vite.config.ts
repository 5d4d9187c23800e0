import { readdirSync, readFileSync } from "node:fs";
import { svelte } from "@sveltejs/vite-plugin-svelte";
import { defineConfig, type Plugin } from "vite";
import { faults, unused } from "./ui/text/form/check.ts";
import { englishTexts } from "./ui/text/tables.ts";

// Every language must have every text. Texts that no page shows are listed.
function checkTexts(): Plugin {
  const texts = englishTexts();
  const read = (path: string) => readFileSync(`ui/${path}`, "utf8");
  return {
    name: "check-texts",
    apply: "build",
    buildStart() {
      const paths = readdirSync("ui", { recursive: true, encoding: "utf8" });
      const pages = paths.filter((path) => /\.(ts|svelte)$/.test(path) && !path.startsWith("text/tables/"));
      for (const key of unused(texts, pages.map(read).join("\n"))) this.warn(`No page shows ${key}`);

      const languages = paths.filter((path) => path.startsWith("text/languages/") && path.endsWith(".json"));
      const found = languages.flatMap((path) =>
        faults(texts, JSON.parse(read(path))).map((fault) => `${path}: ${fault}`),
      );
      if (found.length) this.error(`Faults in translations:\n${found.join("\n")}`);
    },
  };
}

export default defineConfig({
  root: "ui",
  plugins: [checkTexts(), svelte({ configFile: "../svelte.config.js" })],
  build: {
    outDir: "../build/ui",
    emptyOutDir: true,
    target: "es2023",
    license: { fileName: "licenses.md" }, // Of the packages whose code the pages hold.
  },
});
