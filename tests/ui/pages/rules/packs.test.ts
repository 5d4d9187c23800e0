import { fireEvent, render, screen, within } from "@testing-library/svelte";
import { beforeEach, expect, test, vi } from "vitest";
import { setSignedIn } from "../../../../ui/account/account.svelte";
import { toast } from "../../../../ui/components/toast.svelte";
import type { Rule } from "../../../../ui/generated/commands";
import RulesPage from "../../../../ui/pages/rules/RulesPage.svelte";
import { startCore } from "../../core";
import { storedRule } from "./rule";

const syncRules = vi.hoisted(() => vi.fn<(token: string) => Promise<void>>());
vi.mock("../../../../ui/rules/syncRules", () => ({ syncRules, backgroundRuleSync: () => {} }));
Element.prototype.scrollIntoView = () => {};

const signIn = (email: string) => setSignedIn({ token: `token of ${email}`, refreshToken: "", email });
const press = async (name: string | RegExp, role = "button") =>
  fireEvent.click(await screen.findByRole(role, { name }));
const type = (label: RegExp, value: string) =>
  fireEvent.input(screen.getByLabelText(label), { target: { value } });

beforeEach(() => {
  signIn("ann@example.org");
  syncRules.mockReset().mockResolvedValue();
});

test("a pack is voted for once, and an import whose sync fails says so until it works", async () => {
  const pack = { id: "7", name: "Paperwork", author: "auth0|1", votes: 2, rules_count: 1, description: null };
  let rules: Rule[] = [];
  let answer = {};
  const core = startCore({
    get_setting: () => null,
    get_rules: () => rules,
    get_rule_packs: () => [pack],
    vote_rule_pack: () => ({}),
    import_rule_pack: () => answer,
  });
  render(RulesPage);
  await press("Browse marketplace");
  await screen.findByText(/Community/);
  const vote = screen.getByRole("button", { name: "Vote for Paperwork, 2" });
  vote.click();
  vote.click();
  await within(vote).findByText("3");
  expect(core.calls.filter(({ command }) => command === "vote_rule_pack")).toHaveLength(1);

  await press("Import");
  await expect.poll(() => toast.list.at(-1)?.message).toContain("did not confirm the import");
  answer = { imported_rules: 1 };
  syncRules.mockRejectedValueOnce("offline");
  await press("Import");
  await screen.findByText(/this device still needs to sync/);
  rules = [storedRule()];
  await press("Retry sync");
  await screen.findByRole("link", { name: "Papers" });
  expect(screen.queryByText(/still needs to sync/)).toBeNull();
});

test("a pack's rules read like one's own; an older service is quoted", async () => {
  const { conditions, actions } = storedRule();
  startCore({
    get_setting: () => null,
    get_rules: () => [],
    get_rule_packs: () => [{ id: "7", name: "Paperwork", rules_count: 2, description: null }],
    get_rule_pack: () => ({
      rules: [
        {
          name: "New",
          conditions,
          actions,
          scope_glob_pattern: "*.pdf",
          condition_summary: "file.name is x",
        },
        { name: "Old", condition_summary: "file.extension equals", action_summary: "move" },
      ],
    }),
  });
  render(RulesPage);
  await press("Browse marketplace");
  await press("View rules");
  await screen.findByText("If");
  screen.getByText("Additional saved scope: *.pdf");
  screen.getByText("file.extension equals");
  expect(screen.queryByText("file.name is x")).toBeNull();
});

async function review(stored: () => Rule) {
  const core = startCore({
    get_setting: () => null,
    get_rules: () => [stored()],
    get_rule: stored,
    publish_rule_pack: () => ({ id: 7, is_published: true, title: "Paperwork", rule_count: 1 }),
  });
  render(RulesPage);
  await press("Share a rule", "tab");
  await press("Review listing");
  await screen.findByText("Choose at least one saved rule.");
  await press("Papers", "checkbox");
  await type(/^Listing title/, " Paperwork ");
  await type(/^Description/, "Papers go where they belong.");
  await type(/^Category/, "Finance");
  await type(/^Tags/, "a, a, b");
  await press("Review listing");
  await screen.findByText("Review your marketplace listing");
  return () => core.calls.filter(({ command }) => command === "publish_rule_pack").map(({ args }) => args);
}

async function publish() {
  await press(/^I have reviewed/, "checkbox");
  await press("Publish to marketplace");
}

test("only what was reviewed is published", async () => {
  let rule = storedRule();
  const published = await review(() => rule);
  rule = storedRule({ description: "Ask ann@example.org" });
  await publish();
  await screen.findByText(/A saved rule changed during sync/);
  screen.getByText(/possible personal path or email address/);
  expect(published()).toEqual([]);

  await publish();
  await screen.findByText("Your rule pack is published");
  expect(published()).toMatchObject([
    { data: { title: "Paperwork", tags: ["a", "b"], rule_ids: ["papers"] } },
  ]);
});

test("nothing is published for another account than the one that reviewed", async () => {
  const published = await review(storedRule.bind(null, {}));
  signIn("bob@example.org");
  await publish();
  await screen.findByText(/Your account changed/);
  expect(published()).toEqual([]);
});

test("a rule with nested groups cannot be agreed to", async () => {
  await review(() => storedRule({ conditions: { operator: "ALL", children: [storedRule().conditions] } }));
  expect(screen.getByRole<HTMLInputElement>("checkbox").disabled).toBe(true);
});
