// Somebody without a plan uses the real program: a random walk (monkey test) that presses what is there,
// double-clicks, types, changes page and folder, goes back, stops and reloads. Whatever they do,
//   - files move only after a button that says so (a MoveButton),
//   - what moves is exactly what the page last showed,
//   - no file is lost or doubled, no page throws or complains, and nothing spins for ever,
//   - what the pages say of files, rules and settings is so, also when somebody comes back to them.
//
// A page joins with a file in pages/ (see walkedPage.ts). A failure tells its seed and its steps:
//
//   SEED=17 WALKS=1 npm run test:walk       that walk again; timing may still lead it elsewhere
//   ONLY=sort STEPS=300 npm run test:walk   walks that begin on one page, and keep coming back to it
import { existsSync } from "node:fs";
import { afterAll, expect, test } from "vitest";
import { pages as listed } from "../../../ui/shell/pages";
import { useBrowser } from "../browser";
import { startModelServer } from "../modelServer";
import { catchAddresses, makeHome, startSignedIn } from "../quorva";
import { byLetter, isClear, isFine } from "../sorting";
import { Dice } from "./dice";
import { Disk } from "./disk";
import type { WalkedPage } from "./walkedPage";
import { Walker } from "./walker";

const { SEED = 1, WALKS = 3, STEPS = 80, ONLY = "" } = process.env;
const seeds = Array.from({ length: Number(WALKS) }, (_, place) => Number(SEED) + place);

const files = import.meta.glob<WalkedPage>("./pages/*.ts", { eager: true, import: "default" });
const pages = Object.values(files);

// Among so many pages a walk may never move a file, so every third one keeps to the sort page.
function startsOf(seed: number) {
  const only = ONLY || (seed % 3 === 1 ? "sort" : "");
  return Object.entries(files).flatMap(([file, page]) => (file.includes(only) ? [page] : []));
}

// Whatever key is typed, nothing leaves this computer.
const kNowhere = ["openai", "anthropic", "openrouter", "clio", "google", "zotero"]
  .map((name) => `${name}=http://127.0.0.1:1`)
  .join(";");

// Every third one also has a model. It knows the people in the files, and sorts by first letters.
async function startModels(seed: number) {
  if (seed % 3 !== 0) return "";
  const models = await startModelServer();
  await models.play([isFine, isClear, byLetter]);
  return models.endpoints;
}

const newProfile = useBrowser();

let moves = 0;
afterAll(() => {
  if (!ONLY) expect(moves, "presses that moved files").toBeGreaterThan(0);
});

test("no page is left out", () => {
  expect(pages.map(({ path }) => path)).toEqual(expect.arrayContaining(listed.map(({ path }) => path)));
});

test.each(seeds)("walk %i", { timeout: 0 }, async (seed) => {
  const dice = new Dice(seed);
  const home = makeHome();
  const disk = new Disk(home);
  catchAddresses(home);
  const models = await startModels(seed);
  const quorva = await startSignedIn(home, { slowDisk: seed % 2 === 0, endpoints: `${kNowhere};${models}` });
  if (models) await quorva.call("save_llm_settings", { request: { strategy: "byok", openaiApiKey: "sk-1" } });
  for (const page of pages) await page.prepare?.({ quorva, folders: disk.folders });
  const profile = await newProfile({ viewport: { width: 1200, height: 750 }, reducedMotion: "reduce" });
  const starts = startsOf(seed);
  const walker = new Walker({ page: await profile.newPage(), quorva, disk, dice, pages, starts });
  try {
    await walker.walk(Number(STEPS));
    expect(existsSync(`${home}/.quorva/last_panic.txt`), "a panic in the core").toBe(false);
  } catch (failure) {
    const picture = `build/walk-${seed}.png`;
    await walker.takePicture(picture);
    throw new Error(`SEED=${seed}, see ${picture}\n${walker.steps.join("\n")}\n\n${failure}`, {
      cause: failure,
    });
  }
  moves += walker.moves;
  console.info(`walk ${seed}: ${walker.steps.length} steps, ${walker.moves} of which moved files`);
});
