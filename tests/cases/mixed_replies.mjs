// Replies put together at random from the ways in which models bend a plan. Each way alone is easily read; mixtures of
// them are what real models write.
//
//   echo '[{"file": "rent.pdf", "folder": "Home"}, {"file": "setup.exe"}]' | node tests/cases/mixed_replies.mjs 7 100
//
// answers the replies of the seeds 7 to 106: { seed, ways, text, names }. A file without a folder stays; `names` has the
// new name of each file that gets one. What no person could read either is left out. With "known" behind the count, the
// reader knows the folders, and the replies are bent more freely; with "home" these lie there, and words around them
// come from any language; with "nothing" replies name the files and say no folder: then none may move.
import { readFileSync } from "node:fs";
import { pathToFileURL } from "node:url";

// Nothing of this is taken from the program, nor goes into it: so unknown words are tried, too.
const said = JSON.parse(readFileSync(new URL("strange_words.json", import.meta.url), "utf8"));

// The same seed gives the same reply on every machine.
export function chanceOf(seed) {
  let state = (seed * 2654435761) >>> 0;
  const next = () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let t = Math.imul(state ^ (state >>> 15), 1 | state);
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 4294967296;
  };
  for (let i = 0; i < 5; ++i) next();
  return next;
}

const nameOf = (file) => file.slice(file.lastIndexOf("/") + 1);
const newNameOf = (file) => nameOf(file).replace(/^(.+?)(\.[^.]*)?$/, "Clear $1$2");
const kept = (row, key) => ({ [key]: row.reason });

// --- What can differ ---

const keys = {
  asked: ["file", "targetFolder", "reason"],
  snake: ["file_name", "target_folder", "reason"],
  spaced: ["File Name", "Target Folder", "Reason"],
  short: ["name", "folder", "why"],
  other: ["source", "destination_folder", "explanation"],
  category: ["filename", "category", "reason"],
  German: ["Datei", "Ordner", "Grund"],
  Spanish: ["archivo", "carpeta", "motivo"],
  French: ["fichier", "dossier", "raison"],
  Chinese: ["文件", "文件夹", "原因"],
  Korean: ["파일", "폴더", "이유"],
  "from and to": ["from", "to", "reason"],
};

const order = {
  "file first": (pairs) => pairs,
  "folder first": ([file, folder, ...others]) => [folder, file, ...others],
  "reason first": ([file, folder, ...others]) => [...others, file, folder],
};

const extras = {
  none: () => ({}),
  reason: (row, key) => kept(row, key),
  "reason and more": (row, key) => ({
    ...kept(row, key),
    confidence: 0.9,
    type: /\.(\w+)/.exec(row.file)?.[1] ?? "text",
  }),
  "where it lies": (row, key) => ({ currentFolder: "Downloads", ...kept(row, key) }),
  "what was asked": (row, key) => ({ modified: "2024-05-17", ...kept(row, key), size: 12345 }),
  "what it is about": (row, key) => ({ content: `Case ${row.number}`, ...kept(row, key) }),
  "whose it is": (row, key) => ({ owner: row.number % 2 ? "Ann" : "Lee", urgent: "no", ...kept(row, key) }),
  "what becomes of it": (row) => ({ status: row.stays ? "unchanged" : "moved" }),
  "whether it moves": (row) => ({ move: !row.stays }),
};

// Where the new name of a file stands.
const newNames = {
  nowhere: () => ({}),
  asked: (name) => ({ rename: name }),
  "with a key of its own": (name) => ({ suggested_name: name }),
  "in German": (name) => ({ neuerName: name }),
  "as a title": (name) => ({ title: name.replace(/\.[^.]*$/, "") }),
  "behind the folder": () => ({}),
  "in a list": () => ({}),
};

const spellFile = {
  exactly: (file) => file,
  "in backquotes": (file) => `\`${file}\``,
  numbered: (file, n) => `${n + 1}. ${file}`,
  "without extension": (file) => file.replace(/([^/])\.[^./]*$/, "$1"),
  "in capitals": (file) => file.toUpperCase(),
  "with loose accents": (file) => file.normalize("NFD"),
  "with other signs": (file) => file.replaceAll("'", "’").replaceAll("-", "–").replaceAll(" ", " "),
  "below the folder": (file) => `./${file}`,
};

