// Plays a scenario in a home folder of its own, with one trouble, and tells what was wrong.
import { chmodSync, existsSync, mkdtempSync, renameSync, utimesSync } from "node:fs";
import { look, write } from "../program/folder";
import { removeHome, startQuorva, type Quorva } from "../program/quorva";
import { FailingDisk, type DiskKind, type Trouble } from "./failingDisk";
import { filesOf, restoreBackups, undoAll, type Errand } from "./scenarios";

export interface Circumstances {
  kind?: DiskKind;
  pages?: number; // How many the folder holds beside the other files.
  again?: Trouble; // At the next start, too. Another one follows.
  isAway?: boolean; // So is the folder at the next start, as on a drive that isn't there.
}

type Tree = ReturnType<typeof look>;
type Entry = Tree[number];

export interface Outcome {
  trouble: Trouble;
  steps: number;
  place: string; // "rename ~/Papers/letter.txt"
  saysDone: boolean;
  first: Tree;
  begun: Tree; // Right before the command in question.
  done: Tree; // Right after it.
  restarted: Tree;
  ownProblems: string[]; // That only this errand knows of.
  isUndoCutOff: boolean; // The person is asked whether it shall go on.
  backups: Tree;
  end: Tree; // When everything was undone.
  zipErrors: string[]; // When every listed zip was restored after that.
}

const kEndpoints = "service=http://127.0.0.1:9";

function writeFolder(folder: string, files: Record<string, string>) {
  write(folder, files);
  chmodSync(`${folder}/Bills/2023`, 0o700);
  chmodSync(`${folder}/letter.txt`, 0o440);
  let time = 1_600_000_000.25;
  for (const file of Object.keys(files)) utimesSync(`${folder}/${file}`, time, (time += 1000));
}

// On the same disk, which is sound at last. Its folders are together again: no real disk is between a folder and
// the one it lies in.
async function startAgain(
  home: string,
  endpoints: string,
  { kind = {}, again, isAway }: Circumstances,
): Promise<Quorva> {
  const disk = new FailingDisk(`${home}/.disk`, { ...kind, hasTwoVolumes: false });
  const start = () => startQuorva(home, { endpoints, environment: disk.environment });
  if (again) {
    disk.begin(again);
    await start()
      .then((quorva) => quorva.kill())
      .catch(() => {}); // It died.
  }
  disk.end();
  if (isAway) {
    renameSync(`${home}/Papers`, `${home}.away`); // Where nobody looks for it.
    await (await start()).kill();
    renameSync(`${home}.away`, `${home}/Papers`);
  }
  return start();
}

export async function play(errand: Errand, trouble: Trouble, circumstances: Circumstances) {
  const home = mkdtempSync("/tmp/quorva-faults-");
  const work = await errand({ home, folder: `${home}/Papers`, pages: circumstances.pages ?? 0 });
  try {
    return await playIn(home, work, trouble, circumstances);
  } finally {
    work.close?.();
    await removeHome(home);
  }
}

// The program ends after the command, if it wasn't killed, and starts again on a sound disk.
async function playIn(
  home: string,
  work: Awaited<ReturnType<Errand>>,
  trouble: Trouble,
  circumstances: Circumstances,
): Promise<Outcome> {
  const { kind = {}, pages = 0 } = circumstances;
  const folder = `${home}/Papers`;
  writeFolder(folder, filesOf(pages));
  const first = look(folder);

  const endpoints = `${kEndpoints};${work.endpoints ?? ""}`;
  const disk = new FailingDisk(`${home}/.disk`, kind);
  const quorva = await startQuorva(home, { endpoints, environment: disk.environment });
  let begun: Tree = [];
  const begin = () => {
    begun = look(folder);
    disk.begin(trouble);
  };
  const hasFailedForGood = () => trouble.lasts === true && disk.steps() >= trouble.step + 2;
  const saysDone = await Promise.race([
    work.scenario({ quorva, folder, pages, begin, hasFailedForGood }).catch(() => false),
    quorva.ended.then(() => false),
  ]);
  const { steps, place } = disk.end();
  await quorva.kill();
  const done = look(folder);

  const next = await startAgain(home, endpoints, circumstances);
  const wasDiskSound = !trouble.error && !circumstances.again?.error && !circumstances.isAway;
  const ownProblems = (await work.finish?.(next, wasDiskSound)) ?? [];
  const restarted = look(folder);
  const backups = existsSync(`${home}/.quorva/backups`) ? look(`${home}/.quorva/backups`) : [];
  const isUndoCutOff = (await next.call("get_interrupted_undos", {})).length > 0;
  await undoAll(next);
  const hasDeleted = begun.filter(isFile).length < first.filter(isFile).length;
  if (hasDeleted) await restoreBackups(next, () => true);
  const end = look(folder);
  const zipErrors = await restoreBackups(next, (kind) => kind === "automation");
  await next.kill();
  return {
    ...{ trouble, steps, place: place.replaceAll(home, "~"), saysDone },
    ...{ first, begun, done, restarted, ownProblems, isUndoCutOff, backups, end, zipErrors },
  };
}

