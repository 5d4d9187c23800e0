// The list of rules, the editor, and the questions before a run.

export function answers(core) {
  const when = (field, comparator, value, more) => ({ field, comparator, value, ...more });
  const act = (actionType, params) => ({ actionType, params, continueOnError: false, orderIndex: 0 });
  const rule = (id, name, conditions, actions, more) => ({
    ...{
      id,
      name,
      description: null,
      enabled: true,
      priority: 100,
      stopOnMatch: true,
      triggerType: "manual",
    },
    ...{ conditions, actions, lastExecutedAt: null, ...more },
  });
  const all = (conditions, children, operator = "ALL") => ({ operator, conditions, children });
  const deepest = all(
    [when("file.macos.tags", "exists", null)],
    [all([when("file.size", "gt", "5MB")])],
    "NONE",
  );
  core.rules = [
    rule(
      "bills",
      "Invoices by year",
      all([when("file.extension", "equals", ".pdf"), when("file.name", "contains", "invoice")]),
      [act("MOVE", { destination: "Invoices/{file.modified.year}" })],
      { description: "Out of Downloads, into one folder for each year.", lastExecutedAt: core.ago(190) },
    ),
    rule(
      "deep",
      "Photos of trips",
      all(
        [when("file.type", "starts_with", "image")],
        [all([when("file.exif.country", "in", ["Italy", "Spain"], { negate: true })], [deepest], "ANY")],
      ),
      [
        act("RENAME", { pattern: "{file.exif.city|Trip} {file.stem}", find: "^IMG_", replace: "" }),
        act("TAG", { tags: ["Trips"] }),
      ],
      { enabled: false, scopeGlobPattern: "Camera/**" },
    ),
  ];
  core.get_rules = () => [];
  core.get_rule = ({ ruleId }) =>
    core.rules.find(({ id }) => id === ruleId) ?? core.refuse("rules.gone", { rule: ruleId });
  core.create_rule = core.update_rule = ({ rule }) => ({ rule: { ...rule, id: "bills" }, warnings: [] });
  core.select_directory ??= () => "/home/ann/Downloads";
  core.list_known_finder_tags ??= () => [];
  core.generate_rule_from_prompt = () => ({
    success: true,
    rules: core.rules,
    warnings: ['"Invoices by year": has no actions'],
    warningPhrases: [
      {
        code: "rule_draft.problem",
        facts: { rule: "Invoices by year", cause: { code: "rule_draft.no_actions", facts: {} } },
      },
    ],
  });

  const move = (n) => ({ name: `Invoice ${n + 1}.pdf`, folder: "/home/ann/Downloads/Invoices/2026" });
  core.rulePreview = (filesMatched) => ({
    filesEvaluated: 128,
    filesMatched,
    warnings: [],
    conditionStats: [
      { ...when("file.extension", "equals", ".pdf"), group: "", matched: 31, total: 128, sampleValues: [] },
      {
        ...when("file.name", "contains", "invoice"),
        group: "",
        matched: filesMatched,
        total: 128,
        sampleValues: ["Rechnung 4711.pdf", "beach.jpg"],
      },
    ],
    actionsPreview: Array.from({ length: filesMatched }, (_, n) => ({
      filePath: `/home/ann/Downloads/Invoice ${n + 1}.pdf`,
      actions: [
        n === 1
          ? { skipped: true, description: "", descriptionPhrase: core.phrase("rules.skipped_same_name") }
          : { description: "", descriptionPhrase: core.phrase("rules.would_move", move(n)) },
      ],
    })),
  });
  core.execute_rule_drafts_dry_run = () => [core.rulePreview(12)];

  const folder = (path, fileCount, createsFolder) => ({
    path,
    fileCount,
    createsFolder,
    filePaths: Array.from(
      { length: fileCount },
      (_, n) => `/home/ann/Downloads/${n % 3 ? "" : "From the old computer/"}Invoice ${n + 1}.pdf`,
    ),
  });
  core.ruleSummary = (filesMoved) => ({
    ...{
      filesMatched: filesMoved,
      filesMoved,
      filesChangedInPlace: 2,
      sourceFolderCount: 2,
      destinationCount: 2,
      warnings: [],
    },
    destinations: [
      folder("/home/ann/Downloads/Invoices/2026", filesMoved - 2, true),
      folder("/home/ann/Documents", 2, false),
    ],
  });
  core.execute_rules_dry_run = () => core.ruleSummary(4);
  core.ruleResult = (status, more) => ({
    ...{
      status,
      sessionId: "s",
      ruleName: "Invoices by year",
      filesEvaluated: 128,
      filesMatched: 8,
      filesProcessed: 8,
      actionLogs: [],
    },
    ...{ filesFailed: 0, filesSkipped: 0, filesMissing: 0, filesAlreadyProcessed: 0, ...more },
  });
  core.execute_rule = () => core.ruleResult("success");
}

const list = (name, steps, change = "") => ({
  name: `rules-${name}`,
  path: "/automations",
  core: new Function("core", `core.get_rules = () => core.rules; (${change || "() => {}"})(core);`),
  steps,
});
const editor = (name, query, steps, core) => ({
  name: `rule-editor-${name}`,
  path: `/automations/create${query}`,
  steps,
  core,
});