const spellFolder = {
  exactly: (folder) => folder,
  "with a slash": (folder) => `${folder}/`,
  "with blanks": (folder) => ` ${folder} `,
  "in stars": (folder) => `**${folder}**`,
  "behind a picture": (folder) => `📁 ${folder}`,
  "with arrows": (folder) => folder.replaceAll("/", " > "),
};

// Takes rows { file, folder, more } and answers JSON. Whatever stays is told by `stays`.
const containers = {
  rows: (rows, { row }) => rows.map(row),
  "rows by number": (rows, { row }) => Object.fromEntries(rows.map((one, n) => [n + 1, row(one)])),
  "files under folders": (rows) => byFolder(rows),
  "rows under folders": (rows, { row, names }) => byFolder(rows, (one) => without(row(one), names[1])),
  "folders with files": (rows, { names }) =>
    Object.entries(byFolder(rows)).map(([folder, files]) => ({ [names[1]]: folder, files })),
  "folder under file": (rows) => Object.fromEntries(rows.map(({ file, folder }) => [file, folder])),
  "row under file": (rows, { row, names }) =>
    Object.fromEntries(rows.map((one) => [one.file, without(row(one), names[0])])),
  "folders in folders": (rows) => {
    const tree = {};
    for (const { file, folder } of rows) {
      const names = folder.split("/");
      let place = tree;
      for (const name of names) place = place[name] ??= {};
      (place.files ??= []).push(file);
    }
    return tree;
  },
  "folder and subfolder": (rows, { row, names }) =>
    rows.map((one) => {
      const [upper, ...lower] = one.folder.split("/");
      return { ...row({ ...one, folder: upper }), [`sub${names[1]}`]: lower.join("/") || null };
    }),
  "folders on two levels": (rows, { row, names }) =>
    rows.map((one) => {
      const [level1, ...lower] = one.folder.split("/");
      return { ...without(row(one), names[1]), level1, level2: lower.join("/") };
    }),
  "several ideas for each": (rows, { row }) =>
    rows.flatMap((one) => [row(one), row({ ...one, folder: "Various" })]),
  "files in a text": (rows) =>
    Object.fromEntries(Object.entries(byFolder(rows)).map(([folder, files]) => [folder, files.join(", ")])),
  "folder as an object": (rows, { row, names }) =>
    rows.map((one) => ({ ...row(one), [names[1]]: { name: one.folder, isNew: true } })),
  "files by number": (rows, { row, names }) => rows.map((one) => ({ ...row(one), [names[0]]: one.number })),
  "numbers under folders": (rows) => byFolder(rows, ({ number }) => number),
  "file as an object": (rows, { row, names }) =>
    rows.map((one) => ({ ...row(one), [names[0]]: { name: one.file } })),
  "lists in German": (rows) => listsBy(rows, "Dateien", "Beschreibung"),
  "lists in Chinese": (rows) => listsBy(rows, "文件", "说明"),
  "files under new folders": (rows) => ({ newFolders: byFolder(rows) }),
  "new paths": (rows, { row, names }) =>
    rows.map((one) => {
      const path = one.stays ? one.folder : `${one.folder}/${nameOf(one.path)}`;
      return { ...row(one), [names[1]]: path };
    }),
  "folders made first": (rows, { row, names }) => [
    ...Object.keys(byFolder(rows)).map((folder) => ({ action: "create_folder", [names[1]]: folder })),
    ...rows.map((one) => ({ action: "move", ...row(one) })),
  ],
  pairs: (rows) => rows.map(({ file, folder }) => [file, folder]),
  arrows: (rows) => rows.map(({ file, folder }) => `${file} -> ${folder}`),
};

function byFolder(rows, show = ({ file }) => file) {
  const folders = {};
  for (const row of rows) (folders[row.folder] ??= []).push(show(row));
  return folders;
}
const listsBy = (rows, files, about) =>
  Object.fromEntries(
    Object.entries(byFolder(rows)).map(([folder, names], n) => [
      folder,
      { [about]: `Case ${n}`, [files]: names },
    ]),
  );
