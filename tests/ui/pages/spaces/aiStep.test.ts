import { expect, test } from "vitest";
import type { AiStepApplyResult, PreviewRow } from "../../../../ui/generated/commands";
import {
  parseAllowedFolders,
  relativeInsideSpace,
} from "../../../../ui/pages/spaces/aiStep/logic/allowedFolders";
import { aiStepErrorText } from "../../../../ui/pages/spaces/aiStep/logic/errorTexts";
import { isSelectableRow, undoSessionOrder } from "../../../../ui/pages/spaces/aiStep/logic/rows";
import { resultLines, rowOutcome } from "../../../../ui/pages/spaces/aiStep/logic/runTexts";

test("each line is an allowed folder once, and none is dropped before the core has seen it", () => {
  const lines = ["Projects", "projects", "", " /t/In/Bills \r", "/etc"];
  expect(parseAllowedFolders(lines.join("\n"))).toEqual(["Projects", "/t/In/Bills", "/etc"]);
});

test.for([
  ["/t/In/a\\b/c/", "a\\b/c"],
  ["/t/In", null],
  ["/t/In/", null],
  ["/t/in/a", null],
  ["/t/Inbox/a", null],
] as const)("%s, seen from /t/In", ([picked, relative]) => {
  expect(relativeInsideSpace(picked, "/t/In")).toBe(relative);
});

test.for([
  ["AI_STEP_DAILY_CAP: tokens", /^Today's AI usage limit/],
  ["AI_STEP_DAILY_CAP: files", /^Today's file limit/],
  ["AI_STEP_NOT_RUN: busy", /already working/],
  ["AI_STEP_NOT_RUN: tired", /^The AI step did not run \(tired\)\.$/],
  ["AI_STEP_DB: disk full", /could not save this: disk full$/],
  ["An undo is running.", /^An undo is running\.$/],
] as const)("the error %s is said in words", ([error, text]) => {
  expect(aiStepErrorText(error)).toMatch(text);
});

test("a row tells all that applying it does, and can be unticked when that is anything", () => {
  const row = (facts: Partial<PreviewRow>) => ({ kind: "ai", moves: true, ...facts }) as PreviewRow;
  const action = (description: string, more = {}) => ({
    actionType: "",
    details: null,
    description,
    ...more,
  });
  const ruleActions = [
    action("Move", { targetPath: "/t" }),
    action("Rename"),
    action("No", { skipped: true }),
  ];

  const stays = row({ moves: false, targetRelative: "A" });
  expect([rowOutcome(stays).target, isSelectableRow(stays)]).toEqual(["Already there", false]);
  expect(isSelectableRow({ ...stays, rulesPending: true })).toBe(true);
  expect(rowOutcome(row({ ruleActions, targetRelative: "A", reason: "Why" }))).toEqual({
    target: "A",
    details: "Rename; Why",
  });
  expect(rowOutcome(row({ kind: "rule", ruleActions, targetRelative: null })).target).toBe("Move; Rename");
  expect(rowOutcome(row({ kind: "rule", targetRelative: "" })).target).toBe("(top of this Space)");
});

const failed = (facts: Partial<AiStepApplyResult>) =>
  ({
    status: "failed",
    aiFilesMoved: 0,
    aiFilesFailed: 0,
    ruleFilesProcessed: 0,
    ...facts,
  }) as AiStepApplyResult;

test("a failed backup is told from a folder that is called so", () => {
  expect(resultLines(failed({ error: "Backup failed: no space" })).at(-1)).toMatch(/^The backup before/);
  const error = '"Backups" leads out of the sorted folder';
  expect(resultLines(failed({ error, aiFilesFailed: 1 })).at(-1)).toBe(error);
});

test("an undo takes the AI's moves first, then the rules from the last to the first", () => {
  expect(undoSessionOrder(failed({ ruleSessionIds: ["1", "2"], aiSessionId: "3" }))).toEqual(["3", "2", "1"]);
});
