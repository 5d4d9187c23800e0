// Sentences that chance puts together are read as they were meant. A failure tells its seed:
//   SEED=7 RUNS=1 npm run test:sentences
import { expect, test } from "vitest";
import { readNaming, readWish } from "../../../../ui/chat/requests/reader";
import { loadWords } from "../../../../ui/chat/requests/words";
import { locales } from "../../../../ui/text/form/locales";
import { Dice } from "../../../program/walk/dice";
import { chat, goal } from "./sentences";

const { SEED = 1, RUNS = 150 } = process.env;
const seeds = Array.from({ length: Number(RUNS) }, (_, place) => Number(SEED) + place);

test.each(locales.map(({ code }) => code))(
  "in %s, each sentence is read as it was meant",
  async (language) => {
    await loadWords(language);
    for (const seed of seeds) {
      const said = [...chat(new Dice(seed), language), goal(new Dice(seed), language)];
      for (const { text, situation, meaning, media, renames, isElsewhere } of said) {
        const wish = readWish(text, situation);
        const read = {
          seed,
          text,
          folderHint: undefined,
          renames: wish.options?.rename ?? false,
          ...wish,
          ...(media && readNaming(text, "", language)),
        };
        const elsewhere = isElsewhere && { folderHint: expect.any(String) };
        const more = { ...(media && { media }), ...(renames !== undefined && { renames }) };
        expect(read).toMatchObject({ seed, text, ...meaning, ...more, ...elsewhere });
      }
    }
  },
);
