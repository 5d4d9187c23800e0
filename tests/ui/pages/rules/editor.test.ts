import { fireEvent, render, screen, within } from "@testing-library/svelte";
import { beforeAll, expect, test } from "vitest";
import type { Rule, Space } from "../../../../ui/generated/commands";
import { Editor } from "../../../../ui/pages/rules/editor/editor.svelte";
import { draftOf } from "../../../../ui/pages/rules/logic/draft";
import { SpaceChoice } from "../../../../ui/pages/rules/editor/spaceChoice.svelte";
import TriggerSection from "../../../../ui/pages/rules/editor/TriggerSection.svelte";
import { Trial } from "../../../../ui/pages/rules/editor/trial.svelte";
import { RunNow } from "../../../../ui/pages/rules/list/runNow.svelte";
import EditorPage from "../../../../ui/pages/rules/EditorPage.svelte";
import { homeFolder } from "../../../../ui/lib/paths";
import { FinishedRun } from "../../../../ui/rules/finishedRun.svelte";
import { loadIncludeSubfolders } from "../../../../ui/rules/runScope.svelte";
import { loadSpaces, spaces } from "../../../../ui/spaces/spaces.svelte";
import { navigate } from "../../../../ui/state/router.svelte";
import { click } from "../../click";
import { refuse, startCore } from "../../core";
import { space, spaceCommands } from "../../spaces/space";
import { storedRule } from "./rule";

Element.prototype.scrollIntoView = () => {};

// Pages ask for it only once.
beforeAll(async () => {
  startCore({ "plugin:path|resolve_directory": () => "/home/ann" });
  await homeFolder();
});

const press = async (name: string) => click(await screen.findByRole("button", { name }));

test("a rule that failed to load cannot be saved over, and a save keeps what has no control", async () => {
  const hidden = {
    scopeGlobPattern: "in/**",
    elseRuleId: "other",
    triggerType: "on_change",
    priority: -5,
  } as const;
  let isLocked = true;
  const core = startCore({
    get_setting: () => null,
    get_rule: () => (isLocked ? Promise.reject("database is locked") : storedRule(hidden)),
    update_rule: ({ rule }: { rule: Rule }) => ({ rule, warnings: [] }),
  });
  navigate("/automations/create?edit=papers&prompt=ignored");
  render(EditorPage);
  await screen.findByText("Failed to load rule: database is locked");
  expect(screen.queryByRole("button", { name: /^Save/ })).toBeNull();

  isLocked = false;
  await press("Try again");
  await press("Save Changes");
  await screen.findByText("Rule saved");
  expect(core.calls.find(({ command }) => command === "update_rule")?.args).toMatchObject({
    rule: storedRule(hidden),
  });
});

test("further rules of one request are shown before they are saved with the first one's settings", async () => {
  const images = storedRule({
    id: null,
    name: "Images",
    actions: [{ ...storedRule().actions[0]!, params: { to: "Pictures" } }],
  });
  const saved: Rule[] = [];
  startCore({
    ...spaceCommands([space()]),
    get_setting: () => null,
    get_autostart: () => false,
    generate_rule_from_prompt: () => ({
      success: true,
      rules: [{ ...storedRule(), trigger_type: "on_change" }, images],
    }),
    create_rule: ({ rule }: { rule: Rule }) => ({
      rule: { ...rule, id: `${saved.push(rule)}` },
      warnings: [],
    }),
  });
  navigate("/automations/create?prompt=By%20kind");
  render(EditorPage);
  await press("Generate Rule");
  await screen.findByText("Move to “Pictures”");
  await loadSpaces();
  await press("Save Rule");
  await within(await screen.findByRole("alert")).findByText(/^No folder is selected/);
  await fireEvent.click(screen.getByRole("button", { name: "Save Rule" }), { detail: 2 });
  expect(saved).toEqual([]);
  await fireEvent.click(screen.getByRole("checkbox", { name: /Inbox/ }));
  await press("Save Rule");
  await screen.findByText("2 rules saved");
  await screen.findByRole("link", { name: "Launch at login" }); // Until that is on, they don't run after each login.
  const shared = { id: null, triggerType: "on_change", scopeFolderPath: null };
  expect(saved).toMatchObject([
    { name: "Papers", ...shared },
    { name: "Images", ...shared },
  ]);
});