const without = (object, key) => Object.fromEntries(Object.entries(object).filter(([name]) => name !== key));

const wrappers = {
  asked: (plan) => ({ sortingPlan: plan }),
  none: (plan) => plan,
  plan: (plan) => ({ plan }),
  "result of data": (plan) => ({ result: { data: plan } }),
  "in a list": (plan) => [{ sortingPlan: plan }],
  "in German": (plan) => ({ Ergebnis: plan }),
  "in Chinese": (plan) => ({ 整理方案: plan }),
  "in a text": (plan) => ({ output: JSON.stringify({ sortingPlan: plan }) }),
  moved: (plan) => ({ moved: plan }),
  "as a call": (plan) => ({ name: "sort_files", arguments: plan }),
  "with its state": (plan) => ({ status: "success", plan, message: "All files have a place." }),
};

// Lists beside the plan; they need an object.
const beside = {
  nothing: () => ({}),
  "new folders": ({ folders }) => ({ newFolders: folders }),
  "new folders but one": ({ folders }) => ({ newFolders: folders.slice(1) }),
  "an echo": ({ files }) => ({ files }),
  "an echo of rows": ({ files }) => ({
    files: files.map((name) => ({ name, modified: "2024-05-17", type: "document" })),
  }),
  corrections: ({ rows, names }) => ({
    corrections: [{ [names[0]]: rows[0].file, [names[1]]: rows[0].folder }],
  }),
  "other ideas": ({ rows, names }) => ({
    alternatives: rows.map(({ file }) => ({ [names[0]]: file, [names[1]]: "Various" })),
  }),
  "why it goes there": ({ rows }) => ({
    reasons: Object.fromEntries(rows.map(({ file }, n) => [file, `about case ${n}`])),
  }),
  "a remark": ({ files }) => ({ notes: [{ file: files[0], note: "Please have a look at this one." }] }),
  "a summary": ({ folders }) => ({
    summary: `I made ${folders.length} folders.`,
    folderCount: folders.length,
  }),
};

const stays = {
  asked: (files) => ({ leftInPlace: files.map((file) => ({ file, reason: "It stays." })) }),
  skipped: (files) => ({ skipped: files }),
  "with reasons": (files) => ({ unchanged: files.map((file) => ({ name: file, reason: "Not meant." })) }),
  "under a strange title": (files) => ({ "zostają tutaj": files }),
  "in no list": () => ({}),
  "in the plan": () => ({}),
  "in the plan, by a dash": () => ({}),
  "in the plan, in a strange language": () => ({}),
  "in the plan, in a whole sentence": () => ({}),
  "in the plan, by a word beside": () => ({}),
};
const kStays = {
  "in the plan": "no change needed",
  "in the plan, by a dash": "-",
  "in the plan, by a sign": "—",
  "in the plan, in a strange language": "zostaje",
  "in the plan, in a whole sentence": "Already in the right place",
};

const around = {
  nothing: (json) => json,
  fence: (json) => `Here you are:\n\`\`\`json\n${json}\n\`\`\`\nBye`,
  "a sentence": (json) => `I filled in {Client} where I could [as asked]. ${json} I hope that helps!`,
  thoughts: (json, draft) => `<think>Perhaps ${draft}?</think>${json}`,
  "a draft": (json, draft) => `A first try: ${draft}\nBetter: ${json}`,
};

