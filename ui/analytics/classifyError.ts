// Sorts error texts into a few kinds, for counting. The first row that fits wins.
const kClasses: [pattern: RegExp, error_code: string, error_category: string][] = [
  [/402|payment required/, "provider_402", "provider"],
  [/404|not_found|not found|model:/, "provider_404", "provider"],
  [/429|rate limit/, "rate_limit", "provider"],
  [/requires a signed-in account|sign in to continue|sign_in_required/, "auth_gate", "auth"],
  [/cannot connect to ollama|ollama request timed out/, "ollama_unreachable", "ollama"],
  [/permission denied|permission_denied/, "permission_denied", "filesystem"],
  [/max_tokens|failed to parse|json.*parse|parse.*json/s, "output_truncated", "parse"],
  [/context|too long/, "context_overflow", "input"],
  [/(?:)/, "other", "unknown"],
];

export function classifyError(error = "") {
  const [, error_code, error_category] = kClasses.find(([pattern]) => pattern.test(error.toLowerCase()))!;
  return { error_code, error_category };
}
