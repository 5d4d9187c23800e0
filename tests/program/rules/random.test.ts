// Rules and folders that chance puts together. What a preview says, what a run does and what is reckoned here must
// agree; a second run changes nothing, an edited rule begins anew, several rules come to an end, and an undo brings all
// home.
//
// A failure tells its seed and its rules:
//   SEED=7 RUNS=1 npm run test:rules
import { mkdirSync, readdirSync, renameSync, utimesSync, writeFileSync } from "node:fs";
import { basename, dirname, join, relative } from "node:path/posix";
import { expect, test } from "vitest";
import type { FileActionPreview } from "../../../ui/generated/commands";
import { makeHome, startQuorva, type Quorva } from "../quorva";
import { Dice } from "../walk/dice";
import { kMoves, kRenames, makeFiles, makeGroup } from "./written";
import type { Action, Condition, File } from "./written";

const { SEED = 1, RUNS = 25 } = process.env;
const seeds = Array.from({ length: Number(RUNS) }, (_, place) => Number(SEED) + place);

interface Rule {
  id: string;
  conditions: Condition;
  actions: Action[];
  stopOnMatch: boolean;
}
// `path` is where it lies, `before` where it lay before the rule. It is held by what the move of another one may take
// away.
type Placed = File & { before: string; isHeld?: boolean };

const pathsIn = (folder: string) =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .sort();
const foldersAbove = (path: string): string[] => (path === "." ? [] : [...foldersAbove(dirname(path)), path]);
const numberIn = (path: string) => Number(/ \((\d+)\)(\.[^/]*)?$/.exec(path)?.[1] ?? 0);
const numbered = (path: string, number: number) =>
  path.replace(/(?<=[^/])(\.tar\.\w+|\.[^./]+)?$/, (end) => ` (${number})${end}`);

function wantedPlace(file: Placed, actions: Action[]): string {
  let judged = file.before;
  let wanted = file.path;
  for (const action of actions) {
    const seen = { ...file, path: judged };
    if (action.folder) {
      judged = join(action.folder(seen), basename(judged));
      wanted = join(action.folder(seen), basename(wanted));
    }
    const name = action.name?.(basename(judged), seen);
    if (name) [judged, wanted] = [join(dirname(judged), name), join(dirname(wanted), name)];
  }
  return wanted;
}

// Moves the files of which it gets `open` ones as the rule should. Answers those that it has matched, or nothing when
// it is refused.
function reckon(files: Placed[], open: Placed[], rule: Rule, folders: Set<string>) {
  const { conditions, actions } = rule;
  const matched = open
    .filter((file) => conditions.holds({ ...file, path: file.before }))
    .sort((one, other) => numberIn(one.path) - numberIn(other.path));
  const now = new Map(files.map((file) => [file, file.path]));
  const made = new Set(folders);
  const isFile = (path: string) => [...now.values()].includes(path);
  const oldNames = new Map<string, string>(); // By the new ones.
  let losesNames = false;
  for (const file of matched) {
    const wanted = wantedPlace(file, actions);
    const above = foldersAbove(dirname(wanted));
    if (wanted === file.path) continue;
    const isTaken = (path: string) => isFile(path) || made.has(path);
    const withNumbers = Array.from({ length: files.length + 2 }, (_, number) => numbered(wanted, number + 1));
    // A file lies where the folder would be, or it has that name already, with a number.
    const own = numbered(wanted, numberIn(file.path));
    const isHeld = above.some(isFile) || (isTaken(wanted) && file.path === own);
    file.isHeld ||= isHeld;
    if (isHeld) continue;
    const names = [wanted, ...(basename(own) === basename(file.path) ? [own] : []), ...withNumbers];
    const place = names.find((path) => !isTaken(path))!;
    now.set(file, place);
    above.forEach((path) => made.add(path));
    const name = basename(file.before);
    if (basename(wanted) === name) continue;
    losesNames ||= (oldNames.get(wanted) ?? name) !== name;
    oldNames.set(wanted, name);
  }
  if (losesNames) return undefined; // Only numbers would tell them apart.
  made.forEach((path) => folders.add(path));
  for (const [file, path] of now) file.path = path;
  return matched;
}

// Of several rules, each on what the earlier ones leave.
function reckonAll(files: Placed[], rules: Rule[], folders: Set<string>) {
  let open = files;
  for (const rule of rules) {
    for (const file of open) file.before = file.path;
    reckon(files, open, rule, folders);
    // A refused rule has matched them, too.
    if (rule.stopOnMatch)
      open = open.filter((file) => !rule.conditions.holds({ ...file, path: file.before }));
  }
}

const stepsOf = (entries: { details: unknown }[]) =>
  entries.map(({ details }) => {
    const { from, to } = Object(details) as { from?: string; to?: string };
    return [from, to];
  });

