// Sorts failures into a few kinds, for counting. What the core says counts by its phrase, or by the cause in that.
import { Failure } from "../bridge/failure";
import type { PhraseCode, SaidPhrase } from "../generated/commands";

interface Class {
  error_code: string;
  error_category: string;
}

export const kDenied: Class = { error_code: "permission_denied", error_category: "filesystem" };
export const kOther: Class = { error_code: "other", error_category: "unknown" };

const kGone: Class = { error_code: "provider_404", error_category: "provider" }; // Also for files: so it is stored.
const kTruncated: Class = { error_code: "output_truncated", error_category: "parse" };

const kClasses: { [code in PhraseCode]?: Class } = {
  "apply.denied": kDenied,
  "apply.not_found": kGone,
  "files.gone": kGone,
  "llm.busy": { error_code: "rate_limit", error_category: "provider" },
  "llm.cut_short": kTruncated,
  "llm.no_credit": { error_code: "provider_402", error_category: "provider" },
  "llm.no_such_model": kGone,
  "llm.sign_in": { error_code: "auth_gate", error_category: "auth" },
  "llm.too_much": { error_code: "context_overflow", error_category: "input" },
  "merge.denied": kDenied,
  "rule_draft.unreadable": kTruncated,
  "rules.gone": kGone,
  "spaces.gone": kGone,
  "system.no_permission": kDenied,
  "undo.no_such_session": kGone,
};

export function classifyError(failure: unknown): Class {
  return (failure instanceof Failure && failure.phrase && classOf(failure.phrase)) || kOther;
}

function classOf({ code, facts }: SaidPhrase): Class | undefined {
  if (code === "llm.no_server" && facts["server"] === "Ollama")
    return { error_code: "ollama_unreachable", error_category: "ollama" };
  const { cause } = facts;
  return kClasses[code] ?? (typeof cause === "object" ? classOf(cause) : undefined);
}
