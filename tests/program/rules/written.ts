// Conditions and actions that a person could write, each with what they mean by it.
import { basename, dirname, extname, join } from "node:path/posix";
import type { Dice } from "../walk/dice";

export interface File {
  path: string; // In the folder. A rule sees it where the file lay before that rule.
  size: number;
  time: Date;
}
export type Condition = { written: object; holds: (file: File) => boolean };

export interface Action {
  written: { actionType: string; params: Record<string, string> };
  folder?: (file: File) => string;
  name?: (name: string, file: File) => string; // The same name when it finds nothing.
}

const kSizes = [10, 1024, 1536, 2048];
const kDays = ["2023-12-31", "2024-05-31", "2024-06-01", "2024-06-09"];
const kNames =
  "Invoice 7.pdf|invoice 7 (1).PDF|report.pdf|report (1).pdf|report (2).pdf|IMG_1.jpg|IMG_2.png|a.tar.gz|b.gz|notes|Old|Été, 2024.txt|Smith, John.docx";
const kFolders = [".", ".", "sub", "sub/Done"];

export function makeFiles(dice: Dice): File[] {
  const files = new Map<string, File>();
  for (let count = 3 + Math.floor(dice.roll() * 8); count > 0; --count) {
    const path = join(dice.pick(kFolders), dice.pick(kNames.split("|")));
    files.set(path, { path, size: dice.pick(kSizes), time: new Date(`${dice.pick(kDays)}T12:00`) });
  }
  return [...files.values()].sort((one, other) => (one.path < other.path ? -1 : 1));
}

// --- Conditions ---

const some = <Item>(dice: Dice, items: readonly Item[]) =>
  dice.roll() < 0.5 ? [dice.pick(items)] : [dice.pick(items), dice.pick(items)];
const oneOrList = <Item>(dice: Dice, items: Item[]) =>
  items.length === 1 && dice.roll() < 0.7 ? items[0] : items;

const kRelations: Record<string, (text: string, part: string) => boolean> = {
  equals: (text, part) => text === part,
  contains: (text, part) => text.includes(part),
  starts_with: (text, part) => text.startsWith(part),
  ends_with: (text, part) => text.endsWith(part),
  matches_wildcard: (text, part) => text.includes(part),
  regex: (text, part) => text.includes(part),
};

function textCondition(dice: Dice): Condition {
  const [field, valueOf] = dice.pick([
    ["file.name", (file: File) => basename(file.path)],
    ["file.stem", ({ path }: File) => basename(path, extname(path))],
  ] as const);
  const comparator = dice.pick(Object.keys(kRelations));
  const words = some(dice, ["invoice", "Report", "img_", "john", "2", "report.pdf", "notes", "été, 2024"]);
  const spelled = words.map((word) => (comparator === "matches_wildcard" ? `*${word}*` : word));
  const isNot = (comparator === "equals" || comparator === "contains") && dice.roll() < 0.4;
  return {
    written: { field, comparator: (isNot ? "not_" : "") + comparator, value: oneOrList(dice, spelled) },
    holds: (file) => {
      const value = valueOf(file).toLowerCase();
      return words.some((word) => kRelations[comparator]!(value, word.toLowerCase())) !== isNot;
    },
  };
}

function extensionCondition(dice: Dice): Condition {
  const field = "file.extension";
  if (dice.roll() < 0.15) {
    const comparator = dice.pick(["exists", "not_exists"]);
    const holds = ({ path }: File) => (extname(path) !== "") === (comparator === "exists");
    return { written: { field, comparator, value: null }, holds };
  }
  const endings = some(dice, ["pdf", "jpg", "png", "gz", "tar.gz"]);
  const spelled = endings.map((end) => dice.pick([end, `.${end}`, `*.${end}`, `.${end.toUpperCase()}`]));
  const comparator = dice.pick(["equals", "not_equals", "in", "not_in"]);
  return {
    written: { field, comparator, value: dice.pick([oneOrList(dice, spelled), spelled.join(", ")]) },
    holds: ({ path }) =>
      endings.some((end) => path.toLowerCase().endsWith(`.${end}`)) !== comparator.startsWith("not"),
  };
}

const kOrders: Record<string, (one: number, other: number) => boolean> = {
  gt: (one, other) => one > other,
  gte: (one, other) => one >= other,
  lt: (one, other) => one < other,
  lte: (one, other) => one <= other,
  equals: (one, other) => one === other,
};

function sizeCondition(dice: Dice): Condition {
  const spell = (size: number) =>
    dice.pick([
      size,
      `${size}`,
      size.toLocaleString("en"),
      `${size / 1024} KB`,
      `${size / 1024}kb`.replace(".", ","),
    ]);
  const isBetween = dice.roll() < 0.2;
  const comparator = isBetween ? "between" : dice.pick(Object.keys(kOrders));
  const sizes = isBetween ? [dice.pick(kSizes), dice.pick(kSizes)] : some(dice, kSizes);
  return {
    written: {
      field: "file.size",
      comparator,
      value: isBetween ? sizes.map(spell) : oneOrList(dice, sizes.map(spell)),
    },
    holds: ({ size }) =>
      isBetween
        ? size >= Math.min(...sizes) && size <= Math.max(...sizes)
        : sizes.some((other) => kOrders[comparator]!(size, other)),
  };
}

