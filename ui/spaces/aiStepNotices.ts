// Tells what the AI step of a Space did by itself, on whichever page the person is.
import { analytics } from "../analytics/analytics";
import { listen } from "../bridge/bridge";
import { toast } from "../components/toast.svelte";
import type { Events } from "../generated/commands";
import { onOneLine } from "../lib/paths";
import { navigate, route } from "../state/router.svelte";
import { t } from "../text/language.svelte";
import { undoAndTell } from "../undo/undoAndTell";
import { filedText } from "./filedText";
import { spaceAddress } from "./spaces.svelte";

const kShown = 30_000; // ms
const kUntilClosed = 0;

// A Space has at most one notice of each of these kinds.
type Kind = "review" | "disabled" | "capped";
const kApplied = "ai-step:applied:"; // And the id of the run.
const keyOf = (kind: Kind, spaceId: string) => `ai-step:${kind}:${spaceId}`;

export async function watchAiStep() {
  await listen("ai-step-review-ready", ({ payload }) => askForReview(payload));
  await listen("ai-step-applied", ({ payload }) => tellApplied(payload));
  await listen("ai-step-disabled", ({ payload: { spaceId, spaceName, reason } }) => {
    const text = t("aiStep.toast.disabled", { space: onOneLine(spaceName), reason: trippedText(reason) });
    toast.withAction(text, opening(spaceId), "warning", kUntilClosed, keyOf("disabled", spaceId));
  });
  await listen("ai-step-capped", ({ payload: { spaceId, spaceName, cap, waiting } }) => {
    const key = cap === "tokens" ? "aiStep.toast.cappedTokens" : "aiStep.toast.cappedFiles";
    const text = t(key, { space: onOneLine(spaceName), count: waiting });
    toast.withAction(text, opening(spaceId), "warning", kShown, keyOf("capped", spaceId));
  });
}

// The person has done on the page what it asks for.
export function dropNotice(kind: Kind, spaceId: string) {
  const notice = toast.list.find(({ key }) => key === keyOf(kind, spaceId));
  if (notice) toast.remove(notice.id);
}

// Activity is open, and lists what was filed.
export function dropApplied() {
  for (const { id, key } of [...toast.list]) if (key?.startsWith(kApplied)) toast.remove(id);
}

// Why the step has turned itself off.
export function trippedText(reason: string): string {
  return t(`aiStep.tripped.${reason === "failures" || reason === "leftover_rate" ? reason : "unknown"}`);
}

function opening(spaceId: string) {
  return { label: t("aiStep.toast.open"), run: () => navigate(spaceAddress(spaceId)) };
}

function askForReview({ spaceId, spaceName, runId, fileCount }: Events["ai-step-review-ready"]) {
  analytics.track("ai_step_review_ready_shown", { files: fileCount });
  const text = t("aiStep.toast.reviewReady", { space: onOneLine(spaceName), count: fileCount });
  const run = () => navigate(`${spaceAddress(spaceId)}&review=${encodeURIComponent(runId)}`);
  toast.withAction(text, { label: t("aiStep.toast.review"), run }, "info", kShown, keyOf("review", spaceId));
}

function tellApplied(news: Events["ai-step-applied"]) {
  const { sessionId, filesMoved } = news;
  if (route.path === "/history") return;
  const source = "ai_step_toast";
  async function undo() {
    if (!sessionId || !(await undoAndTell(source, [sessionId]))) return;
    analytics.track("ai_step_undone", { source, sessions: 1, restored: filesMoved });
  }
  const text = filedText("aiStep.toast.applied", news, filesMoved);
  toast.withAction(text, { label: t("aiStep.result.undo"), run: undo }, "info", kShown, kApplied + sessionId);
}
