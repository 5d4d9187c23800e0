import { fireEvent, render, screen, waitFor, within } from "@testing-library/svelte";
import { tick } from "svelte";
import { expect, onTestFinished, test, vi } from "vitest";
import { toast } from "../../../../ui/components/toast.svelte";
import HistoryPage from "../../../../ui/pages/history/HistoryPage.svelte";
import { RunStop } from "../../../../ui/rules/runStop.svelte";
import { navigate } from "../../../../ui/state/router.svelte";
import { watchUndo } from "../../../../ui/state/undo.svelte";
import { click } from "../../click";
import { loseAnswer, startCore } from "../../core";

const entry = (id: string, folderPath: string) => ({
  id,
  folderPath,
  prompt: null,
  fileCount: 3,
  opsTotal: 3,
  opsRestored: 0,
  status: "completed",
  sessionType: "sort",
  createdAt: "2026-01-01T00:00:00Z",
});

const core = {
  get_sort_history: () => ({ sessions: [entry("1", "/home/ann/Downloads")] }),
  list_backups: () => ({ backups: [] }),
  find_file_moves: () => ({ matches: [] }),
  track_event: () => {},
};

const press = async (name: string) => click(await screen.findByRole("button", { name }));

test("a run of rules that ends while the page is open is listed", async () => {
  const sessions = [entry("1", "/home/ann/Downloads")];
  let end!: (result: object) => void;
  const ended = new Promise((resolve) => (end = resolve));
  startCore({ ...core, get_sort_history: () => ({ sessions }), execute_rule: () => ended });
  void new RunStop().follow("execute_rule", { ruleId: "papers", filePaths: [], rootPath: "/home/ann/Scans" });
  render(HistoryPage);
  await screen.findByText("Downloads");
  sessions.unshift(entry("2", "/home/ann/Scans"));
  end({});
  await screen.findByText("Scans");
});

test("what a watched folder files while the page is open is listed, with its backup", async () => {
  const sessions = [entry("1", "/home/ann/Downloads")];
  const backups: { session_id: string; file_count: number }[] = [];
  const { send } = startCore({
    ...core,
    get_sort_history: () => ({ sessions }),
    list_backups: () => ({ backups }),
  });
  render(HistoryPage);
  await screen.findByText("Downloads");
  sessions.unshift(entry("2", "/home/ann/Scans"));
  backups.push({ session_id: "2", file_count: 2 }, { session_id: "2", file_count: 1 }); // Of all three files.
  backups.push({ session_id: "1", file_count: 2 });
  send("watcher-automation-ran", { spaceId: "scans", spaceName: "Scans", sessionId: "2", filesProcessed: 1 });
  await screen.findByText("Scans", {}, { timeout: 10_000 });
  await screen.findByText("Backed up");
});

test("what came back from a backup stands in its entry, and in a toast once the page is left", async () => {
  Element.prototype.scrollIntoView = () => {};
  let end = (_report: object) => {};
  startCore({
    ...core,
    list_backups: () => ({ backups: [{ session_id: "1" }] }),
    get_session_details: () => ({ operations: [] }),
    restore_from_backup: () => new Promise((resolve) => (end = resolve)),
  });
  const { unmount } = render(HistoryPage);
  await press("Show or hide activity details");
  const restore = async () => {
    await press("Restore from backup");
    await click(within(screen.getByRole("alertdialog")).getByRole("button", { name: "Restore from backup" }));
    await screen.findByRole("button", { name: "Restoring..." });
  };
  const report = { files_restored: 2, files_kept_alongside: 0, files_identical: 0, errors: [] };
  const kText = "2 files were restored from the backup.";
  await restore();
  end(report);
  await screen.findByText(kText);
  expect(toast.list).toEqual([]);

  await restore();
  unmount();
  end(report);
  await vi.waitFor(() => expect(toast.list.map(({ message }) => message)).toEqual([kText]));
  toast.clear();
});

