import { fireEvent, render, screen, within } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";
import { toast } from "../../../../ui/components/toast.svelte";
import { lastRunText } from "../../../../ui/pages/rules/list/lastRunText";
import RulesPage from "../../../../ui/pages/rules/RulesPage.svelte";
import { loadSpaces } from "../../../../ui/spaces/spaces.svelte";
import { click } from "../../click";
import { startCore } from "../../core";
import { storedRule } from "./rule";

Element.prototype.scrollIntoView = () => {};

const backgroundRuleSync = vi.hoisted(() => vi.fn());
vi.mock("../../../../ui/rules/syncRules", () => ({ syncRules: () => {}, backgroundRuleSync }));

test("a rule that is switched off is soon sent to the other computers", async () => {
  startCore({ get_setting: () => null, get_rules: () => [storedRule()], set_rule_enabled: () => null });
  render(RulesPage);
  const before = backgroundRuleSync.mock.calls.length;
  await fireEvent.click(await screen.findByRole("switch", { name: "Enable Papers" }));
  await expect.poll(() => backgroundRuleSync.mock.calls.length, { timeout: 3_000 }).toBe(before + 1);
});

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

test("what became of a run stands in the card of its rule until it is closed, and nowhere else", async () => {
  toast.clear();
  const done = { ruleId: "papers", sessionId: "s", status: "success", filesProcessed: 2, filesMatched: 2 };
  let run: () => object = () => ({ ...done, filesEvaluated: 2, actionLogs: [] });
  startCore({
    get_setting: () => null,
    get_rules: () => [storedRule(), storedRule({ id: "photos", name: "Photos" })],
    select_directory: () => "/home/ann/In",
    get_files_for_sorting: () => ({ files: [{ path: "/home/ann/In/a.pdf" }] }),
    execute_rules_dry_run: () => ({ filesMatched: 2, filesMoved: 2 }),
    execute_rule: () => run(),
  });
  render(RulesPage);
  const runPapers = async () => {
    await click((await screen.findAllByRole("button", { name: "Run now" }))[0]!);
    const question = within(await screen.findByRole("alertdialog"));
    question.getByText(/1 file will be evaluated/);
    await click(question.getByRole("button", { name: "Run" }));
  };
  const [papers, photos] = (await screen.findAllByRole("heading", { name: /^(Papers|Photos)$/ })).map(
    (heading) => within(heading.closest("li")!),
  );
  await runPapers();
  await papers!.findByText("Execution Complete");
  run = () => Promise.reject("The disk is full");
  await runPapers();
  await papers!.findByText("Execution failed: The disk is full");
  expect([toast.list, photos!.queryByRole("alert")]).toEqual([[], null]);
  await click(papers!.getByRole("button", { name: "Close" }));
  expect(papers!.queryByRole("alert")).toBeNull();
});

test("a rule that has just run doesn't say that it was 0 minutes ago", () => {
  const now = Date.now();
  expect([1_000, 60_000].map((age) => lastRunText(new Date(now - age).toISOString(), now))).toEqual([
    "just now",
    "1 min ago",
  ]);
});

test("a rule that a folder runs by itself says so, and in which folder", async () => {
  const runsPapers = { ruleIds: ["papers"], autoRunOnChange: true };
  const folders = [
    { id: "a", name: "Inbox", folderPath: "/in", ...runsPapers },
    { id: "b", name: "By hand", folderPath: "/by hand", ...runsPapers, autoRunOnChange: false },
  ];
  startCore({
    get_setting: () => null,
    get_rules: () => [storedRule(), storedRule({ id: "photos", name: "Photos" })],
    get_spaces: () => folders,
    get_watcher_status: () => ({}),
  });
  await loadSpaces();
  render(RulesPage);
  const card = async (name: string) => within((await screen.findByRole("heading", { name })).closest("li")!);
  (await card("Papers")).getByText("Automatic");
  (await card("Papers")).getByText("Runs on new files in “Inbox”");
  (await card("Photos")).getByText("Manual");
});
