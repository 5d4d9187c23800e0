import { expect, test } from "vitest";
import type { HistoryEntry } from "../../../../ui/generated/commands";
import { describeEntry } from "../../../../ui/pages/history/entryTexts";
import { kDefaultPrompt } from "../../../../ui/plan/sortPrompt";
import { setLocale } from "../../../../ui/text/language.svelte";
import { startCore } from "../../core";

const kSort: HistoryEntry = {
  id: "1",
  folderPath: "/home/ann/Downloads",
  prompt: "by year",
  fileCount: 9,
  foldersCreated: 1,
  status: "completed",
  createdAt: "2026-01-01T00:00:00Z",
  undoneAt: null,
  durationMs: 1,
  sessionType: "sort",
  parentSessionId: null,
  lastPreflightAt: null,
  lastPreflightRestorable: null,
  opsTotal: 9,
  opsRestored: 0,
  reappliedAfterUndo: false,
  duplicatesSetAside: 0,
  wasCutOff: false,
};

test.for<[string, Partial<HistoryEntry>, Partial<ReturnType<typeof describeEntry>>]>([
  ["a sort", {}, { title: "/home/ann/Downloads", subtitle: "by year", facts: ["9 files"], undo: "Undo" }],
  ["one without a wish", { prompt: null }, { subtitle: "Manual sort" }],
  ["one for which the chat has worded the wish", { prompt: kDefaultPrompt }, { subtitle: "Manual sort" }],
  ["the AI step", { prompt: `AI step: Inbox (${crypto.randomUUID()})` }, { subtitle: "AI step: Inbox" }],
  ["a rule", { prompt: `Rule: Tax (old) (${crypto.randomUUID()})` }, { subtitle: "Rule: Tax (old)" }],
  ["files with new names", { onlyRenamed: true }, { facts: ["9 files renamed"] }],
  ["folders with new names", { onlyRenamed: true, foldersMoved: 9 }, { facts: ["9 folders"] }],
  ["merged folders", { prompt: "[folder_consolidation]" }, { subtitle: "Merge similar folders" }],
  [
    "a sort that set copies aside",
    { duplicatesSetAside: 1 },
    { facts: ["8 files", "Set aside 1 duplicate copy to _Duplicates"] },
  ],
  [
    "copies set aside alone",
    { sessionType: "duplicates", duplicatesSetAside: 9 },
    { subtitle: "Set aside 9 duplicate copies to _Duplicates", facts: ["9 files"] },
  ],
  ["a sort that was cut off", { wasCutOff: true }, { badge: "Didn’t finish", undo: "Undo" }],
  [
    "one that was cut off and undone",
    { wasCutOff: true, status: "undone", opsRestored: 9 },
    { badge: "undone", undo: "" },
  ],
  ["a sort that is partly back", { opsRestored: 2 }, { facts: ["9 files", "2 of 9 restored"], undo: "Undo" }],
  ["an undone sort", { status: "undone", opsRestored: 9 }, { facts: ["9 files", "all restored"], undo: "" }],
  [
    "one whose files have new names by now",
    { status: "undone", opsRestored: 9, namesKept: 2 },
    { facts: ["9 files", "all restored", "2 keep their new names"] },
  ],
  [
    "new names, of which the person has changed some since",
    { onlyRenamed: true, status: "undone", opsRestored: 9, namesKept: 3, unchanged: 2 },
    { facts: ["9 files renamed", "7 of 9 restored", "3 keep their new names"] },
  ],
  [
    "new names, of which the person has changed all since",
    { onlyRenamed: true, status: "undone", opsRestored: 9, namesKept: 9, unchanged: 9 },
    { facts: ["9 files renamed", "9 keep their new names"] },
  ],
  [
    "an undo of copies that the person had deleted",
    { sessionType: "duplicates", status: "undone", duplicatesSetAside: 9, copiesDeleted: 9 },
    {
      badge: "completed",
      facts: [
        "9 files",
        "Nothing to put back: the 9 copies set aside as duplicates were already deleted from _Duplicates",
      ],
    },
  ],
  [
    "one of copies of which some were deleted",
    {
      ...{ sessionType: "duplicates", status: "undone", duplicatesSetAside: 9 },
      ...{ opsRestored: 7, copiesDeleted: 2 },
    },
    { facts: ["9 files", "all restored", "2 copies already deleted"] },
  ],
  [
    "a sort of which a copy was deleted, and a file is missing",
    { duplicatesSetAside: 1, opsRestored: 7, copiesDeleted: 1 },
    {
      facts: [
        "8 files",
        "7 of 8 restored",
        "1 copy already deleted",
        "Set aside 1 duplicate copy to _Duplicates",
      ],
    },
  ],
  [
    "an undone move of two folders, of which Quorva had made one",
    { status: "undone", fileCount: 2, foldersMoved: 2, opsTotal: 1, opsRestored: 1, emptyFoldersGone: 1 },
    { facts: ["2 folders", "all restored", "1 empty folder is gone"], undo: "" },
  ],
  [
    "an undone sort of which damage has cost rows",
    { status: "undone", opsRestored: 2, opsLost: 7 },
    {
      facts: ["9 files", "2 of 9 restored", "Quorva no longer knows where 7 files were before"],
      undo: "",
    },
  ],
  ["one that was applied anew", { status: "undone", reappliedAfterUndo: true }, { undo: "Undo again" }],
  [
    "a sort whose files are gone",
    { lastPreflightRestorable: 0, isGone: true },
    { facts: ["9 files", "checked, nothing to restore"], undo: "Undo" },
  ],
  [
    "one of which a file has come back since",
    { lastPreflightRestorable: 0 },
    { facts: ["9 files"], undo: "Undo" },
  ],
  [
    "a sort that moved nothing",
    { opsTotal: 0, fileCount: 0 },
    { facts: ["0 files", "nothing was moved"], undo: "" },
  ],
  [
    "an undo",
    { sessionType: "undo", opsRestored: 9 },
    { title: "Undid sort of Downloads", badge: "undo", facts: ["9 files"], undo: "" },
  ],
  [
    "a file that went back alone, perhaps to where a sort had put it",
    { sessionType: "revert", folderPath: "/home/ann/Letters/bill.pdf", fileCount: 1 },
    { title: "Moved back", badge: "revert", subtitle: "bill.pdf", facts: ["1 file"], undo: "" },
  ],
  ["a folder that was moved", { fileCount: 1, foldersMoved: 1 }, { facts: ["1 folder"] }],
  ["a folder and files", { foldersMoved: 1 }, { facts: ["8 files", "1 folder"] }],
  [
    "an undo of everything",
    { sessionType: "undo", id: "restore-all-1" },
    { title: "Put everything back", undo: "" },
  ],
])("%s", ([, entry, texts]) => {
  expect(describeEntry({ ...kSort, ...entry })).toMatchObject(texts);
});

test("the words that the core puts before a prompt are in the language of the pages", async () => {
  startCore({});
  await setLocale("de");
  const subtitle = (prompt: string) => describeEntry({ ...kSort, prompt }).subtitle;
  expect(subtitle(`Rule: Steuer (${crypto.randomUUID()})`)).toBe("Regel: Steuer");
  expect(subtitle(`AI step: Eingang (${crypto.randomUUID()})`)).toBe("KI-Schritt: Eingang");
  expect(subtitle("Rename: Mit Datum")).toBe("Umbenennen: Mit Datum");
  expect(subtitle("Move items")).toBe("Verschieben");
  expect(subtitle("Archived after upload to Clio")).toBe("Nach dem Hochladen in Clio archiviert");
});
