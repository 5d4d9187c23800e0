// Only what no type check tells: a promise that nobody waits for hides its failure.
import svelteParser from "svelte-eslint-parser";
import { parser, plugin } from "typescript-eslint";

const parserOptions = { parser, projectService: true, extraFileExtensions: [".svelte"] };

export default [
  { ignores: ["ui/generated"] },
  {
    files: ["**/*.ts", "**/*.svelte"],
    languageOptions: { parser, parserOptions },
    plugins: { "@typescript-eslint": plugin },
    rules: { "@typescript-eslint/no-floating-promises": "error" },
  },
  { files: ["**/*.svelte"], languageOptions: { parser: svelteParser } },
];
