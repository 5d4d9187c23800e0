// Replies of models that keep a form of their own, also when they are asked once more to write them as asked. Each says
// plainly where its files go, but the names on the way there stand in several places: above the files, beside them, or
// over their list; and beside them stands what nobody had asked for. What is read only half way mixes up the papers of
// several people.
//
//   node tests/cases/own_forms.mjs 7 100
//
// answers the replies of the seeds 7 to 106, to one after another of the wishes in wishes.json: { seed, wish, files, text }.
// A file without a folder stays.
import { readFileSync } from "node:fs";
import { pathToFileURL } from "node:url";
import { chanceOf } from "./mixed_replies.mjs";

const wishes = JSON.parse(readFileSync(new URL("wishes.json", import.meta.url), "utf8"));
export const wishOf = (seed) => wishes[seed % wishes.length];

const groups = (rows, keyOf) => {
  const found = new Map();
  for (const row of rows) found.set(keyOf(row), [...(found.get(keyOf(row)) ?? []), row]);
  return [...found];
};

// About those of its wish's files that were asked about.
export function inOwnForm(seed, isAsked = () => true) {
  const { words, files: all } = wishOf(seed);
  const files = all.filter(({ file }) => isAsked(file));
  const chance = chanceOf(seed);
  const choose = (...values) => values[Math.floor(chance() * values.length)];
  const above = choose(0, 1, 2, 9); // So many levels are keys above the files,
  const over = choose(0, 0, 1, 2); // and so many titles of lists. The others stand beside each file.
  const isJoined = choose(false, false, true);
  const folderKey = choose("folder", "path", words.levels[0]);
  const titleOf = choose("level", "level", "name");
  const listKey = choose(words.all, words.file, "files");
  const fileKey = choose(words.file, words.file, words.file, "file", "name", "document");
  const wrapper = choose(words.all, "plan", "", "");
  const [hasNumbers, hasFact, hasReason, isByFile] = [0.5, 0.35, 0.35, 0.25].map((share) => chance() < share);
  const said = (text) => (hasNumbers && /^\d+$/.test(text) ? Number(text) : text);

  const rows = files
    .filter(({ folder }) => folder)
    .map(({ file, folder, fact }) => ({ file, names: isJoined ? [folder] : folder.split("/"), fact }));
  const keyOf = (level) => (isJoined ? folderKey : words.levels[Math.min(level, words.levels.length - 1)]);
  const tell = ({ names, fact }, level) => ({
    ...Object.fromEntries(names.slice(level).map((name, n) => [keyOf(level + n), said(name)])),
    ...(hasFact ? { [words.fact]: fact } : {}),
    ...(hasReason ? { reason: "It fits." } : {}),
  });
  const below = (rows, level) => {
    const goesOn = rows.some(({ names }) => names.length > level);
    const parts = groups(rows, ({ names }) => names[level] ?? words.all);
    if (goesOn && level < above)
      return Object.fromEntries(parts.map(([name, part]) => [name, below(part, level + 1)]));
    if (goesOn && level < above + over)
      return parts.map(([name, part]) => ({
        [titleOf === "name" ? "name" : keyOf(level)]: said(name),
        [listKey]: below(part, level + 1),
      }));
    if (!goesOn && !hasFact && !hasReason) return rows.map(({ file }) => file);
    if (isByFile) return Object.fromEntries(rows.map((row) => [row.file, tell(row, level)]));
    return rows.map((row) => ({ [fileKey]: row.file, ...tell(row, level) }));
  };

  const plan = below(rows, 0);
  const left = files.filter(({ folder }) => !folder).map(({ file }) => file);
  const staying = choose(
    { [words.stays]: left },
    { [words.stays]: left.map((file) => ({ [fileKey]: file })) },
    { [words.stays]: Object.fromEntries(left.map((file) => [file, true])) },
    Object.fromEntries(left.map((file) => [file, words.stays])),
    {},
  );
  const isWrapped = wrapper || Array.isArray(plan);
  return JSON.stringify({
    ...(isWrapped ? { [wrapper || words.all]: plan } : plan),
    ...(left.length ? staying : {}),
  });
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) {
  const [first, count] = process.argv.slice(2).map(Number);
  const seeds = Array.from({ length: count }, (_, n) => first + n);
  const answers = seeds.map((seed) => {
    const { wish, files } = wishOf(seed);
    return { seed, wish, files: files.map(({ file, folder }) => ({ file, folder })), text: inOwnForm(seed) };
  });
  console.log(JSON.stringify(answers));
}