// As the rows say, one after another.
function placesIn(preview: FileActionPreview[]): string[] {
  return preview.map(({ filePath, actions }) =>
    actions.reduce((path, { actionType, details, skipped }) => {
      const { to } = Object(details) as { to: string };
      return skipped ? path : actionType === "MOVE" ? to : join(dirname(path), to);
    }, filePath),
  );
}

class Trial {
  readonly folder: string;
  readonly files: Placed[];
  readonly rules: string[] = []; // As they were saved.
  readonly #sessions: string[] = []; // The newest one first.
  readonly #home: string[];

  constructor(
    readonly quorva: Quorva,
    home: string,
    readonly dice: Dice,
  ) {
    this.folder = `${home}/Downloads/${dice.seed}`;
    this.files = makeFiles(dice).map((file) => ({ ...file, before: file.path }));
    for (const { path, size, time } of this.files) {
      const file = join(this.folder, path);
      mkdirSync(dirname(file), { recursive: true });
      writeFileSync(file, Buffer.alloc(size, `${path}.`));
      utimesSync(file, time, time);
    }
    this.#home = pathsIn(this.folder);
  }

  newRule(place: number, conditions: Condition): Rule {
    const { dice } = this;
    const roll = dice.roll();
    const actions = [
      ...(roll < 0.7 ? [dice.pick(kMoves)] : []),
      ...(roll > 0.4 ? [dice.pick(kRenames)] : []),
    ];
    return { id: `${dice.seed} ${place}`, conditions, actions, stopOnMatch: dice.roll() < 0.5 };
  }

  save(command: "create_rule" | "update_rule", { id, conditions, actions, stopOnMatch }: Rule, priority = 1) {
    const logic = { conditions: conditions.written, actions: actions.map(({ written }) => written) };
    this.rules.push(JSON.stringify({ stopOnMatch, ...logic }));
    return this.quorva.call(command, {
      rule: { id, name: id, enabled: true, stopOnMatch, priority, ...logic },
    });
  }

  get given() {
    return { filePaths: pathsIn(this.folder), rootPath: this.folder };
  }
  expectPlaces(when: string) {
    expect(pathsIn(this.folder), when).toEqual(this.files.map(({ path }) => join(this.folder, path)).sort());
  }
  foldersNow() {
    const entries = readdirSync(this.folder, { recursive: true, withFileTypes: true });
    const folders = entries.filter((entry) => entry.isDirectory());
    return new Set(folders.map((entry) => join(entry.parentPath, entry.name).slice(this.folder.length + 1)));
  }

  // Of one rule, whose preview shows the place of each file.
  async run(rule: Rule, when: string) {
    const args = { ruleId: rule.id, ...this.given };
    const preview = await this.quorva.call("execute_rule_dry_run", args);
    this.files.sort((one, other) => (one.path < other.path ? -1 : 1));
    const matched = reckon(this.files, this.files, rule, this.foldersNow());
    const ran = await this.quorva.call("execute_rule_confirmed", args).catch((error) => {
      expect(error, when).toMatch(/cannot all have that name|tells \d+ files/);
    });
    expect(!ran, `${when}: refused`).toBe(!matched);
    this.expectPlaces(when);
    if (!ran || !matched) return;
    if (ran.sessionId) this.#sessions.unshift(ran.sessionId);
    const places = matched.map(({ path }) => join(this.folder, path));
    expect(placesIn(preview.actionsPreview), `${when}: preview`).toEqual(places);
    const shown = preview.actionsPreview.flatMap(({ actions }) => actions.filter(({ skipped }) => !skipped));
    const done = ran.actionLogs.filter(({ status }) => status === "success");
    expect(stepsOf(shown), `${when}: log`).toEqual(stepsOf(done));
  }

  // Those that the page of this folder says its rules would change.
  async shownByFolder(ruleIds: string[]) {
    const { quorva, folder } = this;
    const space = await quorva.call("create_space", {
      name: folder,
      folderPath: folder,
      prompt: "",
      ruleIds,
    });
    const args = { spaceId: space.id, filePaths: pathsIn(folder) };
    const { rows } = await quorva.call("preview_rules_then_ai", args);
    await quorva.call("delete_space", { spaceId: space.id });
    return rows
      .filter(({ ruleActions }) => ruleActions.some(({ skipped }) => !skipped))
      .map(({ sourcePath }) => relative(folder, sourcePath))
      .sort();
  }

