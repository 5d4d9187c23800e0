// A run in words: its counts and notes, where each file goes, and how it ended.
import { Failure } from "../../../../bridge/failure";
import type {
  ActionDescription,
  AiStepApplyResult,
  CombinedPreview,
  PreviewRow,
  SaidPhrase,
} from "../../../../generated/commands";
import { ageOf } from "../../../../lib/age";
import { joinPath, nameOf } from "../../../../lib/paths";
import { modelTrouble } from "../../../../plan/recovery";
import { ai } from "../../../../state/ai.svelte";
import { locale, number, t } from "../../../../text/language.svelte";
import { say, sayAll } from "../../../../text/say";
import type { TextKey } from "../../../../text/tables";
import { filesChangedCount, filesFailedCount } from "./rows";

const kAges = {
  seconds: "aiStep.time.justNow",
  minutes: "aiStep.time.minutes",
  hours: "aiStep.time.hours",
} as const;

const kEngines = new Map([
  ["cloud", "Quorva Cloud"],
  ["ollama", "Ollama"],
  ["lmstudio", "LM Studio"],
  ["byok", "BYOK"],
]);

// That of the window names the model, too, and holds while the same engine is in use.
function engineLabel(engine: string): string {
  return (!ai.engine.startsWith(engine) && kEngines.get(engine)) || ai.label;
}

export function summaryLine({ counts, aiStep }: CombinedPreview): string {
  const summary = t("aiStep.preview.summary", {
    rules: t("aiStep.preview.ruleCount", { count: counts.ruleRows }),
    ai: t("aiStep.preview.aiCount", { count: number(counts.aiRows) }),
    fallback: t("aiStep.preview.fallbackCount", { count: number(counts.fallbackRows) }),
  });
  if (!aiStep.ran || !aiStep.engine) return summary;
  const seconds = Math.max(1, Math.round(aiStep.ms / 1000));
  return `${summary} · ${t("aiStep.preview.engine", { engine: engineLabel(aiStep.engine), seconds })}`;
}

export function runNotes(preview: CombinedPreview): string[] {
  const { counts, rows, warnings, warningPhrases } = preview;
  const { skippedReason, error, errorPhrase } = preview.aiStep;
  // Earlier versions have stored no phrases.
  const isSaidAbove = (warning: string, phrase: SaidPhrase | null = null) =>
    phrase ? phrase.code === "ai_step.did_not_run" : Boolean(error) && warning.endsWith(error!);
  const isWorthSaying = skippedReason && (skippedReason !== "no_leftovers" || rows.length > 0);
  return [
    ...(error
      ? [t("aiStep.skipped.failedBecause", { error: modelTrouble(new Failure({ error, ...errorPhrase })) })]
      : isWorthSaying
        ? [t(`aiStep.skipped.${skippedReason}`)]
        : []),
    ...counted("aiStep.preview.carriedOver", counts.carriedOver),
    ...counted("aiStep.preview.cappedByDaily", counts.cappedByDaily),
    ...counted("aiStep.preview.skippedFiled", counts.skippedAlreadyFiled + counts.skippedAiOutput),
    ...sayAll(warnings, warningPhrases).filter((_, i) => !isSaidAbove(warnings[i]!, warningPhrases?.[i])),
  ];
}

export function badgeText({ kind, label }: PreviewRow): string {
  if (kind === "rule") return t("aiStep.badge.rule", { label });
  return kind === "ai" ? t("aiStep.badge.ai") : label || t("aiStep.badge.fallback");
}

// Where the file goes, and below that what else happens to it and why.
export function rowOutcome(row: PreviewRow): { target: string; details: string } {
  const actions = (row.ruleActions ?? []).filter(({ skipped }) => !skipped);
  const described = (some: typeof actions) =>
    some.map(({ description, descriptionPhrase }) => say(description, descriptionPhrase));
  const target = row.kind !== "rule" && !row.moves ? t("aiStep.preview.staysHere") : row.targetRelative;
  const reason = row.reason && say(row.reason, row.reasonPhrase);
  if (target === null || target === undefined) {
    return { target: described(actions).join("; ") || t("aiStep.preview.staysHere"), details: reason || "" };
  }
  const details = [...described(actions.filter(({ targetPath }) => !targetPath)), reason];
  const name = row.aiRefined ? "" : nameWithNumber(actions);
  return {
    target: name ? joinPath(target, name).replace(/^\//, "") : target || t("aiStep.preview.top"),
    details: details.filter(Boolean).join("; "),
  };
}

// Which a file gets where it is moved to, because another one has its name there.
function nameWithNumber(actions: ActionDescription[]): string {
  const move = actions.findLast(({ targetPath }) => targetPath);
  const { from = "", to = "" } = Object(move?.details) as { from?: string; to?: string };
  return nameOf(from) === nameOf(to) ? "" : nameOf(to);
}

export function resultLines(result: AiStepApplyResult): string[] {
  const { error, errorPhrase, aiFilesMoved, ruleFilesProcessed } = result;
  const moved = {
    count: filesChangedCount(result),
    rules: number(ruleFilesProcessed),
    ai: number(aiFilesMoved),
  };
  return [
    result.status === "failed" ? t("aiStep.result.failed") : t("aiStep.result.moved", moved),
    ...counted("aiStep.result.failedFiles", filesFailedCount(result)),
    ...counted("aiStep.result.missing", result.filesMissing),
    ...sayAll(result.held ?? [], result.heldPhrases),
    ...counted("aiStep.result.skipped", result.aiFilesSkipped),
    ...(error ? [say(error, errorPhrase)] : []),
  ];
}

export function runAge(createdAt: string, now: number): string {
  const age = ageOf(createdAt, now);
  if (!age) return "";
  if (age.unit === "days") return new Date(createdAt).toLocaleDateString(locale.current);
  return t(kAges[age.unit], { count: age.count });
}

export function formatElapsed(ms: number): string {
  const seconds = Math.max(0, Math.floor(ms / 1000));
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`;
}

function counted(key: TextKey, count: number): string[] {
  return count > 0 ? [t(key, { count })] : [];
}
