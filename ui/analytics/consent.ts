// What the person has agreed to. A choice is stored as "true" or "false", "|" and its time; until there is one,
// the law of the place decides.
import { call } from "../bridge/bridge";
import { analytics } from "./analytics";

export function hasConsented(
  stored: string | null | undefined,
  timeZone = Intl.DateTimeFormat().resolvedOptions().timeZone,
): boolean {
  return stored ? stored.split("|")[0] !== "false" : !isEuropean(timeZone);
}

// Each window tracks on its own, and has to ask what the person has chosen. While that cannot be read, they may have
// refused.
export async function followAnalyticsChoice() {
  const isGiven = await call("get_setting", { key: "privacy_analytics_opt_in" }).then(
    (choice) => hasConsented(choice),
    () => false,
  );
  analytics.setOptIn(isGiven);
}

export function consentToStore(isGiven: boolean): string {
  return `${isGiven}|${new Date().toISOString()}`;
}

// When the choice was made; nothing when there was none, or its time is not known.
export function consentTime(stored: string | null): Date | undefined {
  const time = new Date(stored?.split("|")[1] ?? "");
  return Number.isNaN(time.getTime()) ? undefined : time;
}

// The service keeps a hash of the very text that the person has read.
export async function recordConsent(
  token: string,
  consentType: string,
  consentVersion: string,
  text: string,
) {
  const hash = await crypto.subtle.digest("SHA-256", new TextEncoder().encode(text));
  const digits = [...new Uint8Array(hash)].map((byte) => byte.toString(16).padStart(2, "0"));
  await call("record_consent", {
    token,
    consentType,
    consentVersion,
    consentTextHash: digits.join(""),
    appVersion: await call("plugin:app|version").catch(() => "0.0.0"),
    platform: navigator.platform || "unknown",
  });
}

function isEuropean(timeZone: string): boolean {
  return /^(Europe\/|Atlantic\/(Azores|Canary|Madeira|Faroe|Reykjavik))/.test(timeZone);
}