const pressing =
  (...keys) =>
  async ({ page, text }) => {
    for (const key of keys)
      await page
        .getByRole("button", { name: text(key), exact: true })
        .last()
        .click();
  };
const runNow = pressing("uiux.rules.runNow", "automations.run");
const scrollTo =
  (key) =>
  async ({ page, text }) =>
    page.getByText(text(key)).evaluate((heading) => heading.scrollIntoView());
const review = "?edit=bills&review=true";

export const states = [
  { name: "rules-none", path: "/automations" },
  list("loading", undefined, (core) => (core.get_rules = core.never)),
  list(
    "unreadable",
    undefined,
    (core) =>
      (core.get_rules = () => core.refuse("rules.not_listed", { cause: core.phrase("database.held") })),
  ),
  { ...list("cards"), beginsAbove: { "main .card": 200 } },
  list("delete", ({ press }) => press("uiux.rules.deleteLabel", { name: "Invoices by year" })),
  list("run-question", pressing("uiux.rules.runNow")),
  list("running", runNow, (core) => (core.execute_rule = core.never)),
  list("run-review", runNow, (core) => (core.execute_rules_dry_run = () => core.ruleSummary(31))),
  list("run-broad", runNow, (core) => {
    const broadMatch = { filesToChange: 1840, filesEvaluated: 2000, destinationFolders: 12, newFolders: 9 };
    core.execute_rule = () => core.ruleResult("needs_confirmation", { broadMatch });
  }),
  list("run-done", runNow),
  list("run-stopped", runNow, (core) => {
    core.execute_rule = () => core.ruleResult("success", { filesProcessed: 3, errorMessage: "Stopped" });
  }),
  list("run-no-match", runNow, (core) => {
    core.execute_rule = () =>
      core.ruleResult("no_match", { sessionId: "", filesMatched: 0, filesProcessed: 0 });
  }),
  list(
    "run-failures",
    async ({ page, text }) => {
      await runNow({ page, text });
      await page.getByText(text("automations.failedActions", { count: 10_000 })).click();
    },
    (core) => {
      const failure = (_, n) => ({
        filePath: `/in/Invoice ${n}.pdf`,
        status: "failed",
        details: {
          error: "Permission denied",
          errorPhrase: { code: "system.no_permission", facts: {} },
        },
      });
      core.execute_rule = () =>
        core.ruleResult("partial", {
          filesFailed: 10_000,
          actionLogs: Array.from({ length: 10_000 }, failure),
        });
    },
  ),
  editor("describe", ""),
  editor(
    "no-model",
    "?prompt=Archive%20old%20files",
    pressing("uiux.rules.copy.autoCreate.generateButton"),
    (core) => {
      core.lackModel();
      core.generate_rule_from_prompt = () =>
        core.refuse("rule_draft.model_failed", { cause: core.phrase("llm.no_model") });
    },
  ),
  editor("generated", "?prompt=Invoices", pressing("uiux.rules.copy.autoCreate.generateButton")),
  editor("companions", "?prompt=Invoices", async ({ page, text }) => {
    await pressing("uiux.rules.copy.autoCreate.generateButton")({ page, text });
    await page.getByText("Photos of trips").scrollIntoViewIfNeeded();
  }),
  editor(
    "incomplete",
    "",
    pressing(
      "autoCreate.buildManually",
      "autoCreate.addCondition",
      "uiux.rules.copy.autoCreate.saveAutomation",
    ),
  ),
  editor(
    "running",
    review,
    async ({ page, text }) => {
      await pressing("autoCreate.browse", "autoCreate.runForReal")({ page, text });
      await page.getByRole("button", { name: text("sort.status.stop") }).waitFor();
    },
    (core) => (core.execute_rule = core.never),
  ),
  editor("not-found", "?edit=gone"),
  editor("deep-tree", "?edit=deep", ({ page, text }) =>
    page
      .getByLabel(text("uiux.rules.editor.groupLabel", { path: "1.1" }), { exact: true })
      .evaluate((group) => group.scrollIntoView()),
  ),
  editor("actions", "?edit=deep", scrollTo("uiux.rules.editor.then")),
  editor("settings", "?edit=deep", scrollTo("uiux.rules.editor.advanced")),
  editor("preview", review, pressing("autoCreate.browse", "uiux.ruleDraft.preview")),
  editor(
    "preview-no-match",
    review,
    pressing("autoCreate.browse", "uiux.ruleDraft.preview"),
    (core) => (core.execute_rule_drafts_dry_run = () => [core.rulePreview(0)]),
  ),
  editor("ran", review, pressing("autoCreate.browse", "autoCreate.runForReal")),
  editor("saved", "?edit=bills", pressing("autoCreate.saveChanges", "autoCreate.done.runNow")),
  {
    ...list("on-sort-page", async ({ page, press }) => {
      await press("uiux.sort.useSavedRule");
      await page.getByRole("button", { name: "Invoices by year", exact: true }).click();
    }),
    path: "/sort?folder=/home/ann/Downloads",
  },
];
