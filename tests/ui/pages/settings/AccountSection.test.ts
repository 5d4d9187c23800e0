import { fireEvent, render, screen, waitFor } from "@testing-library/svelte";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { auth, setSignedIn } from "../../../../ui/account/account.svelte";
import { resolveTeam } from "../../../../ui/account/membership.svelte";
import AccountSection from "../../../../ui/pages/settings/account/AccountSection.svelte";
import { backgroundRuleSync } from "../../../../ui/rules/syncRules";
import { fullSync } from "../../../../ui/sync/fullSync";
import { keptSync } from "../../../../ui/sync/syncState.svelte";
import { timeAgo } from "../../../../ui/sync/timeAgo";
import { setLocale } from "../../../../ui/text/language.svelte";
import { startCore } from "../../core";

const press = async (name: string) => fireEvent.click(await screen.findByRole("button", { name }));
const get_sync_status = () => ({ rulesPending: 1, rulesFailed: 0, lastSyncAt: null });

beforeEach(() => {
  setSignedIn({ token: "token", refreshToken: "", email: "ann@example.org" });
  keptSync.renew();
});

test("a sync goes on while the person is elsewhere, runs once, and then tells what failed", async () => {
  let answer!: (result: object) => void;
  const core = startCore({ get_sync_status, sync_rules: () => new Promise((resolve) => (answer = resolve)) });
  const first = render(AccountSection);
  await screen.findByText("Rules waiting to sync: 1");
  await press("Sync now");
  first.unmount();

  render(AccountSection);
  await press("Syncing...");
  answer({ errors: ["One", "Two"] });
  expect((await screen.findByRole("alert")).textContent).toContain("One\nTwo");
  screen.getByRole("button", { name: "Retry sync" });
  expect(core.calls.filter(({ command }) => command.startsWith("sync_"))).toHaveLength(1);
});

test("with a team both syncs run to their end, whichever fails", async () => {
  let graph = "";
  startCore({
    get_sync_status,
    get_or_create_device_id: () => "device",
    sync_rules: () => Promise.reject("disk full"),
    async sync_knowledge_graph({ teamId, deviceId }: { teamId: string; deviceId: string }) {
      await new Promise((resolve) => setTimeout(resolve));
      graph = `${teamId} ${deviceId}`;
      return { errors: ["Pull failed"] };
    },
  });
  await expect(fullSync("token", "team")).rejects.toThrow("disk full");
  expect(graph).toBe("team device");
});

test("syncs in the background are shared while they run, and never fail", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const sync_rules = vi.fn(() => Promise.reject("disk full"));
  startCore({ get_sync_status, sync_rules });
  await Promise.all(["a", "a", "b", null].map(backgroundRuleSync));
  await backgroundRuleSync("a");
  expect(sync_rules).toHaveBeenCalledTimes(3);
});

test("corrections for a team that one has left are no longer said to wait", async () => {
  const correctionsElsewhere = { harbor: 2, left: 3 };
  startCore({
    get_sync_status: () => ({ ...get_sync_status(), correctionsElsewhere }),
    fetch_team_policy: () => null,
    get_profile: () => ({}),
  });
  const teams = [{ team_id: "harbor", team_name: "Harbor Studio", role: "member" }];
  vi.stubGlobal("fetch", async () => Response.json({ teams }));
  onTestFinished(() => void vi.unstubAllGlobals());
  await resolveTeam();
  render(AccountSection);
  await screen.findByText("Corrections waiting until you work in their team again: 2");
});

test("the account is deleted only with its address typed, and a failure signs nobody out", async () => {
  const delete_account = vi.fn().mockRejectedValueOnce("No answer").mockResolvedValue({ status: "deleted" });
  startCore({ get_sync_status, delete_account, clear_auth_tokens: () => {} });
  render(AccountSection);
  await press("Delete Account");
  const type = (value: string) => fireEvent.input(screen.getByLabelText(/To confirm/), { target: { value } });
  await type("DELETE");
  await press("Delete my account");
  expect(delete_account).not.toHaveBeenCalled();

  await type(" Ann@Example.org ");
  await press("Delete my account");
  await screen.findByText("No answer");
  expect(auth.authenticated).toBe(true);
  await press("Delete my account");
  await waitFor(() => expect(auth.authenticated).toBe(false));
});

test.each([
  [4, "just now"],
  [59, "59s ago"],
  [90, "2 min ago"],
  [3_590, "1 hour ago"],
  [85_000, "1 day ago"],
])("a sync %i seconds ago was %s", (seconds, text) => {
  expect(timeAgo(new Date(0).toISOString(), seconds * 1000)).toBe(text);
});

test("the name on the account is shown, and only what was typed is saved", async () => {
  const core = startCore({
    get_sync_status,
    get_profile: () => ({ first_name: "Ann", last_name: "Lee" }),
    update_profile: () => ({}),
    track_event: () => {},
  });
  render(AccountSection);
  await screen.findByDisplayValue("Lee");
  await press("Save name");
  expect(screen.queryByText("Saved.")).toBeNull(); // Nothing was.
  await fireEvent.input(screen.getByLabelText("First name"), { target: { value: "Anna" } });
  await press("Save name");
  await screen.findByText("Saved.");
  const saved = core.calls.find(({ command }) => command === "update_profile");
  expect(saved?.args).toEqual({ token: "token", request: { first_name: "Anna" } });
});

test.each([
  ["de", ["given-name", "family-name"]],
  ["ko", ["family-name", "given-name"]],
  ["zh-TW", ["family-name", "given-name"]],
] as const)("in %s the name is asked for as it is said", async (code, order) => {
  startCore({ get_sync_status, save_setting: () => {}, get_profile: () => ({}) });
  await setLocale(code);
  onTestFinished(() => setLocale("en"));
  const { container } = render(AccountSection);
  const fields = [...container.querySelectorAll("input[autocomplete$=-name]")];
  expect(fields.map((field) => field.getAttribute("autocomplete"))).toEqual(order);
});
