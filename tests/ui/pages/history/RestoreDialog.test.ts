import { render, screen, waitFor } from "@testing-library/svelte";
import { expect, test } from "vitest";
import RestoreDialog from "../../../../ui/pages/history/RestoreDialog.svelte";
import { click } from "../../click";
import { startCore } from "../../core";

const nothing = {
  files: 0,
  filesReady: 0,
  filesNeedingSearch: 0,
  filesWhoseSpotIsTaken: 0,
  filesAlreadyDeleted: 0,
  filesStaying: 0,
  errors: [],
  errorPhrases: [],
  sessions: 2,
  duplicatesSessions: 0,
  uploadSessions: 0,
};

test.each([
  [
    "something else is in their place",
    { files: 3, filesWhoseSpotIsTaken: 3 },
    /^3 files have something else/,
    false,
  ],
  [
    "something else is in the place of a folder",
    { files: 2, filesWhoseSpotIsTaken: 2, foldersWhoseSpotIsTaken: 1 },
    /^1 file and 1 folder have something else/,
    false,
  ],
  [
    "the person has moved them",
    {
      files: 1,
      filesStaying: 1,
      errors: ["a is at /b"],
      errorPhrases: [{ code: "undo.only_outside", facts: { file: "/x/a", place: "/b/a" } }],
    },
    /found outside the sorted folder, and stays there/,
    false,
  ],
  [
    "the person has deleted them",
    {
      files: 1,
      filesStaying: 1,
      errors: ["No"],
      errorPhrases: [{ code: "files.gone", facts: { file: "/x/a" } }],
    },
    /^1 file could not be found$/,
    false,
  ],
  [
    "the person has deleted a folder, and another one stays",
    {
      files: 2,
      filesStaying: 2,
      foldersStaying: 2,
      foldersNotFound: 1,
      errors: ["No", "Not yet"],
      errorPhrases: [{ code: "files.gone", facts: { file: "/x/a" } }, null],
    },
    /^1 folder could not be found$/,
    false,
  ],
  ["all is where it was", {}, /^There is nothing left that Quorva could put back/, false],
  ["it belongs to the folder around", { otherFolder: "/ann/In" }, /^What Quorva .* back: \/ann\/In$/, false],
  [
    "they were uploaded to Clio",
    { files: 1, filesReady: 1, uploadSessions: 1 },
    /^Undo takes nothing out of Clio/,
    true,
  ],
  [
    "one of them can come back",
    { files: 3, filesReady: 1, filesWhoseSpotIsTaken: 2 },
    /^This puts 1 file back, from 2 changes/,
    true,
  ],
  [
    "all of them can come back",
    { files: 3, filesReady: 3 },
    /^This puts 3 files back where they were, undoing 2 changes/,
    true,
  ],
  [
    "one of them keeps its new name",
    { files: 3, filesReady: 3, errors: ["a"], errorPhrases: [{ code: "undo.keeps_new_name", facts: {} }] },
    /^This puts 3 files back, from 2 changes/,
    true,
  ],
  [
    "a folder is among them",
    { files: 3, filesReady: 3, folders: 1 },
    /^This puts 2 files and 1 folder back, from 2 changes/,
    true,
  ],
  [
    "one folder is empty, and a file stays",
    { files: 1, filesStaying: 1, onlyMarked: 1 },
    /^This moves no/,
    true,
  ],
  [
    "one of them lies elsewhere",
    { files: 3, filesReady: 3, filesNeedingSearch: 1 },
    /^1 has been moved/,
    true,
  ],
  ["copies were deleted", { files: 2, filesAlreadyDeleted: 2 }, /^Nothing needs to move back/, true],
])(
  "when %s, the button to put files back is there only if it does something",
  async (_, found, text, mayRun) => {
    startCore({ preview_restore_everything: () => ({ ...nothing, ...found }), track_event: () => {} });
    render(RestoreDialog, { fail: () => {}, refresh: () => {}, onclose: () => {} });
    await screen.findByText(text);
    expect(screen.queryByRole("button", { name: "Put everything back" }) !== null).toBe(mayRun);
    expect(screen.getAllByRole("button", { name: mayRun ? "Cancel" : "Close" }).length).toBeGreaterThan(0);
    expect(screen.queryByText(/ 0 files/)).toBeNull();
  },
);

test.each([0, 1])("with %i files to put back, it tells where a renamed folder is", async (files) => {
  const foldersNow = [{ folder: "/home/ann/In", now: "/home/ann/Broken" }];
  const core = {
    preview_restore_everything: () => ({ ...nothing, files, filesReady: files, foldersNow }),
    restore_everything: () => ({ filesRestored: 1, filesSkipped: 0, filesFailed: 0, errors: [], foldersNow }),
    track_event: () => {},
  };
  startCore(core);
  render(RestoreDialog, { fail: () => {}, refresh: () => {}, onclose: () => {} });
  await screen.findByText("In · Now at: /home/ann/Broken");
  expect(screen.queryByText(/nothing left/)).toBeNull(); // There is, in the outer one.
  if (files === 0) return;
  await click(screen.getByRole("button", { name: "Put everything back" }));
  await screen.findByText(/is back/);
  screen.getByText("In · Now at: /home/ann/Broken");
});

test("what was to get its own place back stays, as that was taken once more", async () => {
  const errorPhrases = [{ code: "undo.goes_home_too", facts: { file: "a (restored)", place: "/ann/a" } }];
  const kept = { ...nothing, filesRestored: 0, filesSkipped: 0, filesFailed: 0, cancelled: false };
  startCore({
    preview_restore_everything: () => ({ ...nothing, files: 1, filesReady: 1, errors: ["a"], errorPhrases }),
    restore_everything: () => kept,
    get_sort_history: () => ({ sessions: [] }),
    track_event: () => {},
  });
  render(RestoreDialog, { fail: () => {}, refresh: () => {}, onclose: () => {} });
  await screen.findByText("a (restored) goes back to its own place: /ann/a");
  await click(screen.getByRole("button", { name: "Put everything back" }));
  await screen.findByText("Nothing could be put back.");
});

test("only while files are looked for, the check says so", async () => {
  const core = startCore({ preview_restore_everything: () => new Promise(() => {}), track_event: () => {} });
  render(RestoreDialog, { fail: () => {}, refresh: () => {}, onclose: () => {} });
  await waitFor(() => expect(core.calls.at(-1)?.args).toHaveProperty("taskId"));
  const { taskId } = core.calls.at(-1)!.args as { taskId: string };
  for (const [phase, text] of [
    ["checking", /^Checking what/],
    ["searching", /^Looking for files/],
    ["checking", /^Checking what/],
  ] as const) {
    core.send("undo-progress", { taskId, phase, processed: 0, total: 0 });
    await screen.findByText(text);
  }
});
