// What the administrator of the person's team has fixed for everybody:  isLocked("ai_provider")
import { call } from "../bridge/bridge";

let lockedSettings = $state.raw<unknown[]>([]);

export function isLocked(setting: string): boolean {
  return lockedSettings.includes(setting);
}

export async function loadTeamPolicy() {
  const policy = (await call("get_cached_policy").catch(() => null)) as { locked_settings?: unknown } | null;
  lockedSettings = Array.isArray(policy?.locked_settings) ? policy.locked_settings : [];
}
