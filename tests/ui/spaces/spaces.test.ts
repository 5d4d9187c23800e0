import { expect, test, vi } from "vitest";
import { SpaceChoice } from "../../../ui/pages/rules/editor/spaceChoice.svelte";
import { changeSpace, loadSpaces, lookForFolders, spaces, withRules } from "../../../ui/spaces/spaces.svelte";
import { refuse, startCore } from "../core";
import { storedRule } from "../pages/rules/rule";
import { space, spaceCommands } from "./space";

test("changes that overlap build on each other, and one that fails holds up none", async () => {
  startCore(spaceCommands([space()]));
  const ends = await Promise.allSettled([
    changeSpace("inbox", (stored) => withRules(stored, ["a"], true)),
    changeSpace("gone", () => ({})),
    changeSpace("inbox", (stored) => withRules(stored, ["b", "a"], true)),
  ]);
  expect(ends.map(({ status }) => status)).toEqual(["fulfilled", "rejected", "fulfilled"]);
  expect(spaces.all[0]!.ruleIds).toEqual(["a", "b"]);
});

test("saving an automatic rule changes the Spaces that were ticked, unticked or had it, and goes on after a failure", async () => {
  const list = [
    space({ id: "locked", name: "Locked" }),
    space({ id: "ticked", ruleIds: ["other"] }),
    space({ id: "unticked", ruleIds: ["rule", "other"], autoRunOnChange: true }),
    space({ id: "had it", ruleIds: ["rule"] }),
    space({ id: "apart", ruleIds: ["other"] }),
  ];
  const { update_space, ...others } = spaceCommands(list);
  startCore({
    ...others,
    update_space: (args: Parameters<typeof update_space>[0]) =>
      args.space.id === "locked" ? Promise.reject("disk full") : update_space(args),
  });
  await loadSpaces();
  const choice = new SpaceChoice("rule", "");
  [true, true, false].forEach((isChosen, place) => choice.choose(list[place]!, isChosen));

  const { notes } = await choice.attach(["rule", "companion"].map((id) => storedRule({ id })));
  expect(notes).toEqual([expect.stringMatching(/of Locked .* disk full/)]);
  expect(list.map(({ ruleIds, autoRunOnChange }) => [ruleIds.join(), autoRunOnChange])).toEqual([
    ["", false],
    ["other,rule,companion", true],
    ["other", true],
    ["rule,companion", true],
    ["other", false],
  ]);
});

test("why a folder is not watched is said by its phrase, and an unknown reason as it came", async () => {
  const list = ["away", "home", "other"].map((id) => space({ id }));
  const reason = { code: "protected.home", facts: {} } as const;
  startCore({
    ...spaceCommands(list),
    get_watcher_status: () => ({
      unwatched: { away: "Reworded", home: "Reworded", other: "Its disk is on fire" },
      unwatched_phrases: {
        away: { code: "unwatched.folder_away", facts: { folder: "/home/ann/Inbox" } },
        home: { code: "unwatched.refused", facts: { reason } },
        other: null,
      },
    }),
  });
  await loadSpaces();
  expect(list.map(spaces.whyUnwatched)).toEqual([
    "The folder was moved or deleted, or its drive is not connected.",
    "Quorva does not watch this folder: it is your home folder.",
    "Its disk is on fire",
  ]);
});

test("a folder that is gone says so, though nobody watches it live, until it is there again", async () => {
  let isThere = false;
  startCore({
    ...spaceCommands([space()]),
    count_files_fast: ({ path: folder }: { path: string }) =>
      isThere ? { total: 1 } : refuse(`Directory does not exist: ${folder}`, "folder.gone", { folder }),
  });
  await loadSpaces();
  await lookForFolders();
  expect(spaces.whyUnwatched(spaces.all[0]!)).toMatch(/^The folder was moved or deleted/);
  isThere = true;
  await loadSpaces();
  await vi.waitFor(() => expect(spaces.whyUnwatched(spaces.all[0]!)).toBeUndefined());
});