test("a new rule that only tags comes before the others, and leaves them the files", async () => {
  const tags = { actionType: "TAG", params: { tags: ["tax"] }, continueOnError: false, orderIndex: 0 };
  const saved: Rule[] = [];
  startCore({
    ...spaceCommands([]),
    get_setting: () => null,
    generate_rule_from_prompt: () => ({
      success: true,
      rules: [[tags], [tags], undefined].map((actions) =>
        storedRule({ id: null, ...(actions && { actions }) }),
      ),
    }),
    create_rule: ({ rule }: { rule: Rule }) => ({
      rule: { ...rule, id: `${saved.push(rule)}` },
      warnings: [],
    }),
  });
  navigate("/automations/create?prompt=Tag%20and%20move");
  render(EditorPage);
  await press("Generate Rule");
  const stops = await screen.findByRole("switch", { name: /^Stop processing other rules/ });
  expect(stops.getAttribute("aria-checked")).toBe("false");
  await fireEvent.change(screen.getByRole("combobox", { name: "Action type" }), {
    target: { value: "MOVE" },
  });
  await fireEvent.input(screen.getByLabelText("Destination folder"), { target: { value: "Bills" } });
  await press("Save Rule");
  await screen.findByText("3 rules saved");
  expect(saved.map(({ priority, stopOnMatch }) => [priority, stopOnMatch])).toEqual([
    [100, true],
    [50, false],
    [100, true],
  ]);
});

test("all rules of one request are tried, saved and run, and a refinement keeps those that it isn't about", async () => {
  const rule = (name: string, extension: string) => ({
    name,
    description: `${extension} files`,
    conditions: {
      operator: "ALL",
      conditions: [{ field: "file.extension", comparator: "is", value: extension }],
    },
    actions: storedRule().actions,
  });
  const [papers, zips, music] = [rule("Papers", ".pdf"), rule("Zips", ".zip"), rule("Music", ".mp3")];
  const summary = "Rules can't count files.";
  const previewed: string[][] = [];
  const stored = new Map<string, Rule>();
  const store = ({ rule }: { rule: Rule }) => {
    const id = rule.id ?? `${stored.size + 1}`;
    stored.set(id, rule);
    return { rule: { ...rule, id }, warnings: [] };
  };
  const core = startCore({
    get_setting: () => null,
    select_directory: () => "/in",
    list_known_finder_tags: () => [],
    get_files_for_sorting: () => ({
      files: [{ path: "/in/a.pdf" }, { path: "/in/b.zip" }],
      truncated: false,
    }),
    generate_rule_from_prompt: () => ({ success: true, summary, rules: [papers, zips] }),
    refine_rule: () => ({
      success: true,
      rules: [{ ...papers, number: 1 }, { ...zips, name: "Archives", number: 2 }, music],
    }),
    execute_rule_drafts_dry_run({ rules }: { rules: Rule[] }) {
      const names = rules.map(({ name }) => name);
      previewed.push(names);
      const nothing = { filesMatched: 1, warnings: [], conditionStats: [], actionsPreview: [] };
      return names.map((ruleName) => ({ ruleName, ...nothing }));
    },
    create_rule: store,
    update_rule: store,
    execute_rules_dry_run: () => ({ filesMatched: 2, filesMoved: 2, warnings: [] }),
    execute_rules: ({ ruleIds }: { ruleIds: string[] }) => ({
      results: ruleIds.map((id) => ({
        ruleName: stored.get(id)!.name,
        actionLogs: [],
        sessionId: "both",
        filesMatched: 1,
        filesProcessed: 1,
      })),
    }),
  });
  navigate("/automations/create?prompt=By%20kind");
  render(EditorPage);
  await press("Generate Rule");
  await screen.findByText(summary);
  await fireEvent.click(screen.getAllByRole("button", { name: "Browse" }).at(-1)!);
  await screen.findByText("2 files found");
  await press("Preview rule");
  expect(await screen.findAllByText("1 file matched")).toHaveLength(2);
  expect(previewed).toEqual([["Papers", "Zips"]]); // Together: each is to know what the others leave.
  expect(screen.getAllByText("1 more rule will be saved too")).toHaveLength(2);
  await fireEvent.click(screen.getByRole("radio", { name: /^Run automatically/ }));
  await press("Save and Run");
  await screen.findByText("Zips: 1 file");
  expect(screen.getAllByText(/^No folder is selected/)).toHaveLength(2); // Below the folders, and what was run.
  expect(screen.getAllByRole("button", { name: "Undo this run" })).toHaveLength(1); // It takes all back.
  expect(screen.queryByText(/will be saved/)).toBeNull();

  await fireEvent.input(screen.getByRole("textbox", { name: /refine/ }), {
    target: { value: "Zips are archives" },
  });
  const refine = screen.getByRole("button", { name: "Refine" });
  await expect.poll(() => refine.matches(":disabled")).toBe(false); // The folder is listed again after the run.
  await click(refine);
  await screen.findByText("Archives");
  expect(core.calls.find(({ command }) => command === "refine_rule")?.args).toMatchObject({
    rule: { name: "Papers" },
    others: [{ name: "Zips" }],
  });
  await press("Save Changes");
  await screen.findByText("3 rules saved");
  expect([...stored].map(([id, { name }]) => [id, name])).toEqual([
    ["1", "Papers"],
    ["2", "Archives"],
    ["3", "Music"],
  ]);
  await press("Run on a folder");
  await screen.findByText("Archives: 1 file");
});

