// What the codes of the AI step's errors say to a person.
import { codeOf, errorText, splitCode } from "../../../../bridge/failure";
import { t } from "../../../../text/language.svelte";
import { sayFailure } from "../../../../text/say";
import type { TextKey } from "../../../../text/tables";

// By the code with its message, or else by the code alone.
const kTexts: Record<string, TextKey> = {
  AI_STEP_PROMPT_REQUIRED: "aiStep.err.promptRequired",
  AI_STEP_AUTO_APPLY_NEEDS_APPROVAL: "aiStep.err.autoApplyNeedsApproval",
  AI_STEP_SPACE_NOT_FOUND: "aiStep.err.spaceNotFound",
  AI_STEP_RUN_NOT_FOUND: "aiStep.err.runNotFound",
  AI_STEP_RUN_NOT_PENDING: "aiStep.err.runNotPending",
  AI_STEP_DB: "aiStep.err.db",
  AI_STEP_FAILED: "aiStep.err.failed",
  AI_STEP_DAILY_CAP: "aiStep.err.dailyCapFiles",
  "AI_STEP_DAILY_CAP tokens": "aiStep.err.dailyCapTokens",
  AI_STEP_NOT_RUN: "aiStep.notRun.unknown",
  "AI_STEP_NOT_RUN not_active": "aiStep.notRun.notActive",
  "AI_STEP_NOT_RUN space_not_on_change": "aiStep.notRun.notOnChange",
  "AI_STEP_NOT_RUN drive_away": "aiStep.notRun.driveAway",
  "AI_STEP_NOT_RUN busy": "aiStep.notRun.busy",
  "AI_STEP_NOT_RUN nothing_left": "aiStep.notRun.nothingLeft",
};

export function aiStepErrorText(failure: unknown): string {
  const { code = "", text } = splitCode(errorText(failure));
  if (codeOf(failure)) return sayFailure(failure);
  const key = kTexts[`${code} ${text.trim()}`] ?? kTexts[code];
  return key ? t(key, { error: text, reason: text.trim() }) : text;
}

// The run is no longer there to be decided.
export function isSettledAlready(failure: unknown): boolean {
  const { code } = splitCode(errorText(failure));
  return code === "AI_STEP_RUN_NOT_PENDING" || code === "AI_STEP_RUN_NOT_FOUND";
}
