// What the core's answer to a list of renames or moves means for the card. When they are stopped the core puts
// them back itself, and counts as done only what could not go back.
import { analytics } from "../../../analytics/analytics";
import { asApplyError } from "../../../bridge/applyError";
import { isAnswerLost } from "../../../bridge/failure";
import { sayAll, sayFailure } from "../../../text/say";
import { runTask } from "../../../bridge/runTask";
import type { MoveRequest, MoveResult, SaidPhrase } from "../../../generated/commands";
import { showDiskAccess } from "../../../state/diskAccess.svelte";
import type { TextKey } from "../../../text/tables";
import type { Applied, Folder } from "../../model/blocks";
import { finish, type TurnContext } from "../../model/turn";
import { t } from "../../words/words";
import type { Outcome } from "./plan";
import { sentences as joined } from "../../../text/language.svelte";

export interface Wording {
  failed: TextKey; // With {error}.
  forbidden: TextKey;
  stopped: TextKey;
  stoppedKept: TextKey;
  nothing: TextKey;
}

export interface Tally {
  done: number;
  sessionId: string | null;
  errors: string[];
  errorPhrases?: (SaidPhrase | null)[];
  cancelled: boolean;
  stayed: number;
}

// `sentences` tell of a run that did something and was not stopped.
export function outcomeOf(
  { done, sessionId, errors: texts, errorPhrases, cancelled, stayed }: Tally,
  wording: Wording,
  counts: Omit<Applied, "at" | "sessionId">,
  sentences: string[],
): Outcome {
  const errors = sayAll(texts, errorPhrases);
  const [first] = errors;
  if (done === 0 && cancelled) return { status: "ready", text: t(wording.stopped) };
  if (done === 0)
    return { status: "failed", error: first ? t(wording.failed, { error: first }) : t(wording.nothing) };
  const said = cancelled ? [errors.at(-1) ?? t(wording.stoppedKept, { count: done })] : [...sentences, first];
  const text = joined(said);
  if (cancelled && !sessionId) return { status: "stale", text, mayHaveMoved: true };
  return { status: "applied", text, stayed, applied: { ...counts, sessionId: sessionId ?? "" } };
}

export function failureOf(failure: unknown, wording: Pick<Wording, "failed" | "forbidden">): Outcome {
  if (isAnswerLost(failure)) return cutOff();
  const refusal = asApplyError(failure);
  if (refusal?.kind !== "permission_denied") {
    return { status: "failed", error: t(wording.failed, { error: sayFailure(failure) }) };
  }
  analytics.trackPermissionError({ platform: refusal.platform, operation: refusal.operation });
  showDiskAccess(refusal.path);
  return { status: "failed", error: t(wording.forbidden) };
}

export async function applyMoves(
  turn: TurnContext,
  { folder, instruction }: { folder: Folder; instruction: string },
  rows: readonly MoveRequest[],
  wording: Pick<Wording, "failed" | "stoppedKept" | "nothing">,
  describe: (result: MoveResult) => string[],
): Promise<Outcome> {
  const moves = rows.map(({ sourcePath, targetFolder }) => ({
    sourcePath,
    targetFolder,
    numberIfTaken: true,
  }));
  const all: Wording = {
    ...wording,
    forbidden: "chatHome.sort.error.permission",
    stopped: "chatHome.sort.applied.stopped",
  };
  try {
    const result = await finish(
      turn,
      runTask("apply_moves", { basePath: folder.path, moves, prompt: instruction || null }),
    );
    const { movedItems: done, failedItems: failed, skippedItems } = result;
    const counts = { filesMoved: done, filesRenamed: 0, failed };
    return outcomeOf({ ...result, done, stayed: failed + skippedItems }, all, counts, describe(result));
  } catch (failure) {
    return failureOf(failure, all);
  }
}

// Nobody has heard how it ended.
export function cutOff(): Outcome {
  return { status: "stale", text: t("chatHome.engine.restart.applyInterrupted"), mayHaveMoved: true };
}

export function notPutBack(): Outcome {
  return { status: "stale", text: t("chatHome.sort.error.restoreIncomplete"), mayHaveMoved: true };
}