test.each([
  ["one for named files", "", "file.name", []],
  ["one that is wished for once", "&once=true", "file.extension", []],
  ["any other", "", "file.extension", ["1"]],
])("of new rules that were run, %s stays, and its folder is watched: %j", async (_, query, field, kept) => {
  let trigger = "";
  const spaces = [space({ folderPath: "/in" })];
  const stored = new Set<string>();
  const conditions = { operator: "ALL", conditions: [{ field, comparator: "equals", value: "water.pdf" }] };
  const rule = { name: "Water", conditions, actions: storedRule().actions, trigger_type: "on_change" };
  startCore({
    ...spaceCommands(spaces),
    get_setting: () => null,
    list_known_finder_tags: () => [],
    get_files_for_sorting: () => ({ files: [{ path: "/in/water.pdf" }], truncated: false }),
    generate_rule_from_prompt: () => ({ success: true, rules: [rule] }),
    create_rule({ rule }: { rule: Rule }) {
      stored.add("1");
      trigger = rule.triggerType;
      return { rule: { ...rule, id: "1" }, warnings: [] };
    },
    delete_rule: ({ ruleId }: { ruleId: string }) => void stored.delete(ruleId),
    execute_rules_dry_run: () => ({ filesMatched: 1, filesMoved: 1, warnings: [] }),
    execute_rule: () => ({ ruleName: "Water", actionLogs: [], sessionId: stored.has("1") ? "s" : "" }),
  });
  await loadSpaces();
  navigate(`/automations/create?prompt=Water&folder=/in${query}`);
  const { unmount } = render(EditorPage);
  await press("Generate Rule");
  await screen.findByText("1 file found");
  const name = kept.length ? "Save and Run" : "Run Once";
  await click(screen.getAllByRole("button", { name }).at(-1)!);
  await screen.findByRole("button", { name: "Undo this run" });
  const preview = screen.getByRole("button", { name: "Preview rule" });
  await expect.poll(() => preview.matches(":disabled")).toBe(false);
  expect([...stored]).toEqual(kept);
  expect(trigger, "whether it goes, too, when a kill ends its run").toBe(kept.length ? "on_change" : "once");
  expect(spaces).toMatchObject([{ ruleIds: kept, autoRunOnChange: kept.length > 0 }]);
  unmount();
});