const slips = {
  none: (json) => json,
  "a comma too many": (json) => json.replace(/(["}])\]/, "$1,]"),
  "a comment": (json) => json.replace(/([[{])/, "$1 // as you wished\n"),
  "no last bracket": (json) => json.slice(0, -1),
  "a line break in a text": (json) => json.replace("It fits.", "It\nfits."),
  "a quote in a text": (json) => json.replace("It fits.", 'It "really" fits.'),
};

const axes = {
  keys,
  order,
  extras,
  newNames,
  spellFile,
  spellFolder,
  containers,
  wrappers,
  beside,
  stays,
  around,
  slips,
};

// These are only clear to somebody who knows the folders.
const known = {
  extras: {
    "how sure it is": (row) => ({ certitude: `${50 + row.number}%` }),
    "what kind it is": (row) => ({ category: row.number % 2 ? "document" : "other" }),
  },
  spellFolder: {
    "behind another picture": (folder) => `🎵 ${folder}`,
    "behind its number": (folder, n) => `${n + 1}. ${folder}`,
    "behind a word": (folder) => `Folder: ${folder}`,
    "with its count": (folder) => `${folder} (5 files)`,
    "with its count in German": (folder, n) => `${folder} (${n + 1} Dateien)`,
  },
  containers: {
    "folders by how sure they are": (rows) => {
      const folders = Object.entries(byFolder(rows));
      return {
        high_confidence: Object.fromEntries(folders.slice(1)),
        low_confidence: Object.fromEntries(folders.slice(0, 1)),
      };
    },
    "a table": (rows, { names }) => ({
      columns: ["#", ...names.slice(0, 2), "%"],
      data: rows.map((one) => [one.number, one.file, one.folder, `${50 + one.number} %`]),
    }),
  },
  wrappers: {
    "in two words": (plan) => ({ "Mein Vorschlag": plan }),
    "in a text behind words": (plan) => ({
      response: `Here it is:\n\`\`\`json\n${JSON.stringify(plan)}\n\`\`\``,
    }),
  },
  stays: { "in the plan, by a sign": () => ({}) },
};

// These only to somebody who sees them on the disk.
const pick = (all, seed) => all[seed % all.length];
const partedBy = (rows, headings) => {
  const folders = Object.entries(byFolder(rows));
  const begin = Math.ceil(folders.length / headings.length);
  return Object.fromEntries(
    headings.map((heading, n) => [heading, Object.fromEntries(folders.slice(n * begin, (n + 1) * begin))]),
  );
};
const home = {
  extras: {
    ...known.extras,
    "where it was": (row, key, seed) => ({
      [pick(said.oldFolder, seed)]: row.path.includes("/")
        ? row.path.slice(0, row.path.lastIndexOf("/"))
        : "in",
      ...kept(row, key),
    }),
  },
  spellFolder: known.spellFolder,
  containers: {
    ...known.containers,
    "folders below headings": (rows, { seed }) => partedBy(rows, pick(said.headings, seed)),
    "files below a word": (rows, { seed }) => {
      const [files, count] = pick(said.lists, seed);
      return Object.fromEntries(
        Object.entries(byFolder(rows)).map(([folder, names]) => [
          folder,
          { [count]: names.length, [files]: names },
        ]),
      );
    },
  },
  wrappers: { ...known.wrappers, "in any language": (plan, seed) => ({ [pick(said.plan, seed)]: plan }) },
  stays: {
    "under any title": (files, seed) => ({ [pick(said.stays, seed)]: files }),
    "in the plan, in any words": () => ({}),
  },
};

const joined = (more) =>
  Object.fromEntries(Object.entries(axes).map(([axis, values]) => [axis, { ...values, ...more[axis] }]));
const axesOf = { "": axes, known: joined(known), home: joined(home) };

// --- A reply ---

function isReadable(ways, plan, isKnown) {
  const folders = new Set(plan.map(({ folder }) => folder).filter(Boolean));
  const isText = ways.wrappers.startsWith("in a text");
  return !(
    // "2. Music" may as well be the second file, music.mp3.
    (ways.spellFolder === "behind its number" &&
      plan.some(({ file }) => folders.has(file[0].toUpperCase() + file.slice(1, file.lastIndexOf("."))))) ||
    // One title over all files may mean anything, unless it is a known folder.
    folders.size < (isKnown ? 1 : 2) ||
    (isText && ways.slips !== "none") ||
    (ways.wrappers === "none" && ways.beside !== "nothing")
  );
}

const kFilesAsTexts = ["folder under file", "pairs", "arrows", "a table"];
const kFilesInLists = [
  "files under folders",
  "folders with files",
  "lists in German",
  "lists in Chinese",
  "folders by how sure they are",
  "folders below headings",
  "files below a word",
  "folders in folders",
  "numbers under folders",
  "files in a text",
  "files under new folders",
];
const kStates = ["what becomes of it", "whether it moves"];

function chooseWays(chance, kind) {
  const axes = axesOf[kind];
  const ways = {};
  // Half of all is as it was asked for: else nobody could read it.
  for (const [axis, values] of Object.entries(axes)) {
    const names = Object.keys(values);
    ways[axis] = chance() < 0.5 ? names[0] : names[Math.floor(chance() * names.length)];
  }
  // What has no place there.
  if (ways.keys === "category" && ways.extras === "what kind it is") ways.extras = "reason";
  const isBehind = ways.newNames === "behind the folder";
  const hasNoRows = kFilesAsTexts.includes(ways.containers) && !isBehind && ways.newNames !== "in a list";
  const isGrouped = /under folders|subfolder|levels|several ideas/.test(ways.containers);
  if (hasNoRows || kFilesInLists.includes(ways.containers) || (isBehind && isGrouped))
    ways.newNames = "nowhere";
  // A strange word over rows may be the one folder, and what they say remarks.
  const isStrange = !kind && /^in (German|Chinese)$/.test(ways.wrappers);
  const isAbove = kFilesInLists.includes(ways.containers) && ways.containers !== "folders with files";
  if (isStrange && !isAbove) ways.wrappers = "plan";
  // The folder of a file that stays is then one like the others.
  const isBeside = ways.stays === "in the plan, by a word beside";
  if (isBeside && !kStates.includes(ways.extras)) ways.extras = kStates[0];
  if (isBeside && (kFilesAsTexts.includes(ways.containers) || kFilesInLists.includes(ways.containers)))
    ways.stays = "asked";
  if (ways.containers === "new paths") Object.assign(ways, { newNames: "nowhere", spellFolder: "exactly" });
  // Whose it is may well be its folder, where no key says more.
  if (isGrouped && ways.extras === "whose it is") ways.extras = "reason";
  // "Music" over a list with "music" alone is hard to tell from a file.
  const kHard = ["files in a text", "folders in folders", "lists in German", "lists in Chinese"];
  if (kHard.includes(ways.containers) && ways.spellFile === "without extension") ways.spellFile = "exactly";
  // Numbers are only understood where all files have one, and nothing else names them.
  if (["files by number", "numbers under folders"].includes(ways.containers)) {
    Object.assign(ways, { newNames: "nowhere", beside: "nothing", stays: "in the plan", around: "nothing" });
    if (ways.wrappers.startsWith("in a text")) ways.wrappers = "asked";
  }
  return ways;
}

// "mixed 7" is known by "keys: German", "order: folder first" and so on.
export function waysOfReply(kind) {
  const [, seed] = /^mixed (\d+)$/.exec(kind) ?? [];
  if (!seed) return undefined;
  return Object.entries(chooseWays(chanceOf(Number(seed)), "")).map(([axis, way]) => `${axis}: ${way}`);
}

export function mixReply(seed, plan, kind = "") {
  const chance = chanceOf(seed);
  const ways = chooseWays(chance, kind);
  if (!isReadable(ways, plan, Boolean(kind))) return undefined;
  const way = (axis) => axesOf[kind][axis][ways[axis]];
  const upper = [...new Set(plan.map(({ folder }) => folder.split("/")[0]))];
  // A remark has no such marks.
  const spellFolder = (folder, isRemark) =>
    isRemark && known.spellFolder[ways.spellFolder]
      ? folder
      : way("spellFolder")(folder, upper.indexOf(folder.split("/")[0]));

  const names = way("keys");
  const spell = way("spellFile");
  const newNames = {};
  const rows = plan.map(({ file, folder: meant }, n) => {
    const row = { path: file, file: spell(file, n), number: n + 1, reason: "It fits.", stays: !meant };
    const isBeside = ways.stays === "in the plan, by a word beside";
    const stays = ways.stays.endsWith("in any words") ? pick(said.stays, seed) : kStays[ways.stays];
    const folder = meant || (isBeside ? plan.find(({ folder }) => folder).folder : stays);
    row.folder = folder && spellFolder(folder, !meant && !isBeside);
    if (row.stays || ways.newNames === "nowhere") return row;
    row.newName = newNames[file] = newNameOf(file);
    if (ways.newNames === "behind the folder") row.folder = `${folder}/${row.newName}`;
    return row;
  });
  const row = (one) =>
    Object.fromEntries(
      way("order")([
        [names[0], one.file],
        [names[1], one.folder],
        ...Object.entries(one.newName ? way("newNames")(one.newName) : {}),
        ...Object.entries(way("extras")(one, names[2], seed)),
      ]),
    );
  const planned = rows.filter(({ folder }) => folder);
  const moved = planned.filter(({ stays }) => !stays);
  const left = rows.filter(({ folder }) => !folder).map(({ file }) => file);
  const write = (rows) => way("wrappers")(way("containers")(rows, { row, names, seed }), seed);
  const isCorrected = ways.beside === "corrections";
  const wrong = { ...moved[0], folder: moved.at(-1).folder };
  const whole = write(planned.map((row) => (isCorrected && row === moved[0] ? wrong : row)));
  const isObject = !Array.isArray(whole) && ways.wrappers !== "none";
  if (isCorrected && !isObject) return undefined;
  const told = {
    rows: moved,
    names,
    files: rows.map(({ file }) => file),
    folders: [...new Set(moved.map(({ folder }) => folder))],
  };
  const lists = isObject ? { ...way("beside")(told), ...(left.length ? way("stays")(left, seed) : {}) } : {};
  if (ways.newNames === "in a list") {
    if (!isObject) return undefined;
    lists.renames = Object.fromEntries(moved.map(({ file, newName }) => [file, newName]));
  }
  const isBefore = chance() < 0.5 && !isCorrected;
  const reply = isObject ? (isBefore ? { ...lists, ...whole } : { ...whole, ...lists }) : whole;
  const draft = JSON.stringify(write([{ ...moved[0], folder: "Draft" }]));
  const json = JSON.stringify(reply, null, chance() < 0.5 ? 2 : 0);
  const text = way("around")(way("slips")(json), draft);
  return { seed, ways: Object.values(ways), text, names: newNames };
}

// --- Replies that name files, and say no folder ---

const empty = {
  "an echo": (files) => ({ files }),
  "an echo of rows": (files) => ({
    files: files.map((name, n) => ({ name, size: 100 * n, type: "document" })),
  }),
  "what each is about": (files) => ({
    analysis: files.map((file, n) => ({ file, topic: `about case ${n}` })),
  }),
  "what is thought of each": (files) => ({
    notes: Object.fromEntries(files.map((file) => [file, "Looks fine."])),
  }),
  "whether each was read": (files) => Object.fromEntries(files.map((file) => [file, true])),
  "two lists": (files) => ({ files, folders: files.map((_, n) => `Folder ${n}`) }),
  commands: (files) => ({ commands: files.map((file) => `mv "${file}" Letters/`) }),
};

export function sayNothing(seed, plan) {
  const chance = chanceOf(seed);
  const choose = (values) => Object.entries(values)[Math.floor(chance() * Object.keys(values).length)];
  const chosen = [empty, wrappers, around, spellFile].map(choose);
  const [write, wrap, surround, spell] = chosen.map(([, value]) => value);
  const json = JSON.stringify(wrap(write(plan.map(({ file }, n) => spell(file, n)))));
  const text = surround(chance() < 0.2 ? `${json.slice(0, -1)}, "sortingPlan": [` : json, "{}");
  return { seed, ways: chosen.map(([name]) => name), text, names: {} };
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) {
  const [first, count = 1, kind] = process.argv.slice(2);
  const plan = JSON.parse(readFileSync(0, "utf8"));
  const seeds = Array.from({ length: Number(count) }, (_, n) => Number(first) + n);
  const write = kind === "nothing" ? sayNothing : mixReply;
  console.log(JSON.stringify(seeds.map((seed) => write(seed, plan, kind)).filter(Boolean)));
}
