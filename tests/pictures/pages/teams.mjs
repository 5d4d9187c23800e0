// Teams: their section of the settings, the switcher, an invitation, and the referral link.

export function answers(core) {
  // What the service answers to the pages' own calls, by the end of their paths: JSON, or a Response.
  core.service = { "/users/me/teams/": () => ({ teams: [] }) };
  const { fetch } = window;
  window.fetch = async (address, options) => {
    const path = Object.keys(core.service).find((path) => String(address).endsWith(path));
    if (!path) return fetch(address, options);
    const answer = await core.service[path]();
    return answer instanceof Response ? answer : Response.json(answer);
  };

  const id = "0b6f3b1e-6c0a-4f7e-9a51-3c9d2f1b7a60";
  const member = (email, role, days) => ({ email, role, status: "active", joined_at: core.ago(days * 1440) });
  core.joinTeam = (colleagues = true, otherTeams = []) => {
    const teams = [{ team_id: id, team_name: "Harbor Studio", role: "owner" }, ...otherTeams];
    core.service["/users/me/teams/"] = () => ({ teams });
    core.service[`/teams/${id}/`] = async () => ({
      team: { name: "Harbor Studio" },
      members: [
        member((await core.load_auth_tokens()).email, "owner", 200),
        member("maximilian.von-hohenberg@harbor-studio.example.com", "admin", 40),
        member("noor@example.com", "member", 1),
      ].slice(0, colleagues ? 3 : 1),
    });
    return id;
  };
  core.service["/invites/good/preview/"] = () => ({
    team_name: "Harbor Studio",
    inviter_email: "ines@example.com",
    email: "noor@example.com",
    role: "member",
  });
  core.service["/referral/me"] = () => ({
    shareUrl: "http://127.0.0.1:9/auth/register?ref=5e0c71a94b2d",
    invited: 3,
  });
}

async function typePasswords({ page, text }, first, second = first) {
  await page.getByLabel(text("auth.passwordLabel"), { exact: true }).fill(first);
  await page.getByLabel(text("adminAccess.confirmLabel")).fill(second);
}

export const states = [
  { name: "team-create", path: "/settings#team" },
  { name: "team-roster", path: "/settings#team", core: (core) => core.joinTeam() },
  { name: "team-alone", path: "/settings#team", core: (core) => core.joinTeam(false) },
  {
    name: "team-roster-failed",
    path: "/settings#team",
    core: (core) => (core.service[`/teams/${core.joinTeam()}/`] = () => new Response("", { status: 500 })),
  },
  {
    name: "team-pick",
    path: "/settings#team",
    core: (core) => core.joinTeam(true, [{ team_id: "b", team_name: "Choir", role: "member" }]),
  },
  {
    name: "team-long-name",
    path: "/entities",
    core(core) {
      const id = core.joinTeam();
      const team_name = "Abernathy, Kowalczewski and Daughters, Attorneys at Law";
      core.service["/users/me/teams/"] = () => ({ teams: [{ team_id: id, team_name, role: "owner" }] });
      core.lackModel();
    },
  },
  {
    name: "team-offline",
    path: "/settings#team",
    core: (core) => (core.service["/users/me/teams/"] = () => Promise.reject(new Error("offline"))),
  },
  {
    name: "team-switcher",
    path: "/settings#general",
    core(core) {
      core.joinTeam();
      core.fetch_team_policy = () => ({ locked_settings: ["analytics_opt_in"] });
    },
    steps: ({ page }) => page.getByRole("button", { name: "Harbor Studio", exact: true }).click(),
  },
  {
    name: "team-switcher-without-team",
    path: "/refer",
    steps: ({ press }) => press("teamSwitcher.personal"),
  },
  {
    name: "team-admin-access",
    path: "/settings#admin-access",
    steps: (person) => typePasswords(person, "correct horse", "correct"),
  },
  {
    name: "team-admin-access-done",
    path: "/settings#admin-access",
    core: (core) => (core.service["/set-password/"] = () => ({})),
    async steps(person) {
      await typePasswords(person, "correct horse");
      await person.press("adminAccess.setPassword");
    },
  },
  { name: "team-invite", path: "/invite/good", core: (core) => (core.load_auth_tokens = () => null) },
  {
    name: "team-invite-wrong-password",
    path: "/invite/good",
    core: (core) => (core.accept_team_invite = () => core.refuse("service.wrong_password")),
    async steps(person) {
      await typePasswords(person, "correct horse");
      await person.press("invite.accept");
    },
  },
  {
    name: "team-invite-invalid",
    path: "/invite/old",
    core: (core) => (core.service["/invites/old/preview/"] = () => new Response("", { status: 404 })),
  },
  { name: "team-refer", path: "/refer" },
  {
    name: "team-refer-failed",
    path: "/refer",
    core: (core) => (core.service["/referral/me"] = () => Promise.reject(new Error("offline"))),
  },
];
