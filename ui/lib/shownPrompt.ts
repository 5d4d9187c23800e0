// The prompt of an entry of History, for a person. Rules and the AI step end theirs with an id, by which they know
// their own output again.
const kWithId = /^((?:Rule|AI step): .+) \([0-9a-f-]{36}\)$/s;

export function shownPrompt(prompt: string | null | undefined): string {
  return (prompt ?? "").trim().replace(kWithId, "$1");
}
