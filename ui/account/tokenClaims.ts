// What a sign-in token says about its person. The pages only read it; the service is who checks it.

export function claimsOf(token: string): Record<string, unknown> {
  try {
    const payload = (token.split(".")[1] ?? "").replaceAll("-", "+").replaceAll("_", "/");
    const bytes = Uint8Array.from(atob(payload), (character) => character.charCodeAt(0));
    const claims: unknown = JSON.parse(new TextDecoder("utf-8", { fatal: true }).decode(bytes));
    return typeof claims === "object" && !Array.isArray(claims) ? { ...claims } : {};
  } catch {
    return {};
  }
}

// Some tokens name the address under a key of the vendor's own: "https://…/email".
export function emailOf(token: string): string {
  const claims = claimsOf(token);
  const own = Object.keys(claims).find((key) => key.endsWith("/email"));
  const emails = [claims["email"], own && claims[own]];
  return emails.find((email): email is string => typeof email === "string" && email.includes("@")) ?? "";
}
