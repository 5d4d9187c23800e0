import { readFileSync, readdirSync } from "node:fs";
import { basename } from "node:path";
import { expect, test } from "vitest";

const kLanguages = "docs/languages";

const codeIn = (guide: string) =>
  readFileSync(guide, "utf8")
    .match(/```[^]*?```|`[^`\n]+`/g)!
    .sort();

const guides = readdirSync(kLanguages, { recursive: true, encoding: "utf8" }).filter((path) =>
  path.endsWith(".md"),
);

test.each(guides)("%s gives the same commands as the English guide", (guide) => {
  expect(codeIn(`${kLanguages}/${guide}`)).toEqual(codeIn(`docs/${basename(guide)}`));
});
