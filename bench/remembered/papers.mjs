// What people keep, written into a folder: papers, everyday notes, and monthly bills in many forms. And queries for one
// of them, made by rule from a seed, so that the right answer is known.
//
//   const papers = writePapers(folder);
//   const { rule, query, path, reply } = queryOf(papers, seed); // Nothing when another paper would answer it as well.
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";

// How many queries must find their paper first: of all, and by each rule.
export const kLeast = 0.9;
export const kLeastOfRule = 0.75;

const kNotes = 40; // In each language.
const kBills = 16; // Of each kind, a month each.

// For each language: who sends bills, and what stands in them.
const kBillsOf = {
  en: [["Phone", "Electricity"], "Bill of {date}. Amount due: ${amount}."],
  de: [["Telefon", "Strom"], "Rechnung vom {date}. Betrag: {amount} EUR."],
  es: [["Teléfono", "Agua"], "Factura del {date}. Importe: {amount} euros."],
  fr: [["Téléphone", "Gaz"], "Facture du {date}. Montant : {amount} euros."],
  ko: [["전화요금", "전기요금"], "{date} 청구서. 금액 {amount}"],
  "zh-CN": [["电话费", "电费"], "{date}账单。金额{amount}"],
  "zh-TW": [["電話費", "電費"], "{date}帳單。金額{amount}"],
};

export const linesOf = (name) =>
  readFileSync(new URL(`${name}.txt`, import.meta.url), "utf8")
    .split("\n")
    .filter((line) => line && !line.startsWith("#"));

// Mulberry32: neighbouring seeds give unlike numbers.
function dice(seed) {
  let state = seed;
  const roll = (count) => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) % count;
  };
  return { roll, pick: (list) => list[roll(list.length)] };
}

// --- The folder ---

export function writePapers(folder) {
  const papers = [];
  const write = (path, text, more = {}) => {
    mkdirSync(dirname(`${folder}/${path}`), { recursive: true });
    writeFileSync(`${folder}/${path}`, text);
    papers.push({ path, text, language: path.split("/")[0], plain: plain(`${path}\n${text}`), ...more });
  };
  for (const file of linesOf("files").join("\n").split(/^= /m).slice(1)) {
    const end = file.indexOf("\n");
    write(file.slice(0, end), file.slice(end + 1));
  }
  const { roll, pick } = dice(1);
  for (const line of linesOf("notes")) {
    const [language, ...sentences] = line.split("|");
    for (let note = 1; note <= kNotes; ++note)
      write(`${language}/notes/${note}.txt`, Array.from({ length: 6 }, () => pick(sentences)).join("\n"), {
        isNote: true,
      });
  }
  for (const [language, [kinds, sentence]] of Object.entries(kBillsOf)) {
    for (const [place, kind] of kinds.entries()) {
      for (let month = 0; month < kBills; ++month) {
        const date = new Date(Date.UTC(2022, 3 * place + month, 1 + roll(28)));
        const written = pick(daysIn(language, date).filter((form) => place || !form.includes("/")));
        const amount = numbersIn(language, 10 + roll(2_000) + roll(100) / 100)[0];
        const text = sentence.replace("{amount}", amount);
        // The first kind has its date in the name, the second in the text.
        const name = place ? `${kind} ${1000 + roll(9000)}` : `${kind} ${written}`;
        write(`${language}/bills/${name}.txt`, text.replace("{date}", place ? written : ""), {
          bill: { kind, date, written },
        });
      }
    }
  }
  return papers;
}

const plain = (text) => text.normalize("NFKD").replace(/\p{M}/gu, "").normalize("NFC").toLowerCase();

// A day as people write it there, and everywhere.
function daysIn(language, date) {
  const as = (options) => new Intl.DateTimeFormat(language, { timeZone: "UTC", ...options }).format(date);
  const iso = date.toISOString().slice(0, 10);
  const forms = [
    as({ day: "2-digit", month: "2-digit", year: "numeric" }),
    as({ day: "numeric", month: "numeric", year: "numeric" }),
    as({ dateStyle: "long" }),
    as({ day: "numeric", month: "short", year: "numeric" }),
    iso,
    iso.replaceAll("-", ""),
  ];
  return [...new Set(forms)];
}
function monthsIn(language, date) {
  const as = (month) =>
    new Intl.DateTimeFormat(language, { timeZone: "UTC", month, year: "numeric" }).format(date);
  return [as("long"), as("short"), as("2-digit"), date.toISOString().slice(0, 7)];
}

// The first as it is written there, the others as people also type it.
function numbersIn(language, number) {
  const [whole, cents] = number.toFixed(2).split(".");
  const group = (sign) => whole.replace(/\B(?=(\d{3})+$)/g, sign);
  const forms = [`${group(",")}.${cents}`, `${group(".")},${cents}`, `${group(" ")},${cents}`];
  const own = { de: 1, es: 1, fr: 2 }[language] ?? 0;
  return [forms[own], ...forms, `${whole}.${cents}`, `${whole},${cents}`];
}