test("a run that a notice undoes while the page is open is no longer offered to be undone", async () => {
  let run = entry("1", "/home/ann/Downloads");
  const { send } = startCore({
    ...core,
    get_sort_history: () => ({ sessions: [run] }),
    get_running_undo: () => null,
  });
  await watchUndo();
  render(HistoryPage);
  await screen.findByRole("button", { name: "Undo" });
  send("undo-run-changed", { running: true, taskId: "undo-1", sessionId: "1" });
  await tick();
  run = { ...run, status: "undone", opsRestored: 3 };
  send("undo-run-changed", { running: false });
  await waitFor(() => expect(screen.queryByRole("button", { name: "Undo" })).toBeNull());
});

test("an open entry tells of each file whether it is back, also after an undo while it is open", async () => {
  let run = { ...entry("1", "/home/ann/Downloads"), copiesDeleted: 0 };
  const files = ["a", "b"].map((name) => ({
    id: name,
    fileName: name,
    renameTo: null,
    targetPath: `/home/ann/Downloads/Papers/${name}`,
    currentPath: `/home/ann/Downloads/Bills/${name}`, // The folder has a new name.
    undone: false,
  }));
  const { send } = startCore({
    ...core,
    get_sort_history: () => ({ sessions: [run] }),
    get_session_details: () => ({ operations: files.map((file) => ({ ...file })) }),
    get_running_undo: () => null,
  });
  await watchUndo();
  render(HistoryPage);
  await press("Show or hide activity details");
  await screen.findByText("/home/ann/Downloads/Bills/a");
  expect(screen.queryByText("moved back")).toBeNull();
  send("undo-run-changed", { running: true, taskId: "undo-1", sessionId: "1" });
  await tick();
  const keepsName = "a keeps its new name: b";
  Object.assign(files[0]!, { undone: true, currentPath: "/home/ann/Downloads/b", whyItStays: keepsName });
  Object.assign(files[1]!, { whyItStays: "Another file has its place" });
  run = { ...run, opsRestored: 1, copiesDeleted: 1 };
  send("undo-run-changed", { running: false });
  const back = (await screen.findByText("moved back")).closest("li")!;
  within(back).getByText("/home/ann/Downloads/b");
  within(back).getByText(keepsName);
  const left = screen.getByText("/home/ann/Downloads/Bills/b").closest("li")!; // Comes first.
  expect(back.previousElementSibling).toBe(left);
  within(left).getByText("Another file has its place");
});

test("files that a search has found are told where they lie now when another run has ended", async () => {
  const file = {
    id: 1,
    fileName: "ann.txt",
    renameTo: null,
    currentPathExists: true,
    createdAt: "2026-01-01",
  };
  let currentPath = "/home/ann/ann.txt";
  let end!: (result: object) => void;
  const ended = new Promise((resolve) => (end = resolve));
  startCore({
    ...core,
    find_file_moves: () => ({ matches: [{ ...file, currentPath }] }),
    execute_rule: () => ended,
  });
  void new RunStop().follow("execute_rule", { ruleId: "papers", filePaths: [], rootPath: "/home/ann" });
  render(HistoryPage);
  await fireEvent.input(await screen.findByRole("searchbox"), { target: { value: "ann" } });
  await screen.findByText(currentPath);
  currentPath = "/home/ann/Papers/ann.txt";
  end({});
  await screen.findByText(currentPath);
});

test("a search counts a file once that was sorted twice", async () => {
  const move = (id: number, targetPath: string) => ({
    ...{ id, fileName: "ann.txt", currentPath: "/home/ann/Letters/ann.txt", currentPathExists: true },
    ...{ targetPath, createdAt: "2026-01-01" },
  });
  const matches = [move(2, "/home/ann/Letters/ann.txt"), move(1, "/home/ann/2026/ann.txt")];
  startCore({ ...core, find_file_moves: () => ({ matches }) });
  render(HistoryPage);
  await fireEvent.input(await screen.findByRole("searchbox"), { target: { value: "ann" } });
  await screen.findByText("1 file matches “ann”");
});

