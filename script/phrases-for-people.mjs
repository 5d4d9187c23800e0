// Gives the phrases of one room the sentences for people that ui/text/ownWords.ts has for them:
//
//   script/build quorva-host && node script/phrases-for-people.mjs duplicates && script/format
//   git stash -- ui tests && script/build quorva-host && build/bin/quorva-host --types > types
//   git stash pop && mv types ui/generated/commands.ts    # The pages are built only with the new texts.
//
// It rewrites the declarations, moves the translations, and takes away the texts that nobody needs any more. Run it
// again after a conflict. `… fixed` prints the code and the fixed text of each phrase: the same before and after.
import { execFileSync } from "node:child_process";
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { runnerImport } from "vite";

const read = (path) => readFileSync(path, "utf8");
const filesIn = (folder, ending) =>
  readdirSync(folder, { recursive: true })
    .map((path) => `${folder}/${path}`)
    .filter((path) => ending.test(path));
const withoutPlural = (key) => key.replace(/\.(one|other)$/, "");

function fixedTexts() {
  const types = execFileSync("build/bin/quorva-host", ["--types"], { encoding: "utf8", maxBuffer: 1e8 });
  const lines = types.slice(types.indexOf("export const phrases")).split("\n");
  const texts = lines.flatMap((line, i) => {
    const [, code, text] = /^ {2}"([\w.]+)": (.*),$/.exec(line) ?? [];
    const [, fixed] = /^ {2}\/\/ Fixed: (.*)$/.exec(lines[i - 1] ?? "") ?? [];
    return code ? [`${withoutPlural(code)} ${fixed ?? text}`] : [];
  });
  return [...new Set(texts)].sort();
}

async function rewrite(room) {
  const load = async (path) => (await runnerImport(path)).module;
  const { englishTexts } = await load("./ui/text/tables.ts");
  const { phrases } = await load("./ui/generated/commands.ts");
  const { kOwnWords } = await load("./ui/text/ownWords.ts");
  const core = Object.fromEntries(Object.entries(phrases).map(([key, text]) => [`core.${key}`, text]));
  const english = { ...core, ...englishTexts() };
  const inForms = (key, texts) =>
    key in texts ? [texts[key]] : [texts[`${key}.one`], texts[`${key}.other`]];

  const moved = new Map(); // The pages' own key of each code.
  for (const path of filesIn(`src/${room}`, /\.(h|cpp)$/)) {
    const source = read(path);
    const literal = String.raw`"(?:[^"\\]|\\.)*"\s*`;
    const declaration = new RegExp(
      String.raw`"([\w.]+)",\s*((?:${literal})+(?:,\s*(?:${literal})+)?)(?=\})`,
      "g",
    );
    const rewritten = source.replace(declaration, (whole, code, fixed) => {
      const own = kOwnWords[code];
      if (!own) return whole;
      moved.set(code, own);
      const texts = inForms(own, english).map((text) => JSON.stringify(text));
      return `"${code}", ${texts.join(", ")}, Fixed(${fixed.trim().replace(/"\s*"/g, "")})`;
    });
    if (rewritten !== source) writeFileSync(path, rewritten);
  }

  const rows = read("ui/text/ownWords.ts").replace(/^ {2}"([\w.]+)":\s*"[\w.]+",\n/gm, (row, code) =>
    moved.has(code) ? "" : row,
  );
  writeFileSync("ui/text/ownWords.ts", rows);

  // Pages that say the same themselves name the phrase.
  const successors = new Map([...moved].map(([code, own]) => [own, `core.${code}`]));
  for (const path of ["ui", "tests/ui"].flatMap((folder) => filesIn(folder, /\.(ts|svelte)$/))) {
    if (/^ui\/(text\/(tables|ownWords)|generated)/.test(path)) continue;
    const source = read(path);
    const renamed = source.replace(/"([\w.]+)"/g, (quoted, key) =>
      successors.has(key) && !key.startsWith("core.") ? `"${successors.get(key)}"` : quoted,
    );
    if (renamed !== source) writeFileSync(path, renamed);
  }

  const isOver = (key) => successors.has(key) && !key.startsWith("core.") && !rows.includes(`"${key}"`);
  for (const path of filesIn("ui/text/languages", /\.json$/)) {
    const texts = JSON.parse(read(path));
    const added = [...moved].flatMap(([code, own]) =>
      ["", ".one", ".other"]
        .filter((form) => own + form in texts)
        .map((form) => [`core.${code}${form}`, texts[own + form]]),
    );
    if (!added.length) continue;
    const entries = Object.entries(texts).filter(([key]) => !isOver(withoutPlural(key)));
    const first = entries.findIndex(([key]) => key.startsWith("core."));
    const others = entries.filter(([key]) => !key.startsWith("core."));
    const ofCore = entries.filter(([key]) => key.startsWith("core.")).concat(added);
    ofCore.sort(([one], [other]) => (one < other ? -1 : 1));
    others.splice(first, 0, ...ofCore);
    writeFileSync(path, JSON.stringify(Object.fromEntries(others), null, 2) + "\n");
  }
  for (const own of [...successors.keys()].filter(isOver)) {
    const [name, ...rest] = own.split(".");
    const key = rest.join("\\.");
    const entry = new RegExp(
      String.raw`^ {2}(?:${key}|"${key}(?:\.one|\.other)?"):\s*"(?:[^"\\]|\\.)*",\n`,
      "gm",
    );
    for (const path of filesIn("ui/text/tables", new RegExp(`/${name}\\w*\\.ts$`)))
      writeFileSync(path, read(path).replace(entry, ""));
  }
}

const [what] = process.argv.slice(2);
if (what === "fixed") console.log(fixedTexts().join("\n"));
else await rewrite(what);
