import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { auth, setSignedIn, setSignedOut } from "../../../ui/account/account.svelte";
import { enterTeam, resolveTeam } from "../../../ui/account/membership.svelte";
import { createTeam, getTeam, listMyTeams, switchTeam } from "../../../ui/account/teamClient";
import { isLocked, loadTeamPolicy } from "../../../ui/account/teamPolicy.svelte";
import { startCore } from "../core";

const signIn = (claims = {}, email = "ann@example.com") =>
  setSignedIn({ token: `a.${btoa(JSON.stringify(claims))}.c`, refreshToken: "", email });
const serviceSays = (body: unknown, status = 200) =>
  vi.stubGlobal(
    "fetch",
    async () => new Response(typeof body === "string" ? body : JSON.stringify(body), { status }),
  );
const teams = (...ids: string[]) => ({
  teams: ids.map((team_id) => ({ team_id, team_name: team_id, role: "admin" })),
});
const kPolicy = { locked_settings: ["ai_strategy"] };

beforeEach(() => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  startCore({
    get_cached_policy: () => kPolicy,
    get_present_team: () => "a",
    fetch_team_policy: ({ teamId }: { teamId: string }) => (teamId ? kPolicy : null),
  });
  setSignedOut();
  signIn();
});
afterEach(() => vi.unstubAllGlobals());

const create = () => createTeam("a", "b");
test.each([
  [create, 409, "", "A team with that name or billing email already exists."],
  [create, 400, { message: "Too long." }, "Too long."],
  [create, 401, { detail: "No." }, "Your session has expired. Sign in again to create a team."],
  [create, 201, { team: 1 }, "Malformed team response"],
  [listMyTeams, 200, "<html>", "Malformed teams response"],
  [listMyTeams, 502, { detail: "  " }, "Request failed (502)"],
  [() => getTeam("a"), 403, { detail: "No." }, "Not a member of this team"],
  [() => getTeam("a"), 503, "Down for repairs", "Down for repairs"],
  [() => getTeam("a"), 502, "<!doctype html>\n<h1>Bad Gateway</h1>", "Request failed (502)"],
  [() => switchTeam("a"), 403, {}, "Not a member of that team."],
  [() => switchTeam("a"), 200, {}, "Malformed switch-team response"],
])("failure %# is told as a sentence, and signs nobody out", async (ask, status, body, sentence) => {
  serviceSays(body, status);
  await expect(ask()).rejects.toThrow(sentence);
  expect([auth.authenticated, auth.signInRequest]).toEqual([true, null]);
});

test("roles and states that nobody knows count as the plainest", async () => {
  serviceSays({ team: {}, members: [{ role: "viewer", status: "invited" }, null] });
  expect((await getTeam("a")).members).toMatchObject(Array(2).fill({ role: "member", status: "active" }));
});

test.each([
  [{}, teams("a"), "a"],
  [{}, teams("a", "b"), null],
  [{ team_id: "b" }, teams("a", "b"), "b"],
  [{ team_id: "" }, teams("a"), null],
  [{ team_id: "left" }, teams("a"), null],
  [{ team_id: "a", role: "owner" }, teams(), null],
])("with the claims %j and %j the team is %s, and so are the locks", async (claims, list, team) => {
  signIn(claims);
  await loadTeamPolicy();
  serviceSays(list);
  await resolveTeam();
  expect([auth.teamId, auth.role, isLocked("ai_strategy")]).toEqual([team, team && "admin", team !== null]);
});

test.each([
  [{ team_id: "a", role: "owner" }, "owner"],
  [{ team_id: "former", role: "owner" }, "member"],
  [{}, "member"],
])("team and locks hold while the service is out of reach, with the claims %j", async (claims, role) => {
  signIn(claims, "bob@example.com"); // Whose teams nobody has heard of yet.
  await loadTeamPolicy();
  vi.stubGlobal("fetch", () => Promise.reject(new Error("offline")));
  await expect(resolveTeam()).rejects.toMatchObject({ status: 0 });
  expect([auth.teamId, auth.role, isLocked("ai_strategy")]).toEqual(["a", role, true]);
});

test("the core hears of a team at once, also when the choice can't be kept", async () => {
  const { calls } = startCore({ fetch_team_policy: () => null });
  vi.stubGlobal("fetch", () => Promise.reject(new Error("offline")));
  enterTeam({ id: "new", name: "New", role: "owner" });
  await vi.waitFor(() =>
    expect(calls).toContainEqual({
      command: "fetch_team_policy",
      args: expect.objectContaining({ teamId: "new" }),
    }),
  );
});

test("whoever was removed from their team is in none, and that is kept as their choice", async () => {
  signIn({ team_id: "left" });
  const posted: unknown[] = [];
  vi.stubGlobal("fetch", (address: string, { body }: RequestInit = {}) => {
    if (address.endsWith("/teams/")) return Promise.resolve(Response.json(teams()));
    posted.push(JSON.parse(String(body)));
    return new Promise(() => {});
  });
  await resolveTeam();
  expect(auth.teamId).toBeNull();
  expect(posted).toEqual([{ team_id: "" }]);
});

test("a list that was asked for before a team was made does not take it away", async () => {
  let answer!: (response: Response) => void;
  const slow = new Promise<Response>((resolve) => (answer = resolve));
  vi.stubGlobal("fetch", (address: string) => (address.endsWith("/teams/") ? slow : new Promise(() => {})));
  const resolved = resolveTeam();
  enterTeam({ id: "new", name: "New", role: "owner" });
  answer(Response.json(teams()));
  await resolved;
  expect(auth.teamId).toBe("new");
});