test("a search that finds more files than are shown says so", async () => {
  const matches = Array.from({ length: 101 }, (_, id) => ({
    id,
    fileName: `${id}.txt`,
    targetPath: `/home/ann/${id}.txt`,
    createdAt: "2026-01-01",
  }));
  const { calls } = startCore({ ...core, find_file_moves: () => ({ matches }) });
  render(HistoryPage);
  await fireEvent.input(await screen.findByRole("searchbox"), { target: { value: "txt" } });
  await screen.findByText("More than 100 files match “txt”");
  expect(calls.find(({ command }) => command === "find_file_moves")!.args).toMatchObject({ limit: 101 });
  expect(screen.queryByText("100.txt")).toBeNull();
});

test("an undo asks about the files that need it, and does what was chosen", async () => {
  const operation = (operationId: string, status: string) => ({
    operationId,
    status,
    fileName: `${operationId}.txt`,
    recordedTarget: `/home/ann/Sorted/${operationId}.txt`,
    undoDestination: `/home/ann/${operationId}.txt`,
  });
  const { calls } = startCore({
    ...core,
    get_sort_history: () => ({ sessions: [{ ...entry("1", "/home/ann/Downloads"), foldersMoved: 1 }] }),
    preflight_undo: () => ({
      canProceed: true,
      isTopOfStack: false,
      totalOperations: 6,
      operations: [
        operation("plain", "ok"),
        operation("taken", "conflict"),
        {
          ...operation("replaced", "conflict"),
          isFolder: true,
          conflictDetail: { mustStay: true, existingFileSize: null },
        },
        { ...operation("edits", "missing"), missingReason: "must_stay", waitsFor: "taken" },
        operation("later", "moved_by_later_sort"),
        { ...operation("later edits", "moved_by_later_sort"), waitsFor: "later" },
        operation("gone", "missing"),
        { ...operation("found", "traced_and_found"), actualLocation: "/home/ann/Old/found.txt" },
        {
          ...operation("dragged", "missing"),
          missingReason: "found_elsewhere",
          actualLocation: "/home/ann/Desktop/dragged.txt",
        },
        { ...operation("home", "ok"), actualLocation: "/home/ann/home.txt" },
      ],
      blockers: [],
      warnings: ["later.txt was moved by a later sort", "A reason"],
      warningPhrases: [{ code: "undo.moved_on_to", facts: { file: "later.txt", place: "/home/ann" } }, null],
    }),
    execute_undo: () => ({
      filesRestored: 3,
      filesRenamed: 1,
      filesSkipped: 1,
      filesFailed: 1,
      filesTraced: 2,
      foldersTraced: 1,
      errors: ["gone.txt"],
    }),
  });
  render(HistoryPage);
  await press("Undo");
  const dialog = await screen.findByRole("dialog");
  const count = () => dialog.querySelector("strong")!.textContent;
  expect(dialog.textContent).toContain("4 of 9 items can be restored");
  expect(count()).toBe("4"); // Whatever has a conflict stays, unless the person says otherwise.
  within(dialog).getByText("1 file was found outside the sorted folder, and stays there");
  within(dialog).getByText("dragged.txt · /home/ann/Desktop/dragged.txt");
  within(dialog).getByText("found.txt · /home/ann/Old/found.txt");
  within(dialog).getByText("2 files were moved by a later sort");
  within(dialog).getByText("A reason");
  expect(dialog.textContent).not.toContain("later.txt was moved"); // It stands there already.
  within(dialog).getByText("1 file and 1 folder have a naming conflict at the destination");
  within(dialog).getByText("A file already exists at /home/ann/taken.txt");
  within(dialog).getByText("A folder already exists at /home/ann/replaced.txt");

  const choices = within(within(dialog).getByRole("radiogroup", { name: /taken/ }));
  await fireEvent.click(choices.getByLabelText("Overwrite"));
  within(dialog).getByRole("alert"); // It costs the newer file.
  await fireEvent.click(choices.getByLabelText("Rename"));
  expect(within(dialog).queryByRole("alert")).toBeNull();
  expect(count()).toBe("6"); // With its edits.
  const others = within(within(dialog).getByRole("radiogroup", { name: /replaced/ }));
  expect(others.getAllByRole("radio")).toHaveLength(2); // What lies there can't be overwritten.
  await press("Skip all");
  expect(count()).toBe("4");
  await press("Confirm Undo");

  await screen.findByText("Undo finished with errors");
  screen.getByText("1 of them has “(restored)” in its name, because the old one was taken.");
  screen.getByText("1 file and 1 folder came back from where later sorts had put them.");
  const undone = calls.find(({ command }) => command === "execute_undo")!.args;
  expect(undone).toMatchObject({
    sessionId: "1",
    resolutions: [
      { operationId: "taken", action: "rename_on_restore" },
      { operationId: "replaced", action: "skip" },
      { operationId: "later", action: "skip" },
    ],
  });
});

