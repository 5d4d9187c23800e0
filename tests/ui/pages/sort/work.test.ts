import { expect, test } from "vitest";
import { Work } from "../../../../ui/pages/sort/state/work.svelte";

test("the shown percentage only rises within a phase, and stays below a hundred", async () => {
  const work = new Work();
  const shown: number[] = [];
  for (const [phase, filesProcessed] of [
    ["backup", 40],
    ["backup", 30],
    ["backup", 100],
    [undefined, 10],
    [undefined, 5],
  ] as const) {
    work.show({ phase, filesProcessed, totalFiles: 100, status: "applying" });
    await new Promise(requestAnimationFrame);
    shown.push(work.percent);
  }
  expect(shown).toEqual([40, 40, 99, 10, 10]);
});
