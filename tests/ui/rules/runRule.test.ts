import { expect, test } from "vitest";
import type { RulesDryRunSummary } from "../../../ui/generated/commands";
import { displayPathUnder, isLargeChange, isOutsideRoot } from "../../../ui/rules/runDecision";
import { ruleRun, runRulesWithConfirmation } from "../../../ui/rules/runRule.svelte";
import { RunStop } from "../../../ui/rules/runStop.svelte";
import { repairStarterRules } from "../../../ui/rules/starterRules";
import { refuse, startCore } from "../core";
import { storedRule } from "../pages/rules/rule";

const summary = (filesMoved: number, filesChangedInPlace = 0) =>
  ({ filesMatched: filesMoved + filesChangedInPlace, filesMoved, filesChangedInPlace }) as RulesDryRunSummary;

test.each<[string, RulesDryRunSummary | null, boolean | undefined, string[], boolean?]>([
  ["ten moves run at once", summary(10, 50), undefined, ["execute_rule"]],
  ["eleven ask", summary(11), true, ["execute_rule_confirmed"]],
  ["who has seen nothing is asked about one move", summary(1), true, ["execute_rule_confirmed"], true],
  ["and about one new name", summary(0, 1), false, [], true],
  ["but not about nothing", summary(0), undefined, ["execute_rule"], true],
  ["a no runs nothing", summary(11), false, []],
  [
    "without a preview the core's own question is asked",
    null,
    true,
    ["execute_rule", "execute_rule_confirmed"],
  ],
  ["and can be declined", null, false, ["execute_rule"]],
])("%s", async (_, preview, answer, runs, asksAlways = false) => {
  const core = startCore({
    execute_rules_dry_run: () => preview ?? Promise.reject("broken"),
    execute_rule: () => (preview ? { status: "success" } : { status: "needs_confirmation", broadMatch: {} }),
    execute_rule_confirmed: () => ({ status: "success" }),
  });
  const running = runRulesWithConfirmation({
    ruleIds: ["r"],
    filePaths: [],
    rootPath: "/in",
    source: "test",
    alsoTags: false,
    stop: new RunStop(),
    asksAlways,
  });
  if (answer !== undefined) {
    await expect.poll(() => ruleRun.question).not.toBeNull();
    ruleRun.question!.resolve(answer);
  }
  expect(await running).toEqual(answer === false ? null : [{ status: "success" }]);
  expect(
    core.calls.map(({ command }) => command).filter((name) => /^execute_rule(_confirmed)?$/.test(name)),
  ).toEqual(runs);
  expect(ruleRun.isChecking).toBe(false);
});

test("whoever has seen nothing gets no run without a preview", async () => {
  const core = startCore({ execute_rules_dry_run: () => Promise.reject("broken") });
  const run = { ruleIds: ["r"], filePaths: [], rootPath: "/in", source: "test", alsoTags: false };
  await expect(runRulesWithConfirmation({ ...run, stop: new RunStop(), asksAlways: true })).rejects.toThrow();
  expect(core.calls.map(({ command }) => command)).toEqual(["execute_rules_dry_run"]);
});

test.each<[string, string, () => unknown, object | null]>([
  ["the check", "execute_rules_dry_run", () => refuse("Halted", "task.stopped"), null],
  ["a check that ends all the same", "execute_rules_dry_run", () => summary(1), null],
  ["the run before its first change", "execute_rule", () => refuse("Halted", "task.stopped"), null],
  ["a run that would ask", "execute_rule", () => ({ status: "needs_confirmation", broadMatch: {} }), null],
  ["the run midway, whose result counts", "execute_rule", () => ({ sessionId: "s" }), { sessionId: "s" }],
])("nothing more is started after a stop of %s", async (_, command, answer, result) => {
  const stop = new RunStop();
  const core = startCore({
    cancel_sort_task: () => true,
    execute_rules_dry_run: () => summary(1),
    [command]: () =>
      Promise.resolve()
        .then(() => stop.ask())
        .then(answer),
  });
  const run = { ruleIds: ["r"], filePaths: [], rootPath: "/in", source: "test", alsoTags: false, stop };
  expect(await runRulesWithConfirmation(run)).toEqual(result && [result]);
  const calls = core.calls.filter(({ command }) => /^(execute|cancel)_/.test(command));
  expect(calls.slice(-2).map(({ command }) => command)).toEqual([command, "cancel_sort_task"]);
  expect([stop.isPossible, stop.isAsked]).toEqual([false, false]);
});

test.each([
  ["rules.already_running", "same_rule"],
  ["rules.folder_busy", "same_folder"],
  ["rules.turned_off", undefined],
] as const)("a run that is refused with %s counts as busy because of %s", async (code, reason) => {
  const core = startCore({
    execute_rules_dry_run: () => summary(1),
    execute_rule: () => refuse("Not now.", code),
    track_event() {},
  });
  const run = { ruleIds: ["r"], filePaths: [], rootPath: "/in", source: "test", alsoTags: false };
  await expect(runRulesWithConfirmation({ ...run, stop: new RunStop() })).rejects.toThrow("Not now.");
  const refusals = core.calls.flatMap(({ args }) => {
    const { eventType, properties } = Object(args) as { eventType?: string; properties?: object };
    return eventType === "automation_run_refused_busy" ? [properties] : [];
  });
  expect(refusals).toEqual(reason ? [expect.objectContaining({ reason })] : []);
});

test("a change is large from 200 files on, when they are more than half", () => {
  expect([
    isLargeChange(summary(150, 50), 399),
    isLargeChange(summary(200), 400),
    isLargeChange(summary(199), 199),
  ]).toEqual([true, false, false]);
});

test.each([
  ["/home/in", "/home/in/", "in", false],
  ["/home/in/a/b", "/home/in", "a/b", false],
  ["/home/inbox", "/home/in", "/home/inbox", true],
  ["/home/In/a", "/home/in", "/home/In/a", true],
  ["/home/in\\a", "/home/in", "/home/in\\a", true],
])("%s in a run on %s is shown as %s", (path, root, shown, isOutside) => {
  expect([displayPathUnder(path, root), isOutsideRoot(path, root)]).toEqual([shown, isOutside]);
});

test("only starter rules are repaired, and again at the next start when that fails", async () => {
  const value = ".ZIP .rar .7z .tar .gz .tgz .bz2 .dmg .pkg".split(" ");
  const conditions = { operator: "ALL", conditions: [{ field: "file.extension", comparator: "in", value }] };
  const actions = [{ ...storedRule().actions[0]!, params: { destination: "My/Archives" } }];
  const rules = [
    storedRule(),
    storedRule({ conditions, actions }),
    storedRule({ id: "starter", conditions }),
  ];
  for (const works of [false, true]) {
    const core = startCore({
      get_setting: () => null,
      save_setting() {},
      get_rules: () => rules,
      update_rule: () => works || Promise.reject("full"),
    });
    await repairStarterRules();
    const argsOf = (name: string) =>
      core.calls.filter(({ command }) => command === name).map(({ args }) => args);
    expect(argsOf("update_rule")).toMatchObject([{ rule: { id: "starter", triggerType: "on_change" } }]);
    expect(argsOf("save_setting")).toHaveLength(works ? 1 : 0);
  }
});