// A year, a month or a day: "after" means from its beginning on, and "until" includes all of it.
const periodTest: Record<string, (day: string, period: string) => boolean> = {
  gt: (day, period) => day >= period,
  gte: (day, period) => day >= period,
  lt: (day, period) => day < period,
  lte: (day, period) => day < period || day.startsWith(period),
  equals: (day, period) => day.startsWith(period),
  in: (day, period) => day.startsWith(period),
};

const dayOf = ({ time }: File) =>
  [time.getFullYear(), time.getMonth() + 1, time.getDate()]
    .map((part) => `${part}`.padStart(2, "0"))
    .join("-");

function dateCondition(dice: Dice): Condition {
  const periods = some(dice, ["2023", "2024", "2024-05", "2024-06", "2024-06-01", "2024-06-09"]);
  const comparator = dice.pick(Object.keys(periodTest));
  const isNot = comparator === "equals" && dice.roll() < 0.5;
  const spelled = periods.map((period) => dice.pick([period, period.replaceAll("-", "/")]));
  return {
    written: {
      field: "file.modified",
      comparator: (isNot ? "not_" : "") + comparator,
      value: dice.pick([oneOrList(dice, spelled), spelled.join(", ")]),
    },
    holds: (file) => periods.some((period) => periodTest[comparator]!(dayOf(file), period)) !== isNot,
  };
}

function datePartCondition(dice: Dice): Condition {
  const [part, place] = dice.pick([
    ["year", 0],
    ["month", 1],
    ["day", 2],
  ] as const);
  const values = some(
    dice,
    [
      [2023, 2024],
      [5, 6, 12],
      [1, 9, 31],
    ][place]!,
  );
  const isNot = dice.roll() < 0.3;
  const spelled = values.map((value) => dice.pick([value, `${value}`, `${value}`.padStart(2, "0")]));
  return {
    written: {
      field: `file.modified.${part}`,
      comparator: isNot ? "not_equals" : "equals",
      value: dice.pick([oneOrList(dice, spelled), spelled.join(",")]),
    },
    holds: (file) => values.includes(Number(dayOf(file).split("-")[place])) !== isNot,
  };
}

const kKinds = [
  textCondition,
  textCondition,
  extensionCondition,
  sizeCondition,
  dateCondition,
  datePartCondition,
];

function makeCondition(dice: Dice, kinds = kKinds): Condition {
  const { written, holds } = dice.pick(kinds)(dice);
  if (dice.roll() < 0.85) return { written, holds };
  return { written: { ...written, negate: true }, holds: (file) => !holds(file) };
}

export function makeGroup(dice: Dice, kinds = kKinds, depth = 0): Condition {
  const conditions = Array.from({ length: 1 + Math.floor(dice.roll() * 2) }, () =>
    makeCondition(dice, kinds),
  );
  const children = depth < 2 && dice.roll() < 0.25 ? [makeGroup(dice, kinds, depth + 1)] : [];
  const all = [...conditions, ...children];
  const operator = dice.pick(["ALL", "ANY", "ANY", "NONE"]);
  return {
    written: {
      operator,
      conditions: conditions.map(({ written }) => written),
      children: children.map(({ written }) => written),
    },
    holds: (file) => {
      const held = all.filter(({ holds }) => holds(file)).length;
      return operator === "ALL" ? held === all.length : held > 0 === (operator === "ANY");
    },
  };
}

// --- Actions ---

const move = (destination: string, folder: (file: File) => string): Action => ({
  written: { actionType: "MOVE", params: { destination } },
  folder,
});
const rename = (params: Record<string, string>, stem: (old: string, file: File) => string): Action => ({
  written: { actionType: "RENAME", params },
  name: (name, file) => stem(basename(name, extname(name)), file) + extname(name),
});

// "./Done" in a folder that is called so means that folder.
const beside = (file: File, name: string) =>
  basename(dirname(file.path)).toLowerCase() === name.toLowerCase()
    ? dirname(file.path)
    : join(dirname(file.path), name);

export const kMoves = [
  move("Old", () => "Old"),
  move("All/2024", () => "All/2024"),
  move("./Done", (file) => beside(file, "Done")),
  move("./Done/{file.modified.month}", (file) => join(dirname(file.path), "Done", dayOf(file).slice(5, 7))),
  move("{path.applied}/{file.extension|None}", ({ path }) => extname(path).slice(1).toLowerCase() || "None"),
  move("By name/{file.stem}", ({ path }) => `By name/${basename(path, extname(path))}`),
];
export const kRenames = [
  rename({ pattern: "{file.stem} v2" }, (stem) => `${stem} v2`),
  rename({ pattern: "{file.modified.year} {file.stem}" }, (stem, file) => {
    const year = `${dayOf(file).slice(0, 4)} `;
    return stem.startsWith(year) ? stem : year + stem; // It has it already.
  }),
  rename({ pattern: "{file.stem} ({file.size})" }, (stem, { size }) =>
    stem.endsWith(` (${size})`) ? stem : `${stem} (${size})`,
  ),
  rename({ find: " \\(\\d\\)$", replace: "" }, (stem) => stem.replace(/ \(\d\)$/, "")),
  rename({ find: "[A-Z]+_", replace: "Photo " }, (stem) => stem.replace(/[A-Z]+_/g, "Photo ")),
];
