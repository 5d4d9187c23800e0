// What the pages read as a plain sort, the core plans without a model, as it was meant. What needs one is said to need
// one. A failure tells its seed:
//   SEED=7 RUNS=1 npm run test:sentences
import { mkdirSync, utimesSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { locales } from "../../ui/text/form/locales";
import { chat, type Criterion } from "../ui/chat/requests/sentences";
import { makeHome, startQuorva } from "./quorva";
import { Dice } from "./walk/dice";

const { SEED = 1, RUNS = 50 } = process.env;
const seeds = Array.from({ length: Number(RUNS) }, (_, place) => Number(SEED) + place);
const kDay = new Date("2019-06-15");

const kPlaces: Record<Criterion | "nothing", unknown> = {
  nothing: ["a kind", "a kind"],
  type: ["a kind", "a kind"],
  year: ["2019", "2019"],
  month: ["2019/2019-06", "2019/2019-06"],
  topic: "No language model answers",
};

test("a wish is followed without a model, or refused", async () => {
  const home = makeHome();
  const quorva = await startQuorva(home);
  async function filesIn(folder: string) {
    mkdirSync(folder, { recursive: true });
    for (const name of ["Cat.jpg", "Letter.pdf"]) {
      writeFileSync(`${folder}/${name}`, name);
      utimesSync(`${folder}/${name}`, kDay, kDay);
    }
    return (await quorva.call("get_files_for_sorting", { path: folder, maxDepth: 1 })).files;
  }
  for (const { code } of locales) {
    for (const seed of seeds) {
      for (const { text, meaning, by = "nothing", isForPages } of chat(new Dice(seed), code)) {
        if (isForPages || meaning.intent !== "sort" || meaning.onlyCopies || !meaning.folderHint) continue;
        const files = await filesIn(`${home}/${meaning.folderHint.replace("~/", "")}`);
        const places = await quorva.call("preview_sort", { files, prompt: text }).then(
          ({ sortingPlan }) => sortingPlan.map(({ targetFolder }) => targetFolder.replace(/^\D+$/, "a kind")),
          (failure) => /^No language model answers/.exec(failure)?.[0] ?? failure,
        );
        expect({ seed, text, places }).toEqual({ seed, text, places: kPlaces[by] });
      }
    }
  }
});
