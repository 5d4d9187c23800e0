// What the administrator of the person's team has fixed for everybody:  isLocked("ai_provider")
import { call } from "../bridge/bridge";
import { auth } from "./account.svelte";

let lockedSettings = $state.raw<unknown[]>([]);

export function isLocked(setting: string): boolean {
  return lockedSettings.includes(setting);
}

export const hasLocks = () => lockedSettings.length > 0;

// As the core has kept it from last time.
export async function loadTeamPolicy() {
  use(await call("get_cached_policy").catch(() => null));
}

// The core hears of the team by this, so it is called after every change: what is corrected from then on is meant
// for that team. Without one it forgets what it has kept.
export async function refreshTeamPolicy() {
  const { token, teamId } = auth;
  if (!token) return;
  const policy = await call("fetch_team_policy", { token, teamId: teamId ?? "" }).catch(() =>
    teamId ? call("get_cached_policy").catch(() => null) : null,
  );
  if (auth.teamId === teamId) use(policy);
}

function use(policy: unknown) {
  const locked = (policy as { locked_settings?: unknown } | null)?.locked_settings;
  lockedSettings = Array.isArray(locked) ? locked : [];
}
