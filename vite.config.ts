import { mkdirSync, writeFileSync } from "node:fs";
import { svelte } from "@sveltejs/vite-plugin-svelte";
import { defineConfig, type Plugin } from "vite";
import { gaps } from "./ui/text/tables.ts";

// A text without English fails the build; what is shown in English for want of a translation is listed.
function checkTexts(): Plugin {
  return {
    name: "check-texts",
    apply: "build",
    buildStart() {
      const found = gaps();
      const nameless = found.filter(({ missing }) => missing.includes("en")).map(({ key }) => key);
      if (nameless.length) this.error(`No English text for ${nameless.join(", ")}`);
      mkdirSync("build", { recursive: true });
      const list = found.map(({ key, missing }) => `${key}: ${missing.join(" ")}\n`).join("");
      writeFileSync("build/untranslated.txt", list);
      if (list) this.info(`Texts not in every language: ${found.length}, see build/untranslated.txt`);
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