  // Of several, whose preview tells the files that each folder gets.
  async runAll(rules: Rule[], when: string) {
    const args = { ruleIds: rules.map(({ id }) => id), ...this.given };
    const preview = await this.quorva.call("execute_rules_dry_run", args);
    const shown = await this.shownByFolder(args.ruleIds);
    const from = new Map(this.files.map((file) => [file, file.path]));
    reckonAll(this.files, rules, this.foldersNow());
    const ran = await this.quorva.call("execute_rules", args);
    this.#sessions.unshift(...ran.results.flatMap(({ sessionId }) => sessionId || []).reverse());
    this.expectPlaces(when);
    const changed = this.files.filter((file) => file.path !== from.get(file));
    expect(shown, `${when}: preview of the folder`).toEqual(changed.map((file) => from.get(file)!).sort());
    const moved: Record<string, string[]> = {};
    for (const file of this.files.filter((file) => dirname(file.path) !== dirname(from.get(file)!)))
      (moved[dirname(file.path)] ??= []).push(from.get(file)!);
    const told = preview.destinations.map(({ path, fileCount, filePaths }) => {
      expect(fileCount, `${when}: preview`).toBe(filePaths.length);
      return [
        relative(this.folder, path) || ".",
        filePaths.map((file) => relative(this.folder, file)).sort(),
      ];
    });
    for (const files of Object.values(moved)) files.sort();
    expect(Object.fromEntries(told), `${when}: preview`).toEqual(moved);
  }

  // Each rule takes a file once more at most, since a later one may have made it fit.
  async runToTheEnd(rules: Rule[], when: string) {
    const ruleIds = rules.map(({ id }) => id);
    for (let run = 0; run < rules.length; ++run) {
      const { results } = await this.quorva.call("execute_rules", { ruleIds, ...this.given });
      this.#sessions.unshift(...results.flatMap(({ sessionId }) => sessionId || []).reverse());
    }
    await this.expectNothingToDo(rules, when);
  }

  async expectNothingToDo(rules: Rule[], when: string) {
    const before = pathsIn(this.folder);
    const args = { ruleIds: rules.map(({ id }) => id), ...this.given };
    const preview = await this.quorva.call("execute_rules_dry_run", args);
    expect([preview.filesMoved, preview.filesChangedInPlace], `${when}: preview`).toEqual([0, 0]);
    const { results } = await this.quorva.call("execute_rules", args);
    expect(
      results.flatMap(({ sessionId }) => sessionId || []),
      when,
    ).toEqual([]);
    expect(pathsIn(this.folder), when).toEqual(before);
  }

  moveByHand(file: Placed) {
    const [from, to] = [file.path, join("by hand", basename(file.path))];
    mkdirSync(join(this.folder, "by hand"), { recursive: true });
    renameSync(join(this.folder, from), join(this.folder, to));
    Object.assign(file, { path: to, before: join("by hand", basename(file.before)) });
  }

  async undoAll() {
    for (const sessionId of new Set(this.#sessions)) await this.quorva.call("execute_undo", { sessionId });
    expect(pathsIn(this.folder), "undo").toEqual(this.#home);
  }
}

async function tryOneRule(trial: Trial) {
  const { dice, files } = trial;
  const rule = trial.newRule(0, makeGroup(dice));
  await trial.save("create_rule", rule);
  await trial.run(rule, "first run");
  await trial.expectNothingToDo([rule], "second run");

  const renamed = files.filter(({ path, before }) => path !== before);
  const isOver = files.every(({ isHeld }) => !isHeld); // Else the move may make room for another one.
  if (isOver && renamed.length > 0 && rule.actions.every(({ name }) => name)) {
    trial.moveByHand(dice.pick(renamed));
    await trial.expectNothingToDo([rule], "run after a move by hand");
  }
  rule.actions = rule.actions.map((action) => dice.pick(action.folder ? kMoves : kRenames));
  await trial.save("update_rule", rule);
  await trial.run(rule, "run after an edit");
}

async function trySeveral(trial: Trial) {
  const { dice } = trial;
  const rules = [0, 1, 2].map((place) => trial.newRule(place, makeGroup(dice)));
  for (const [priority, rule] of rules.entries()) await trial.save("create_rule", rule, priority);
  await trial.runAll(rules, "first run");
  await trial.runToTheEnd(rules, "after the first run");

  const edited = dice.pick(rules);
  edited.actions = edited.actions.map((action) => dice.pick(action.folder ? kMoves : kRenames));
  await trial.save("update_rule", edited, rules.indexOf(edited));
  await trial.runToTheEnd(rules, "after an edit");
}

// What was there, and what should have been.
function tell(error: unknown): string {
  const { message, actual, expected } = Object(error) as Record<string, unknown>;
  return [message ?? error, actual, expected].map((part) => JSON.stringify(part)).join("\n");
}

test("rules do what they say, and what a person means", async () => {
  const home = makeHome();
  const quorva = await startQuorva(home);
  const failures: string[] = [];
  for (const seed of seeds) {
    const trial = new Trial(quorva, home, new Dice(seed));
    try {
      await (trial.dice.roll() < 0.7 ? tryOneRule : trySeveral)(trial);
      await trial.undoAll();
    } catch (error) {
      failures.push([`SEED=${seed}`, ...trial.rules, tell(error)].join("\n"));
    }
  }
  expect(failures.slice(0, 3).join("\n\n"), `${failures.length} of ${seeds.length} seeds`).toBe("");
}, 0);
