// What a failed call says to the user.

export function errorText(failure: unknown): string {
  if (typeof failure === "string") return failure;
  const message = (failure as { message?: unknown } | null | undefined)?.message;
  return typeof message === "string" ? message : String(failure);
}

// Some texts carry a code in front: "SORT_CANCELLED: The sort was stopped".
export function splitCode(text: string): { code?: string; text: string } {
  const match = /^([A-Z][A-Z0-9_]+):\s*(.*)$/s.exec(text);
  return match ? { code: match[1], text: match[2]! } : { text };
}
