import { expect, test } from "vitest";
import { Setup } from "../../../../ui/pages/sort/state/setup.svelte";

test("a folder that can't be one is left out of the list, and the reason told", () => {
  const setup = new Setup({ path: "/home/ann/In", files: [] } as never);
  setup.chooseDestinations("explicit");
  setup.folderListText = "Bills\n../Letters";
  expect(setup.constraint?.allowed_folders).toEqual(["Bills"]);
  expect(setup.folderListProblem).toBe("elsewhere");
});

test("no option of one sort holds for the next folder", () => {
  const setup = new Setup({ path: "/home/ann/In", files: [] } as never);
  const untouched = [setup.fingerprint, setup.folderListText, setup.fallback];
  setup.chooseDestinations("explicit");
  setup.folderListText = "Bills\nLetters";
  setup.allowNested = true;
  setup.fallback = "Letters";
  expect(setup.constraint?.allowed_folders).toEqual(["Bills", "Letters"]);
  setup.reset();
  expect([setup.fingerprint, setup.folderListText, setup.fallback]).toEqual(untouched);
});
