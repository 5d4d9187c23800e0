// The service's calls about teams, for the person who is signed in. All of them throw ServiceError.
import { t } from "../text/language.svelte";
import { auth, type Account, type Role, type Team } from "./account.svelte";
import {
  fieldsOf,
  isFields,
  listOf,
  readService,
  ServiceError,
  textOf,
  type Question,
} from "./serviceAnswer";

export interface Membership extends Team {
  name: string;
}

export interface Member {
  id: string;
  email: string;
  role: Role;
  status: "active" | "pending" | "suspended";
  joinedAt: string;
}

export interface Roster {
  name: string;
  members: Member[];
  policy: unknown;
}

export async function createTeam(name: string, billingEmail: string): Promise<Membership> {
  if (!auth.token) throw new ServiceError(401, t("team.client.signInToCreate"));
  const malformed = t("team.client.malformedTeam");
  const { team } = await readService("/api/v2/teams/", {
    body: { name, billing_email: billingEmail },
    texts: { 401: t("team.client.expiredCreate"), 500: t("team.client.faultCreate") },
    fallbacks: { 400: t("team.client.invalid"), 409: t("team.client.exists") },
    malformed,
  });
  if (!isFields(team)) throw new ServiceError(500, malformed);
  return { id: textOf(team["id"]), name: textOf(team["name"]), role: "owner" };
}

// The team that the service names when it refuses to make a second one.
export function existingTeamIn(failure: unknown): Membership | undefined {
  if (!(failure instanceof ServiceError) || failure.body["code"] !== "already_in_team") return undefined;
  const team = readMembership(failure.body["existing_team"]);
  return team.id ? team : undefined;
}

export async function listMyTeams(): Promise<Membership[]> {
  const { teams } = await ask("/api/v2/users/me/teams/", {
    texts: { 500: t("team.client.faultList") },
    malformed: t("team.client.malformedTeams"),
  });
  return listOf(teams).map(readMembership);
}

export async function getTeam(id: string): Promise<Roster> {
  if (!id) throw new ServiceError(404, t("team.client.notFound"));
  const { team, members, policy } = await ask(`/api/v2/teams/${encodeURIComponent(id)}/`, {
    texts: {
      403: t("team.client.notMember"),
      404: t("team.client.notFound"),
      500: t("team.client.faultLoad"),
    },
    malformed: t("team.client.malformedTeam"),
  });
  return {
    name: textOf(fieldsOf(team)["name"]),
    policy: policy ?? {},
    members: listOf(members).map(({ id, email, role, status, joined_at }) => ({
      id: textOf(id),
      email: textOf(email),
      role: readRole(role),
      status: status === "pending" || status === "suspended" ? status : "active",
      joinedAt: textOf(joined_at),
    })),
  };
}

// An empty id is the personal account. The tokens that come back replace the present ones.
export async function switchTeam(id: string): Promise<{ account: Account; team: Team | null }> {
  const malformed = t("team.client.malformedSwitch");
  const answer = await ask("/api/v2/auth/switch-team/", {
    body: { team_id: id },
    texts: { 404: t("team.client.notFound"), 500: t("team.client.faultSwitch") },
    fallbacks: { 403: t("team.client.notMemberOfThat") },
    malformed,
  });
  const user = fieldsOf(answer["user"]);
  const [token, refreshToken] = [textOf(answer["access_token"]), textOf(answer["refresh_token"])];
  if (!token) throw new ServiceError(500, malformed);
  const teamId = textOf(user["team_id"]);
  return {
    account: { token, refreshToken, email: textOf(user["email"]) || (auth.email ?? "") },
    team: teamId ? { id: teamId, role: readRole(user["role"]) } : null,
  };
}

export function readRole(role: unknown): Role {
  return role === "owner" || role === "admin" ? role : "member";
}

function readMembership(value: unknown): Membership {
  const { team_id, team_name, role } = fieldsOf(value);
  return { id: textOf(team_id), name: textOf(team_name), role: readRole(role) };
}

async function ask(path: string, question: Question) {
  const unknown = t("team.client.signIn");
  if (!auth.token) throw new ServiceError(401, unknown);
  return readService(path, { ...question, texts: { 401: unknown, ...question.texts } });
}