test("files that Activity no longer knows count before the undo, and copies that were deleted don't", async () => {
  const left = {
    ...{ operationId: "left", status: "ok", fileName: "left.txt" },
    ...{ recordedTarget: "/home/ann/Sorted/left.txt", undoDestination: "/home/ann/left.txt" },
  };
  const deleted = {
    ...left,
    operationId: "copy",
    status: "missing",
    missingReason: "deleted_from_duplicates",
  };
  startCore({
    ...core,
    get_sort_history: () => ({
      sessions: [{ ...entry("1", "/home/ann/Downloads"), prompt: "Rule: Letters (1)", opsLost: 2 }],
    }),
    preflight_undo: () => ({
      ...{ canProceed: true, isTopOfStack: true, totalOperations: 2 },
      ...{ operations: [left, deleted], blockers: [], warnings: [] },
    }),
  });
  render(HistoryPage);
  await press("Undo");
  const dialog = await screen.findByRole("dialog", { name: "Undo this run" }); // It is no sort.
  expect(dialog.textContent).toContain("1 of 3 files can be restored");
  within(dialog).getByText("Quorva no longer knows where 2 files were before");
});

test("what else goes home is a reason for an undo, and counts", async () => {
  const taken = {
    ...{ operationId: "taken", status: "conflict", fileName: "c.txt", recordedTarget: "/ann/Sorted/c.txt" },
    ...{ undoDestination: "/ann/c.txt", conflictDetail: { existingFileSize: 1 } },
  };
  const warnings = ["a (restored).txt goes back to its own place: /ann/a.txt"];
  const check = { canProceed: true, totalOperations: 1, operations: [taken], blockers: [], warnings };
  const result = { filesRestored: 0, filesSkipped: 1, filesFailed: 0, filesTraced: 0, errors: warnings };
  startCore({
    ...core,
    preflight_undo: () => ({ ...check, others: 1 }),
    execute_undo: () => ({ ...result, others: 1 }),
  });
  render(HistoryPage);
  await press("Undo");
  expect((await screen.findByRole("dialog")).textContent).toContain("1 of 2 items can be restored");
  await press("Confirm Undo");
  await screen.findByText("Undo Complete");
  expect(screen.getByText("restored").parentElement!.textContent).toContain("1");
  screen.getByText(warnings[0]!);
});

test("a run that another page wants to have undone is checked, though it lies further down", async () => {
  const older = Array.from({ length: 60 }, (_, n) => entry(`${n}`, `/home/ann/${n}`));
  const checked: string[] = [];
  startCore({
    ...core,
    get_sort_history: ({ limit, offset }: { limit: number; offset: number }) => ({
      sessions: older.slice(offset, offset + limit),
    }),
    preflight_undo({ sessionId }: { sessionId: string }) {
      checked.push(sessionId);
      return { canProceed: true, totalOperations: 0, operations: [], blockers: [], warnings: [] };
    },
  });
  navigate("/history?undo=55");
  onTestFinished(() => navigate("/"));
  render(HistoryPage);
  within(await screen.findByRole("dialog")).getByRole("heading", { name: /\b55\b/ });
  await press("Cancel");
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
  expect(checked).toEqual(["55"]); // Once.
});

