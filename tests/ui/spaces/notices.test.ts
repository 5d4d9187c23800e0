import { afterEach, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { analytics } from "../../../ui/analytics/analytics";
import { toast } from "../../../ui/components/toast.svelte";
import { dropApplied, watchAiStep } from "../../../ui/spaces/aiStepNotices";
import { leaveToActivity, watchFiling } from "../../../ui/spaces/notices";
import { navigate } from "../../../ui/state/router.svelte";
import { undo } from "../../../ui/state/undo.svelte";
import { undoAndTell } from "../../../ui/undo/undoAndTell";
import { refuse, startCore } from "../core";

const kLong = { timeout: 60_000 };
const kOneBack = { filesRestored: 1, filesSkipped: 0, filesFailed: 0, filesTraced: 0, cancelled: false };

const filed = (sessionId: string, more: object = {}) => ({
  ...{ spaceId: "a", spaceName: "a", sessionId, filesProcessed: 1, fileCount: 1 },
  ...more,
});
const { send } = startCore({ get_early_filing: () => [filed("early", { fileCount: 40 })] });
const file = (sessionId: string, more: object = {}) => send("watcher-automation-ran", filed(sessionId, more));
const shown = () => toast.list.map(({ message }) => message);

beforeAll(watchFiling);
afterEach(() => {
  toast.clear();
  vi.useRealTimers();
});

test("what was filed while the window opened is told, too", async () => {
  await expect.poll(shown, kLong).toEqual(["a: moved 40 files automatically"]);
});

test("a single file is named, with its new folder", async () => {
  file("1", { filePath: "/in/Bills/March.pdf" });
  await expect.poll(shown, kLong).toEqual(["a: “March.pdf” is now in the folder “Bills”"]);
});

test("files that only got new names were not moved", async () => {
  file("1", { filePath: "/in/2023 March.pdf", areRenamed: true });
  await expect.poll(shown, kLong).toEqual(["a: renamed 1 file automatically"]);
});

test("files that came while Quorva was closed are told once, and filed by one button", async () => {
  const missed: Record<string, string[]> = { a: ["/a/1.pdf"], b: ["/b/2.pdf", "/b/3.pdf"] };
  const spaces = [...Object.keys(missed), "paused"].map((id) => ({
    id,
    autoRunOnChange: true,
    paused: id === "paused",
  }));
  const core = startCore({
    get_spaces: () => spaces,
    missed_files: ({ spaceId }: { spaceId: string }) => missed[spaceId] ?? [],
    file_missed_files: () => {
      missed["a"] = missed["b"] = [];
      core.send("watcher-status-changed", null);
    },
  });
  core.send("watcher-status-changed", null);
  await expect.poll(shown, kLong).toEqual(["3 new files aren’t filed yet."]);
  await toast.list[0]!.action!.run();
  await expect.poll(shown, kLong).toEqual([]);
});

test("one Undo takes all that its notice counts, newest first and under one count", async () => {
  file("1");
  await expect.poll(shown, kLong).toHaveLength(1);
  toast.clear(); // What it has told belongs to the next notice, too.
  file("1", { fileCount: 2 });
  file("2", { fileCount: 3, earlierSessionIds: ["1"] }); // A second rule has moved on what the first had moved.
  file("other", { spaceId: "b", spaceName: "b" });
  await expect
    .poll(shown, kLong)
    .toEqual(["a: moved 3 files automatically", "b: moved 1 file automatically"]);

  const asked: string[] = [];
  startCore({
    execute_undo({ sessionId }: { sessionId: string }) {
      asked.push(`${sessionId} at ${undo.running?.processed} of ${undo.running?.total}`);
      if (asked.length !== 2) return { ...kOneBack, filesRestored: 2 };
      refuse("A rule is moving files.", "undo.files_moving", {
        what: { code: "files.automation_moving", facts: {} },
      });
    },
  });
  await toast.list[0]!.action!.run();
  expect(asked).toEqual(["2 at 0 of 3", "1 at 2 of 3", "1 at 2 of 3"]);
  expect(undo.running).toBeNull();
  expect(shown()).toContain("Undone — 3 files restored");
});

test("an undo that moves nothing says why when there is one reason", async () => {
  const reason = "The drive of /usb is not connected. Connect it, then try again.";
  const fail = async (
    errors: string[],
    filesRestored: number,
    filesFailed = errors.length,
    codes: string[] = [],
  ) => {
    const errorPhrases = codes.map((code) => ({ code, facts: { file: code, place: "/home/ann" } }));
    toast.clear();
    startCore({
      get_session_details: () => ({ operations: [] }),
      execute_undo: () => ({ ...kOneBack, filesRestored, filesFailed, errors, errorPhrases }),
    });
    await undoAndTell("space", ["1"]);
    return shown();
  };
  expect(await fail([reason, reason], 0)).toEqual([`Undo failed: ${reason}`]);
  expect(await fail([reason, "Another"], 0)).toEqual([
    "2 files stay where they are, because they could not be put back.",
  ]);
  expect(await fail([reason], 1)).toEqual([`1 file is back where it was. ${reason}`]);
  expect(await fail(["Dragged", "Gone"], 1, 2, ["undo.only_outside", "files.gone"])).toEqual([
    "1 file is back where it was. 1 file was found outside the sorted folder, and stays there · 1 file could not be found",
  ]);
  const kept = ["undo.keeps_new_name", "undo.keeps_new_name"];
  expect(await fail(["a keeps", "b keeps"], 3, 0, kept)).toEqual([
    "Undone — 3 files restored · 2 keep their new names",
  ]);
  expect(await fail(["b is a again"], 1, 0, ["undo.gets_old_name"])).toEqual([
    "Undone — 1 file restored",
    expect.stringContaining("gets its old name"),
  ]);
  expect(await fail(["A later sort has removed the folder"], 0, 0)).toEqual([
    "A later sort has removed the folder",
  ]);
  expect(await fail(["Another"], 0, 0, ["undo.goes_home_too"])).toEqual([
    "undo.goes_home_too goes back to its own place: /home/ann",
  ]);

  toast.clear();
  const deleted = { filesRestored: 0, filesSkipped: 2, filesAlreadyDeleted: 2, errors: [] };
  startCore({
    get_session_details: () => ({ operations: [] }),
    execute_undo: () => ({ ...kOneBack, ...deleted }),
  });
  await undoAndTell("space", ["1"]);
  expect(shown()).toEqual([expect.stringMatching(/^Nothing to put back: the 2 copies/)]);
});

test("a file with a new name that two runs had moved keeps one name", async () => {
  const errorPhrases = [{ code: "undo.keeps_new_name", facts: { file: "a", name: "b" } }];
  startCore({
    get_session_details: () => ({ operations: [] }),
    execute_undo: () => ({ ...kOneBack, errors: ["a keeps its new name: b"], errorPhrases }),
  });
  await undoAndTell("space", ["2", "1"], {}, { filesMoved: () => 1 });
  expect(shown()).toEqual(["Undone — 1 file restored · 1 keeps its new name"]);
});

test.each([
  [3, 2, "3 files are back where they were. 2 of them have “(restored)” in their names"],
  [1, 1, "1 file is back where it was. It has “(restored)” in its name"],
])(
  "names with “(restored)” are told, also where the page itself says that all is back",
  async (...counts) => {
    const [filesRestored, filesRenamed, told] = counts;
    startCore({
      get_session_details: () => ({ operations: [] }),
      execute_undo: () => ({ ...kOneBack, filesRestored, filesRenamed, errors: [] }),
    });
    await undoAndTell("rules", ["1"], {}, { isToldThere: () => true });
    expect(shown()).toEqual([`${told}, because the old one was taken.`]);
  },
);

test("a notice goes when its files are put back from elsewhere", async () => {
  file("elsewhere");
  file("other", { spaceId: "b", spaceName: "b" });
  await expect.poll(shown, kLong).toHaveLength(2);
  send("undo-run-changed", { running: true, kind: "session", taskId: "t", sessionId: "elsewhere" });
  file("elsewhere"); // News of the last file before the undo.
  await expect.poll(shown, kLong).toEqual(["b: moved 1 file automatically"]);
  send("undo-run-changed", { running: false });
  file("next"); // What comes afterwards has an entry of its own.
  await expect.poll(shown, kLong).toHaveLength(2);
  expect(toast.list[1]!.seq).toBe(0);
});

test("Activity lists what was filed, and no notice lies on its buttons", async () => {
  const applied = { spaceId: "a", spaceName: "a", filesMoved: 1 };
  await watchAiStep();
  file("before");
  send("ai-step-applied", { ...applied, sessionId: "1" });
  send("ai-step-applied", { ...applied, sessionId: "2" });
  await expect.poll(shown, kLong).toHaveLength(3);
  navigate("/history");
  onTestFinished(() => navigate("/"));
  leaveToActivity();
  dropApplied();
  expect(shown()).toEqual([]);

  const tracked = vi.spyOn(analytics, "track");
  file("there");
  send("ai-step-applied", { ...applied, sessionId: "3" });
  await vi.waitFor(() => expect(tracked).toHaveBeenCalledWith("watch_folder_run", expect.anything()), kLong);
  expect(shown()).toEqual([]);
});

test("an Undo that leaves a file behind says so, and asks for another name where the old one is taken", async () => {
  file("1");
  await expect.poll(shown, kLong).toHaveLength(1);
  const asked: unknown[] = [];
  startCore({
    get_session_details: () => ({ operations: [{ id: "row" }] }),
    execute_undo({ resolutions }: { resolutions: unknown }) {
      asked.push(resolutions);
      return { ...kOneBack, filesSkipped: 1 };
    },
  });
  await toast.list[0]!.action!.run();
  expect(asked).toEqual([[{ operationId: "row", action: "rename_on_restore" }]]);
  expect(shown()).toContain("1 file stays where it is, because it could not be put back.");
});

test("an Undo that waiting can't help is tried once, and says why", async () => {
  file("1");
  await expect.poll(shown, kLong).toEqual(["a: moved 1 file automatically"]);
  let tries = 0;
  startCore({
    execute_undo() {
      ++tries;
      refuse("History could not finish.", "undo.run_left_open");
    },
  });
  await toast.list[0]!.action!.run();
  expect(tries).toBe(1);
  expect(shown().join()).toContain("perhaps because the disk was full");
});

test("each Space warns of failures at most every 30 seconds", () => {
  vi.useFakeTimers();
  const fail = (spaceId: string, fileName: string) =>
    send("watcher-automation-failed", { spaceId, spaceName: spaceId, fileName, error: "No room." });
  fail("a", "1.pdf");
  vi.advanceTimersByTime(29_000);
  fail("a", "2.pdf");
  fail("b", "3.pdf");
  vi.advanceTimersByTime(1_000);
  fail("a", "4.pdf");
  expect(shown()).toEqual(["b: could not file 3.pdf. No room.", "a: could not file 4.pdf. No room."]);
});