// `undisturbed`: how it goes without trouble.
export function problemsOf(outcome: Outcome, undisturbed: Outcome): string[] {
  return [
    ...outcome.ownProblems,
    ...differences("at the end", withoutLeftFolders(outcome), outcome.first),
    ...(outcome.saysDone
      ? differences("said to be done", doneBy(outcome, undisturbed), undisturbed.done)
      : []),
    ...missing(outcome.begun, outcome.restarted).map((file) => `started again, lost: ${file}`),
    ...missing(outcome.restarted, outcome.first).map((file) => `started again, doubled or changed: ${file}`),
    ...(outcome.isUndoCutOff ? [] : leftBehind(outcome)),
    ...(outcome.trouble.error ? [] : outcome.restarted)
      .filter(({ path }) => path.includes("(moving)"))
      .map(({ path }) => `started again, under a name for the way: ${path}`),
    ...unfinishedBackups(outcome.backups),
    ...outcome.zipErrors.map((error) => `a listed zip does not restore: ${error}`),
  ];
}

// A disk that refuses for good keeps an empty folder until the next start. The files are what counts.
function doneBy({ trouble, done }: Outcome, undisturbed: Outcome): Entry[] {
  const expected = new Set(undisturbed.done.map(({ path }) => path));
  return trouble.lasts ? done.filter((entry) => isFile(entry) || expected.has(entry.path)) : done;
}

// After trouble an empty folder of a run may stay.
function withoutLeftFolders({ trouble, first, end }: Outcome): Tree {
  const known = new Set(first.map(({ path }) => path));
  const holdsFiles = ({ path }: Entry) =>
    end.some((file) => isFile(file) && file.path.startsWith(`${path}/`));
  return trouble.step
    ? end.filter((entry) => isFile(entry) || known.has(entry.path) || holdsFiles(entry))
    : end;
}

const isFile = (entry: Entry) => "holds" in entry;

function describe({ path, ...facts }: Entry): string {
  return "holds" in facts ? `${path} ${JSON.stringify(facts)}` : `${path}/ ${facts.mode.toString(8)}`;
}

function differences(when: string, found: Tree, expected: Tree): string[] {
  const [are, should] = [found.map(describe), expected.map(describe)].map((entries) => new Set(entries));
  return [
    ...[...are!].filter((entry) => !should!.has(entry)).map((entry) => `${when}, too much: ${entry}`),
    ...[...should!].filter((entry) => !are!.has(entry)).map((entry) => `${when}, missing: ${entry}`),
  ];
}

// Files of one tree that the other doesn't hold, wherever.
function missing(files: Tree, tree: Tree): string[] {
  const asSuch = (entry: Entry) => describe({ ...entry, path: "" });
  const there = new Map<string, number>();
  for (const file of tree.map(asSuch)) there.set(file, (there.get(file) ?? 0) + 1);
  return files
    .filter(isFile)
    .filter((file) => {
      const count = there.get(asSuch(file)) ?? 0;
      there.set(asSuch(file), count - 1);
      return count <= 0;
    })
    .map(describe);
}

const holdsFiles = (tree: Tree) => (entry: Entry) =>
  isFile(entry) || tree.some((other) => isFile(other) && other.path.startsWith(`${entry.path}/`));

function leftBehind({ restarted, begun, first }: Outcome): string[] {
  const old = [...first, ...begun].map(({ path }) => path);
  const isNeeded = holdsFiles(restarted);
  const left = restarted.filter((entry) => !isNeeded(entry) && !old.includes(entry.path));
  return left.map(({ path }) => `started again, left behind: ${path}`);
}

function unfinishedBackups(backups: Tree): string[] {
  const paths = new Set(backups.map(({ path }) => path));
  const isUnfinished = (path: string) =>
    path.includes("/")
      ? /\/\.[^/]+$/.test(path)
      : path !== "automations" && !paths.has(`${path}/manifest.json`);
  return [...paths].filter(isUnfinished).map((path) => `started again, unfinished backup: ${path}`);
}