test("an undo tells where the sorted folder is that has another name by now", async () => {
  const folderNow = { folder: "/home/ann/Downloads", now: "/home/ann/Broken" };
  const check = { canProceed: true, totalOperations: 0, operations: [], blockers: [], warnings: [] };
  const result = { filesRestored: 1, filesSkipped: 0, filesFailed: 0, filesTraced: 0, errors: [] };
  startCore({
    ...core,
    preflight_undo: () => ({ ...check, folderNow }),
    execute_undo: () => ({ ...result, folderNow }),
  });
  render(HistoryPage);
  await press("Undo");
  await screen.findByText("Downloads · Now at: /home/ann/Broken");
  await press("Confirm Undo");
  await screen.findByText("Undo Complete");
  screen.getByText("Downloads · Now at: /home/ann/Broken");
});

test("before and after the undo of an upload it is said that Clio keeps the files", async () => {
  const upload = { ...entry("1", "/home/ann/Scans"), prompt: "Archived after upload to Clio" };
  const check = { canProceed: true, totalOperations: 0, operations: [], blockers: [], warnings: [] };
  startCore({
    ...core,
    get_sort_history: () => ({ sessions: [upload] }),
    preflight_undo: () => check,
    execute_undo: () => ({ filesRestored: 1, filesSkipped: 0, filesFailed: 0, filesTraced: 0, errors: [] }),
  });
  render(HistoryPage);
  await press("Undo");
  await screen.findByText(/takes nothing out of Clio/);
  await press("Confirm Undo");
  await screen.findByText("Undo Complete");
  screen.getByText(/takes nothing out of Clio/);
});

const gone = {
  ...{ operationId: "gone", status: "missing", fileName: "gone.txt" },
  ...{ recordedTarget: "/home/ann/Sorted/gone.txt", undoDestination: "/home/ann/gone.txt" },
};
test.each([
  ["1 file could not be found", { canProceed: true, operations: [gone], blockers: [] }],
  ["Already undone", { canProceed: false, operations: [], blockers: ["Already undone"] }],
])("an undo that can put nothing back tells why, and offers nothing else: %s", async (why, found) => {
  const check = { isTopOfStack: true, totalOperations: 1, warnings: [], ...found };
  startCore({ ...core, preflight_undo: () => check });
  render(HistoryPage);
  await press("Undo");
  const dialog = await screen.findByRole("dialog");
  within(dialog).getByText(why);
  expect(dialog.textContent).not.toContain("can be restored");
  const close = within(dialog).getAllByRole("button", { name: "Close" });
  expect(within(dialog).getAllByRole("button")).toEqual(close);
});

test.each([
  ["that a later sort has removed", ["A later sort has removed it"], 0, "A later sort has removed it"],
  ["that only goes, as it is empty", [], 1, /removes empty folders/],
])("a folder %s isn't said to be back", async (_, warnings, directoriesRemoved, why) => {
  const home = { status: "ok", recordedTarget: "/new", actualLocation: "/old", undoDestination: "/old" };
  const operations = [{ ...home, isFolder: true }];
  const check = { canProceed: true, totalOperations: 1, operations, blockers: [], warnings };
  const none = { filesRestored: 0, filesSkipped: 0, filesFailed: 0, filesTraced: 0 };
  const result = { ...none, directoriesRemoved, errors: warnings };
  startCore({ ...core, preflight_undo: () => check, execute_undo: () => result });
  render(HistoryPage);
  await press("Undo");
  await screen.findByText(why);
  expect(screen.queryByText(/^Every item is back/)).toBeNull();
  await press("Confirm Undo");
  await screen.findByText("Undo Complete");
  for (const warning of warnings) screen.getByText(warning);
  expect(screen.queryByText(/^Every item is back/)).toBeNull();
});

test("whoever leaves during an undo stops it, and hears how far it came", async () => {
  let answer = (_: object) => {};
  const { calls } = startCore({
    ...core,
    preflight_undo: () => ({
      canProceed: true,
      isTopOfStack: true,
      operations: [],
      blockers: [],
      warnings: [],
    }),
    execute_undo: () => new Promise((resolve) => (answer = resolve)),
    cancel_sort_task: () => answer({ cancelled: true, filesRestored: 2, filesSkipped: 0, filesFailed: 0 }),
  });
  const { unmount } = render(HistoryPage);
  await press("Undo");
  await press("Confirm Undo");
  await screen.findByText("Undoing...");
  await waitFor(() => expect(calls.map(({ command }) => command)).toContain("execute_undo"));
  unmount();
  await waitFor(() => expect(toast.list[0]?.message).toMatch(/^Undo stopped after putting back 2 files/));
});