// --- The queries ---

const nameOf = ({ path }) => path.slice(path.lastIndexOf("/") + 1, -".txt".length);
const isGapless = ({ language }) => /ko|zh/.test(language);
const longWords = (text, least = 5) =>
  (text.match(/\p{Lu}?\p{Ll}+|\p{Lo}+/gu) ?? []).filter((word) => [...word].length >= least);
const segments = new Map(
  ["zh-CN", "zh-TW"].map((language) => [language, new Intl.Segmenter(language, { granularity: "word" })]),
);

// Words of a language without gaps. A Korean one without what may follow it.
function gaplessWords({ language }, text) {
  const found =
    language === "ko"
      ? (text.match(/[가-힣]+/g) ?? []).map((word) =>
          word.replace(/(?<=..)(은|는|이|가|을|를|과|와|의|에|로)$/, ""),
        )
      : [...segments.get(language).segment(text)].map(({ segment }) => segment);
  return found.filter((word) => /^[가-힣\p{Script=Han}]{2,6}$/u.test(word));
}

// Singular for plural or the other way round, as far as a rule can tell. Nothing for other words.
function otherForm(language, word) {
  const to = {
    en: [
      [/([^aeiou])y$/, "$1ies"],
      [/([^s])s$/, "$1"],
      [/(ch|sh|x|s)$/, "$1es"],
      [/$/, "s"],
    ],
    de: [
      [/(ung|heit|keit|schaft)$/, "$1en"],
      [/(ung|heit|keit|schaft)en$/, "$1"],
      [/e$/, "en"],
    ],
    es: [
      [/ión$/, "iones"],
      [/([aeo])s$/, "$1"],
      [/([aeo])$/, "$1s"],
      [/([lrd])$/, "$1es"],
    ],
    fr: [
      [/([^sxu])s$/, "$1"],
      [/([^sxz])$/, "$1s"],
    ],
  }[language]?.find(([ending]) => ending.test(word));
  return to && word.replace(...to);
}

const wordsOf = (paper, text = `${nameOf(paper)} ${paper.text}`) =>
  isGapless(paper) ? gaplessWords(paper, text) : longWords(text);
const kAskedOfModel = "what only the model knows";

