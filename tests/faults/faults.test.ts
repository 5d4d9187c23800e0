// Whatever a person has the program do with their files, it is killed, or the disk fails, at each single step.
// After the next start no file is lost, doubled or cut, nothing is left behind, and all of it can be undone.
//
//   npm run test:faults       on a small folder
//   npm run test:faults:all   also on other disks, with more trouble, and on a large folder; takes half an hour
import { availableParallelism } from "node:os";
import { describe, expect, test } from "vitest";
import { kErrors, type Trouble } from "./failingDisk";
import { play, problemsOf, type Circumstances } from "./playing";
import { scenarios, type Errand } from "./scenarios";
import { uploading } from "./uploading";

interface Round extends Circumstances {
  troubles: Omit<Trouble, "step">[]; // Each of them at each step.
  samples?: number; // Only at so many steps.
}

const dies = {};
const errors = Object.keys(kErrors) as (keyof typeof kErrors)[];
const fails = errors.map((error) => ({ error }));
const failsForGood = (["ENOSPC", "EIO", "EACCES"] as const).map((error) => ({ error, lasts: true }));

const kRounds: Record<string, Round> = { "on a small folder": { troubles: [dies, ...fails] } };

const kMoreRounds: Record<string, Round> = {
  "on a disk that stays full, fails or refuses for good": { troubles: failsForGood },
  "between volumes": { kind: { hasTwoVolumes: true }, troubles: [dies, ...fails] },
  "without careful renames": { kind: { lacksCarefulRenames: true }, troubles: [dies, ...fails] },
  "between simple volumes": {
    kind: { hasTwoVolumes: true, lacksCarefulRenames: true, lacksUnnamedFiles: true },
    troubles: [dies, ...fails],
  },
  "on a server that does what it says has failed": {
    kind: { hasTwoVolumes: true, lacksCarefulRenames: true, lacksUnnamedFiles: true, failsLate: true },
    troubles: [{ error: "EIO" }],
  },
  "on a drive that is missing at the next start": {
    kind: { hasTwoVolumes: true },
    troubles: [dies],
    isAway: true,
  },
  "and the disk is full at the next start": {
    kind: { hasTwoVolumes: true },
    troubles: [dies],
    again: { step: 1, error: "ENOSPC", lasts: true },
  },
  "on a large folder": { pages: 600, troubles: [dies, ...fails], samples: 20 },
};
for (let step = 1; step <= 6; ++step) {
  const kind = { hasTwoVolumes: true };
  kMoreRounds[`and at step ${step} of the next start`] = { kind, troubles: [dies], again: { step } };
  kMoreRounds[`and the disk fails at step ${step} of the next start`] = {
    ...{ kind, troubles: [dies], again: { step, error: "EIO" } },
  };
}

async function sideBySide<T>(all: T[], work: (each: T) => Promise<void>) {
  const left = [...all];
  const lane = async () => {
    for (let next = left.shift(); next !== undefined; next = left.shift()) await work(next);
  };
  await Promise.all(Array.from({ length: availableParallelism() }, lane));
}

const rounds = process.env["FAULTS"] === "all" ? { ...kRounds, ...kMoreRounds } : kRounds;

const errands: [string, Errand][] = [
  ...Object.entries(scenarios).map(([name, scenario]): [string, Errand] => [
    name,
    async () => ({ scenario }),
  ]),
  ["uploads to Clio are archived", uploading],
];

// These move a file between a folder and the one around it, where no real disk ends.
const withinOneVolume = ["an undo takes a file out of a folder of its own name"];

describe.for(Object.entries(rounds))("%s", ([, each]) => {
  test.for(errands)("%s", async ([name, errand]) => {
    const kind = { ...each.kind, ...(withinOneVolume.includes(name) && { hasTwoVolumes: false }) };
    const round = { ...each, kind };
    const undisturbed = await play(errand, { step: 0 }, round);
    const mayMoveFolders = !kind.hasTwoVolumes;
    if (mayMoveFolders) expect(undisturbed.saysDone).toBe(true);
    if (!mayMoveFolders && !undisturbed.saysDone && undisturbed.steps === 0) return; // Nothing to undo.
    expect(undisturbed.steps).toBeGreaterThan(0);
    expect(problemsOf(undisturbed, undisturbed)).toEqual([]);

    const troubles: Trouble[] = [];
    const stride = Math.max(1, undisturbed.steps / (round.samples ?? Infinity));
    for (let step = 1; step <= undisturbed.steps; step += stride) {
      troubles.push(...round.troubles.map((trouble) => ({ ...trouble, step: Math.round(step) })));
    }
    const problems: Record<string, string[]> = {}; // And at which steps each was seen.
    await sideBySide(troubles, async (trouble) => {
      const outcome = await play(errand, trouble, round);
      for (const problem of problemsOf(outcome, undisturbed)) {
        (problems[problem] ??= []).push(`${trouble.error ?? "killed"} at ${trouble.step}, ${outcome.place}`);
      }
    });
    expect(problems).toEqual({});
  });
});