test("an undo that has put nothing back isn't called finished", async () => {
  const check = { canProceed: true, isTopOfStack: true, operations: [], blockers: [], warnings: [] };
  const result = {
    filesRestored: 0,
    filesSkipped: 0,
    filesFailed: 2,
    filesTraced: 0,
    errors: ["a.txt", "b.txt"],
  };
  startCore({ ...core, preflight_undo: () => check, execute_undo: () => result });
  render(HistoryPage);
  await press("Undo");
  await press("Confirm Undo");
  await screen.findByText("Couldn’t undo");
});

test("of an undo that the program didn't live to finish nobody says that it failed", async () => {
  const check = { canProceed: true, isTopOfStack: true, operations: [], blockers: [], warnings: [] };
  startCore({ ...core, preflight_undo: () => check, execute_undo: loseAnswer });
  render(HistoryPage);
  await press("Undo");
  await press("Confirm Undo");
  await screen.findByText(/^Quorva closed before the undo finished/);
});

test("the second click of a double click stops neither the check nor the undo", async () => {
  const check = { canProceed: true, isTopOfStack: true, operations: [], blockers: [], warnings: [] };
  let endCheck!: (check: object) => void;
  const { calls } = startCore({
    ...core,
    preflight_undo: () => new Promise((resolve) => (endCheck = resolve)),
    execute_undo: () => new Promise(() => {}),
    cancel_sort_task: () => {},
  });
  render(HistoryPage);
  await press("Undo");
  const stopCheck = await screen.findByRole("button", { name: "Stop checking" });
  await fireEvent.click(stopCheck, { detail: 2 });
  await fireEvent.click(stopCheck, { detail: 1 }); // A slow one.
  endCheck(check);
  await press("Confirm Undo");
  const stop = await within(screen.getByRole("dialog")).findByRole("button", { name: "Stop" });
  await fireEvent.click(stop, { detail: 2 });
  await fireEvent.click(stop, { detail: 1 }); // A slow one.
  const stops = () => calls.filter(({ command }) => command === "cancel_sort_task").length;
  expect(stops()).toBe(0);
  await new Promise((resolve) => setTimeout(resolve, 600));
  await fireEvent.click(stop, { detail: 1 });
  expect(stops()).toBe(1);
});

test("the answer to an old search never replaces that to a newer one", async () => {
  const answers = new Map<string | null, (folder: string) => void>();
  startCore({
    ...core,
    get_sort_history: ({ search }: { search: string | null }) =>
      new Promise((resolve) =>
        answers.set(search, (folder) => resolve({ sessions: [entry(folder, `/home/ann/${folder}`)] })),
      ),
  });
  render(HistoryPage);
  await waitFor(() => expect(answers.has(null)).toBe(true));
  answers.get(null)!("all");
  await screen.findByText("all");
  for (const text of ["a", "ab"]) {
    await fireEvent.input(screen.getByRole("searchbox"), { target: { value: text } });
    await waitFor(() => expect(answers.has(text)).toBe(true));
  }
  answers.get("ab")!("new");
  await screen.findByText("new");
  answers.get("a")!("old");
  await new Promise((resolve) => setTimeout(resolve));
  expect(screen.queryByText("old")).toBeNull();
});

test("an undo that can put nothing back offers no button for it", async () => {
  startCore({
    ...core,
    preflight_undo: () => ({
      canProceed: true,
      isTopOfStack: true,
      totalOperations: 1,
      operations: [
        {
          operationId: "a",
          status: "missing",
          fileName: "a.txt",
          recordedTarget: "/a",
          undoDestination: "/b",
        },
      ],
      blockers: [],
      warnings: [],
    }),
  });
  render(HistoryPage);
  await press("Undo");
  await screen.findByText("a.txt");
  expect(screen.queryByRole("button", { name: "Confirm Undo" })).toBeNull();
});
