import { svelte } from "@sveltejs/vite-plugin-svelte";
import { defineConfig } from "vite";
import { guides } from "./ui/pages/guide/vitePlugin.ts";
import { texts } from "./ui/text/vitePlugin.ts";

export default defineConfig({
  root: "ui",
  plugins: [texts(), guides(), svelte({ configFile: "../svelte.config.js" })],
  build: {
    outDir: "../build/ui",
    emptyOutDir: true,
    target: "es2023",
    license: { fileName: "licenses.md" }, // Of the packages whose code the pages hold.
  },
});