test("a rule that a refinement leaves out is no longer stored", async () => {
  const ruleOf = (name: string) => ({
    name,
    conditions: storedRule().conditions,
    actions: storedRule().actions,
  });
  let count = 0;
  const core = startCore({
    create_rule: ({ rule }: { rule: Rule }) => ({ rule: { ...rule, id: `${++count}` }, warnings: [] }),
    update_rule: ({ rule }: { rule: Rule }) => ({ rule, warnings: [] }),
    delete_rule: () => null,
    refine_rule: () => ({ success: true, rules: [{ ...ruleOf("Papers"), number: 1 }] }),
  });
  const editor = new Editor(null, { prompt: "", folder: "" });
  Object.assign(editor.draft, { name: "Papers" });
  editor.companions = [ruleOf("Tax")];
  await editor.store();
  editor.refinement = "Leave out the tax";
  await editor.refine();
  await editor.store();
  expect(core.calls.filter(({ command }) => command === "delete_rule").map(({ args }) => args)).toEqual([
    { ruleId: "2" },
  ]);
});

test.each([
  "{entity.sender|Unsorted}",
  "{entity.date.year}", // Unread, an invoice counts as of the first date in it, be it that of the order.
])("a folder that is added for a rule that files into “%s” is read", async (destination) => {
  const known = space({ kgIngest: false });
  const list = [known];
  const core = startCore({
    ...spaceCommands(list),
    select_directory: () => "/letters",
    get_setting: () => "true",
    get_or_create_device_id: () => "d",
    ingest_directory: () => ({ totalFiles: 0 }),
    create_space: (given: Partial<Space>) => list[list.push(space({ ...given, id: "letters" })) - 1],
  });
  await loadSpaces();
  const choice = new SpaceChoice(null, "");
  choice.choose(known, true);
  await choice.addNew(null);
  const action = { ...storedRule().actions[0]!, params: { destination } };
  const { notes } = await choice.attach([storedRule({ actions: [action] })]);
  const changed = core.calls.filter(({ command }) => command === "update_space");
  expect(changed.map(({ args }) => (args as { space: Space }).space)).toMatchObject([
    { id: "inbox", kgIngest: false },
    { folderPath: "/letters", kgIngest: true },
  ]);
  expect(notes).toEqual([expect.stringMatching(/doesn't read the files in Inbox/)]);
  const readings = () => core.calls.filter(({ command }) => command === "ingest_directory");
  await expect.poll(readings).toMatchObject([{ args: { directory: "/letters" } }]);
});

test.each([
  ["llm.no_model", /No language model is set up yet.*build one by hand/],
  ["llm.timed_out", /took too long/],
] as const)("%s offers the way to the settings, however the core says it", async (code, text) => {
  const cause = { code, facts: { words: "" } };
  startCore({
    get_setting: () => null,
    generate_rule_from_prompt: () => refuse("Reworded.", "rule_draft.model_failed", { cause }),
  });
  navigate("/automations/create?prompt=By%20kind&folder=%2Fin");
  render(EditorPage);
  await press("Generate Rule");
  const alert = await screen.findByRole("alert");
  await within(alert).findByText(text);
  await within(alert).findByRole("link");
});

test("a rule that is begun on a folder's page will run there", async () => {
  const list = [space(), space({ id: "scans", name: "Scans", folderPath: "/home/ann/Scans" })];
  startCore({ ...spaceCommands(list), get_setting: () => null });
  await loadSpaces();
  const { spaceChoice } = new Editor(null, { prompt: "", folder: "/home/ann/Scans" });
  expect(list.map((space) => spaceChoice.isChosen(space))).toEqual([false, true]);
  expect((await spaceChoice.attach([storedRule({ id: "new" })])).notes).toEqual([]);
  expect(list.map(({ ruleIds }) => ruleIds)).toEqual([[], ["new"]]);
  spaceChoice.choose(list[1]!, false);
  await spaceChoice.attach([storedRule({ id: "new" })]);
  expect(list.map(({ ruleIds }) => ruleIds)).toEqual([[], []]);

  // One that a person runs stands there, too, but never begins to run by itself.
  await spaceChoice.addToFolder([storedRule({ id: "by hand" })]);
  expect(list.map(({ ruleIds }) => ruleIds)).toEqual([[], []]);
  list[1] = { ...list[1]!, autoRunOnChange: false };
  await loadSpaces();
  await spaceChoice.addToFolder([storedRule({ id: "by hand" })]);
  expect(list[1]).toMatchObject({ ruleIds: ["by hand"], autoRunOnChange: false });
});

test("the folder for which a rule was begun is watched from then on, beside others that are ticked", async () => {
  const list = [space()];
  startCore({
    ...spaceCommands(list),
    get_setting: () => null,
    create_space: (given: Partial<Space>) => list[list.push(space({ id: "new", ...given })) - 1],
  });
  await loadSpaces();
  const editor = new Editor(null, { prompt: "", folder: "/home/ann/Downloads" });
  editor.draft.triggerType = "on_change";
  render(TriggerSection, { editor });
  await fireEvent.click(screen.getByRole("checkbox", { name: /Inbox/ }));
  screen.getByText("Runs on new files in Downloads");
  expect(await editor.spaceChoice.attach([storedRule({ id: "bills" })])).toMatchObject({ notes: [] });
  expect(list.map(({ ruleIds }) => ruleIds)).toEqual([["bills"], ["bills"]]);
  expect(list[1]).toMatchObject({ folderPath: "/home/ann/Downloads", autoRunOnChange: true });
});

test("each stage begins where it can be read from its top", async () => {
  startCore({ get_setting: () => null });
  navigate("/automations/create");
  render(EditorPage);
  await press("Or build manually");
  await screen.findByRole("button", { name: "Save Rule" });
  expect(document.activeElement).toBe(screen.getByRole("heading", { level: 1 }));
});

test("a field that keeps the rule from being saved is marked, and the reason stands below it", async () => {
  startCore({ get_setting: () => null });
  navigate("/automations/create");
  render(EditorPage);
  await press("Or build manually");
  await press("Add condition");
  const field = screen.getByRole("textbox", { name: "Condition value" });
  expect(field.getAttribute("aria-invalid")).toBe("false");
  await press("Save Rule");
  const reason = await screen.findByRole("alert");
  expect(field.getAttribute("aria-invalid")).toBe("true");
  expect(field.compareDocumentPosition(reason)).toBe(Node.DOCUMENT_POSITION_FOLLOWING);
});

test("a field that the core refuses is marked until its part is changed", async () => {
  const problems = {
    code: "rules.several_problems",
    facts: {
      first: {
        code: "rules.find_replace_fails",
        facts: { n: 2, cause: { code: "rules.replace_has_folder", facts: {} } },
      },
      others: {
        code: "rules.unknown_field",
        facts: { condition: { code: "rules.grouped_place", facts: { group: 1, n: 1 } }, field: "weight" },
      },
    },
  } as const;
  const places = "actions/1/find conditions/children/0/conditions/0";
  const condition = { field: "file.name", comparator: "regex", value: "a" };
  startCore({
    get_setting: () => null,
    get_rule: () =>
      storedRule({
        conditions: {
          operator: "ALL",
          conditions: [condition],
          children: [{ operator: "ANY", conditions: [{ ...condition, value: "b" }], children: [] }],
        },
        actions: [
          storedRule().actions[0]!,
          { ...storedRule().actions[0]!, actionType: "RENAME", params: { find: "(c)", replace: "$2" } },
        ],
      }),
    update_rule: () => refuse("Reworded.", "rules.refused", { problems, places }),
  });
  navigate("/automations/create?edit=refused");
  const { container } = render(EditorPage);
  const marked = () =>
    [...container.querySelectorAll<HTMLInputElement>("[aria-invalid=true]")].map(({ value }) => value);
  await press("Save Changes");
  await within(await screen.findByRole("alert")).findByText(
    /^Save failed: Action 2 \(Rename\): .* Group 1, condition 1 uses “weight”/,
  );
  expect(marked()).toEqual(["b", "(c)"]);
  await fireEvent.input(screen.getByDisplayValue("$2"), { target: { value: "$1" } });
  expect(marked()).toEqual(["b"]);
});

test("a new rule that was stored by a run is called changed when it is saved again", async () => {
  startCore({
    get_setting: () => null,
    create_rule: ({ rule }: { rule: Rule }) => ({ rule: { ...rule, id: "1" }, warnings: [] }),
    update_rule: ({ rule }: { rule: Rule }) => ({ rule, warnings: [] }),
  });
  const editor = new Editor(null, { prompt: "", folder: "" });
  editor.draft = draftOf(storedRule({ id: null }));
  await editor.save();
  expect(editor).toMatchObject({ stage: "done", hasChangedRule: false });
  await editor.save();
  expect(editor.hasChangedRule).toBe(true);
});

test("a preview is of the files that are there by now, and one that comes after an edit is not shown", async () => {
  const editor = new Editor("papers", { prompt: "", folder: "" });
  const trial = Object.assign(new Trial(editor), { folder: "/in", files: ["/in/a.pdf"] });
  let isEdited = true;
  startCore({
    get_setting: () => null,
    get_rule: () => storedRule(),
    get_files_for_sorting: () => ({ files: [{ path: "/in/new.pdf" }], truncated: false }),
    execute_rule_drafts_dry_run({ filePaths }: { filePaths: string[] }) {
      expect(filePaths).toEqual(["/in/new.pdf"]);
      if (isEdited) trial.dropPreview();
      return [{ filesMatched: 1, actionsPreview: [] }];
    },
  });
  await Promise.all([editor.load(), loadIncludeSubfolders()]);
  await trial.previewDraft();
  expect(trial.previews).toEqual([]);
  isEdited = false;
  trial.finished = new FinishedRun([], false);
  await trial.previewDraft();
  expect(trial.previews).toHaveLength(1);
  expect(trial.finished, "which reads as though the previewed changes were made").toBeUndefined();
});

test("what is wrong with a model's draft is read first", async () => {
  startCore({
    get_setting: () => null,
    generate_rule_from_prompt: () => ({
      success: true,
      rules: [storedRule()],
      warnings: ["No such folder."],
    }),
  });
  navigate("/automations/create?prompt=By%20kind");
  render(EditorPage);
  await press("Generate Rule");
  expect(document.activeElement?.contains(await screen.findByText(/No such folder/))).toBe(true);
  expect(document.activeElement).not.toBe(document.body);
});

test("a drafted rule runs in the watched folder that the wish names, and not where its files go", async () => {
  const names = ["Downloads", "Documents", "Scans 2024", "Art", "Photos", "Papers", "A", "In", "Work/In"];
  const cases = [
    ["File new bills from Downloads in Documents", "{DOCUMENTS}/Bills", "Downloads"],
    ["Whenever a scan comes into scans 2024, start its name with the date", "", "Scans 2024"],
    ["Neue Rechnungen im Download-Ordner nach Bills", "Bills", "Downloads"],
    ["New bills go to Documents/Bills", "~/Documents/Bills", ""],
    ["Sort new papers", "Papers", ""],
    ["Sort new photos from Downloads into folders by year", "{file.year}", "Downloads"],
    ["Sort new photos from Downloads into Photos", "Photos", "Downloads"],
    ["Move PDFs from Downloads and Scans 2024 to Bills", "Bills", "Downloads,Scans 2024"],
    ["When a PDF comes into ~/In, put it into Bills", "Bills", "In"],
    ["When a PDF comes into Downloads, move it to Downloads/PDFs", "~/Downloads/PDFs", "Downloads"],
    ["Sort new photos", "{file.year}", ""],
  ] as const;
  startCore(spaceCommands(names.map((name) => space({ id: name, name, folderPath: `/home/ann/${name}` }))));
  await loadSpaces();
  const drafted = { ...storedRule(), description: undefined };
  for (const [wish, destination, expected] of cases) {
    const choice = new SpaceChoice(null);
    await choice.follow(wish, { ...drafted, actions: [{ ...drafted.actions[0]!, params: { destination } }] });
    const chosen = spaces.all.filter((each) => choice.isChosen(each)).map(({ name }) => name);
    expect(chosen.join(), wish).toBe(expected);
  }
});

test("where all files lie in subfolders, the trial says how to reach them", async () => {
  const files = [{ path: "/in/Bills/water.pdf" }];
  startCore({
    get_setting: () => null,
    save_setting: () => null,
    list_known_finder_tags: () => [],
    get_files_for_sorting: ({ maxDepth }: { maxDepth: number }) => ({
      files: maxDepth > 1 ? files : [],
      truncated: false,
    }),
    generate_rule_from_prompt: () => ({ success: true, rules: [storedRule({ id: null })] }),
  });
  navigate("/automations/create?prompt=Water&folder=/in");
  const { unmount } = render(EditorPage);
  await press("Generate Rule");
  await screen.findByText(/^No file met .* Turn on "Include files in subfolders"/);
  await click(screen.getByRole("checkbox", { name: "Include files in subfolders" }));
  await screen.findByText("1 file found");
  expect(screen.queryByText(/^No file met/)).toBeNull();
  await click(screen.getByRole("checkbox", { name: "Include files in subfolders" }));
  unmount();
});

test("a tick for one run doesn't send watched folders' rules into their subfolders", async () => {
  const saved: string[] = [];
  startCore({
    get_setting: () => "false",
    save_setting: ({ key }: { key: string }) => void saved.push(key),
    get_files_for_sorting: () => ({ files: [], truncated: false }),
  });
  await loadIncludeSubfolders();
  const trial = Object.assign(new Trial(new Editor(null, { prompt: "", folder: "" })), { folder: "/in" });
  const runNow = Object.assign(new RunNow(), { folder: "/in", step: "asking" as const });
  for (const run of [trial, runNow]) {
    await run.setIncludeSubfolders(true);
    expect(run.withSubfolders).toBe(true);
  }
  expect(saved).toEqual([]);
});

test("a rule that asks for a folder below the chosen one is tried with the files in subfolders", async () => {
  const saved: string[] = [];
  const condition = { field: "file.folder", comparator: "equals", value: "Bills" };
  startCore({
    get_setting: () => "false",
    save_setting: ({ key }: { key: string }) => void saved.push(key),
    list_known_finder_tags: () => [],
    get_files_for_sorting: ({ maxDepth }: { maxDepth: number }) => ({
      files: maxDepth > 1 ? [{ path: "/in/Bills/water.pdf" }] : [],
      truncated: false,
    }),
    generate_rule_from_prompt: () => ({
      success: true,
      rules: [storedRule({ id: null, conditions: { operator: "ALL", conditions: [condition] } })],
    }),
  });
  navigate("/automations/create?prompt=Bills&folder=/in&once=true");
  const { unmount } = render(EditorPage);
  await press("Generate Rule");
  await screen.findByText("1 file found");
  expect(saved).toEqual([]); // Other rules keep what the person has chosen.
  unmount();
});