// Each answers what is typed, and its parts: no other paper has all of them. `known` are the words that the model names.
const kRules = {
  "a part of a name"(paper, { roll, pick }) {
    const word = pick(longWords(nameOf(paper), isGapless(paper) ? 4 : 7));
    if (!word || paper.bill) return;
    const letters = [...word];
    const length = Math.max(isGapless(paper) ? 2 : 4, Math.ceil(letters.length * 0.6));
    const begin = roll(letters.length - length + 1);
    const typed = letters.slice(begin, begin + length).join("");
    return { typed, parts: [typed] };
  },
  "two distant words"(paper, { pick }) {
    const find = (text) => pick(wordsOf(paper, text));
    const half = paper.text.indexOf(isGapless(paper) ? "" : " ", paper.text.length / 2);
    const words = [find(paper.text.slice(half)), find(`${nameOf(paper)} ${paper.text.slice(0, half)}`)];
    if (words.every(Boolean) && words[0] !== words[1] && !paper.bill)
      return { typed: words.join(" "), parts: words };
  },
  "another form of a word"(paper, { pick }) {
    const words = wordsOf(paper).filter((word) => otherForm(paper.language, word));
    const [word, other] = [pick(words), pick(words)];
    if (!word || paper.bill) return;
    const stem = (text) => plain([...text].slice(0, -2).join(""));
    const typed = [otherForm(paper.language, word), ...(stem(word) === stem(other) ? [] : [other])];
    return { typed: typed.join(" ").toLowerCase(), parts: [stem(word), stem(other)] };
  },
  "an amount in other signs"(paper, { pick }) {
    const written = paper.text.match(/(?<![\d.])\d{1,3}(?:[., ]?\d{3})*[.,]\d{2}(?!\.?\d)/)?.[0];
    if (!written) return;
    const number = Number(written.replace(/\D/g, "")) / 100;
    const forms = numbersIn(paper.language, number);
    return { typed: pick(forms.filter((form) => form !== written)), parts: [written] };
  },
  "a date in another form"({ bill, language }, { roll, pick }, papers) {
    if (!bill) return;
    const { kind, date, written } = bill;
    const bills = papers.filter((paper) => paper.bill && paper.bill !== bill);
    if (roll(2)) {
      const alike = (name) => plain(name).slice(0, 5); // "Telefon" also finds "Teléfono".
      const monthOf = (day) => day.toISOString().slice(0, 7);
      const isThen = (other) => alike(other.kind) === alike(kind) && monthOf(other.date) === monthOf(date);
      if (bills.some((other) => isThen(other.bill))) return;
      return { typed: `${kind} ${pick(monthsIn(language, date))}`, parts: [] };
    }
    const swapped = (day) =>
      [day.getUTCFullYear(), ...[day.getUTCMonth() + 1, day.getUTCDate()].sort()].join();
    if (bills.some((other) => swapped(other.bill.date) === swapped(date))) return;
    return { typed: pick(daysIn(language, date).filter((form) => form !== written)), parts: [] };
  },
  "Chinese and Korean without gaps"(paper, { roll, pick }) {
    if (!isGapless(paper) || paper.bill) return;
    const words = [pick(gaplessWords(paper, nameOf(paper))), pick(gaplessWords(paper, paper.text))];
    if (!words.every(Boolean) || words[0].includes(words[1]) || words[1].includes(words[0])) return;
    if (roll(2)) words.reverse();
    const between = paper.language === "ko" || roll(2) ? "" : "的";
    return { typed: words.join(between), parts: words };
  },
  "a word with its article"(paper, { pick }) {
    if (paper.language !== "fr" || paper.bill) return;
    const words = wordsOf(paper).filter((word) => /^[aeiouéèêâîôœ]/i.test(word));
    const word = pick(words)?.toLowerCase();
    if (word) return { typed: `${pick(["l", "d", "qu"])}${pick(["'", "’"])}${word}`, parts: [word] };
  },
  // The model says one thing in many words. Another paper has some of them, one in its name.
  "synonyms that another paper is called"(paper, own, papers) {
    const made = kRules["two distant words"](paper, own);
    if (!made) return;
    const [same, more] = own.roll(2) ? made.parts : made.parts.toReversed();
    const wrong = papers.filter((other) => other !== paper && !other.isNote && !other.bill);
    const alike = wrong.filter((other) => other.plain.includes(plain(same)));
    const other = own.pick(alike.length ? alike : wrong);
    const synonyms = [nameOf(other), other.text, other.text].map((text) => own.pick(wordsOf(other, text)));
    return { ...made, said: own.roll(2) ? [more, ...synonyms] : [more, [same, ...synonyms].join("|")] };
  },
  // One typed word stands in another paper by chance, the other one nowhere.
  [kAskedOfModel](paper, { roll, pick }, papers) {
    const chance = pick(wordsOf(pick(papers.filter((other) => other !== paper && !other.isNote))));
    const words = [...new Set(wordsOf(paper))];
    const known = words.splice(roll(Math.max(1, words.length - 2)), 3);
    if (!chance || paper.bill || known.length < 3 || paper.plain.includes(plain(chance))) return;
    return { typed: `${chance} ${pick(["vorblim", "quostrel", "zwandip"])}`, parts: known, known };
  },
};
const kRuleNames = Object.keys(kRules);

// What a sloppy model makes of the query: it knows words of the right paper, repeats what was typed, adds common words,
// and often fills in every field.
function replyFor(paper, { typed, known, said }, { roll, pick }, papers) {
  const note = pick(papers.filter(({ isNote, language }) => isNote && language === paper.language));
  const own = known ?? [pick(wordsOf(paper)), pick(wordsOf(paper))];
  const text = said ?? [...own, ...typed.split(" "), pick(wordsOf(note)), pick(wordsOf(note))];
  const empty = {
    space: "",
    modifiedAfter: "",
    contentDateBefore: null,
    minSizeBytes: 0,
    hasLocation: false,
  };
  return JSON.stringify(roll(2) ? { text } : { text, entities: [], ext: [], mediaType: "text", ...empty });
}

function queryOf(papers, seed) {
  const own = dice(seed);
  const rule = kRuleNames[seed % kRuleNames.length];
  const paper = own.pick(papers.filter(({ isNote }) => !isNote));
  const made = kRules[rule](paper, own, papers);
  if (!made) return;
  const parts = made.parts.map(plain);
  const answers = (other) => parts.length && parts.every((part) => other.plain.includes(part));
  if (papers.some((other) => other !== paper && answers(other))) return;
  const isForModel = rule === kAskedOfModel;
  return { rule, isForModel, query: made.typed, path: paper.path, reply: replyFor(paper, made, own, papers) };
}

// As many as there shall be, by rule in turn. `seed` tells how to repeat one.
export function queriesFrom(papers, first, count) {
  const queries = [];
  const wanted = count / kRuleNames.length;
  const made = new Map();
  for (let seed = first; queries.length < count; ++seed) {
    const query = queryOf(papers, seed);
    const known = made.get(query?.rule) ?? 0;
    if (!query || known >= wanted) continue;
    made.set(query.rule, known + 1);
    queries.push({ ...query, seed });
  }
  return queries;
}
