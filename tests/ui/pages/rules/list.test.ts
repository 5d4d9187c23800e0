import { fireEvent, render, screen } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";
import { toast } from "../../../../ui/components/toast.svelte";
import RulesPage from "../../../../ui/pages/rules/RulesPage.svelte";
import { startCore } from "../../core";
import { storedRule } from "./rule";

vi.mock("../../../../ui/rules/syncRules", () => ({ syncRules: () => {}, backgroundRuleSync: () => {} }));

test("the switch of a damaged rule, which the core keeps off, goes back and says why", async () => {
  const damaged = () => storedRule({ enabled: false, actions: [] });
  startCore({
    get_setting: () => null,
    get_rules: () => [damaged()],
    get_rule: damaged,
    set_rule_enabled: () => null,
  });
  render(RulesPage);
  await fireEvent.click(await screen.findByRole("switch", { name: "Enable Papers" }));
  await expect.poll(() => toast.list.at(-1)?.message).toContain("can no longer be read");
  screen.getByRole("switch", { name: "Enable Papers", checked: false });
});
