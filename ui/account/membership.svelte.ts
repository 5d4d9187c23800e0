// Which team the person works in. It is found after a sign-in, chosen by hand, and lost when they are removed.
// The team's locks come and go with it; while the service cannot be asked, those of last time hold.
import { call } from "../bridge/bridge";
import { auth, setTeam, type Team } from "./account.svelte";
import { replaceTokens } from "./session";
import { listMyTeams, readRole, switchTeam, type Membership } from "./teamClient";
import { refreshTeamPolicy } from "./teamPolicy.svelte";
import { claimsOf } from "./tokenClaims";

let known = $state.raw<{ email: string | null; teams: Membership[] }>();
let changes = 0; // An answer that was asked for before a change by hand says nothing any more.

export const membership = {
  // All of the person's teams; undefined until the service has told them.
  get teams(): Membership[] | undefined {
    return auth.authenticated && known?.email === auth.email ? known.teams : undefined;
  },
};

// Asks the service for the person's teams and settles which one they work in. Throws ServiceError.
export async function resolveTeam(): Promise<void> {
  const [email, changesBefore] = [auth.email, changes];
  const teams = await listMyTeams().catch(async (failure) => {
    // At a start: the team of last time.
    const last = await call("get_present_team").catch(() => "");
    if (last && auth.token && auth.email === email && !auth.teamId && !membership.teams) {
      const { team_id: id, role } = claimsOf(auth.token); // It may not name that team.
      setTeam({ id: last, role: readRole(id === last && role) });
    }
    throw failure;
  });
  if (!auth.token || auth.email !== email || changes !== changesBefore) return;
  known = { email, teams };
  const chosen = auth.teamId ?? claimsOf(auth.token)["team_id"];
  const team = pickTeam(teams, chosen);
  setTeam(team);
  // What was settled here is their choice from now on. Else the next invitation would settle it anew.
  if ((team?.id ?? "") !== (chosen ?? "")) {
    chooseTeam(team?.id ?? "").catch((failure) => console.warn("[team] the choice is not kept:", failure));
  }
  await refreshTeamPolicy();
}

// A token without the claim is of somebody who has not chosen yet. An empty claim is a choice: no team. Whoever was
// removed from their team works for no other one unasked: what they correct next may not be meant for it.
function pickTeam(teams: Membership[], chosen: unknown): Team | null {
  const team = teams.find(({ id }) => id === chosen);
  return team ?? (teams.length === 1 && chosen == null ? teams[0]! : null);
}

// An empty id is the personal account. The choice outlasts a restart, in the tokens. Throws ServiceError.
export async function chooseTeam(id: string): Promise<void> {
  const { email } = auth;
  const { account, team } = await switchTeam(id);
  if (auth.email !== email) return; // Signed out meanwhile.
  ++changes;
  setTeam(team);
  await replaceTokens(account);
  await refreshTeamPolicy();
}

// For a team that the service has just named as theirs. It holds at once, also if the choice cannot be kept.
export function enterTeam(team: Membership) {
  ++changes;
  const others = membership.teams?.filter(({ id }) => id !== team.id) ?? [];
  known = { email: auth.email, teams: [...others, team] };
  setTeam(team);
  void refreshTeamPolicy();
  chooseTeam(team.id).catch((failure) => console.warn("[team] the choice is not kept:", failure));
}
