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
    core.rules.find(({ id }) => id === ruleId) ?? Promise.reject(`Rule not found: ${ruleId}`);
  core.create_rule = core.update_rule = ({ rule }) => ({ rule: { ...rule, id: "bills" }, warnings: [] });
  core.select_directory ??= () => "/home/ann/Downloads";
  core.list_known_finder_tags ??= () => [];
  core.generate_rule_from_prompt = () => ({
    success: true,
    rules: core.rules,
    warnings: ['"Invoices by year": has no year.'],
  });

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
          ? { description: "Skipped: already in this folder", skipped: true }
          : { description: "Move to /home/ann/Downloads/Invoices/2026" },
      ],
    })),
  });
  core.execute_rule_draft_dry_run = () => core.rulePreview(12);

  const folder = (path, fileCount, createsFolder) => ({
    path,
    fileCount,
    createsFolder,
    sampleNames: ["Invoice 1.pdf", "Invoice 2.pdf"],
  });
  core.ruleSummary = (filesMoved) => ({
    ...{
      filesMatched: filesMoved,
      filesMoved,
      filesChangedInPlace: 2,
      sourceFolderCount: 1,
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
  (...names) =>
  async ({ page }) => {
    for (const name of names) await page.getByRole("button", { name, exact: true }).last().click();
  };
const runNow = pressing("Run now", "Run");
const review = "?edit=bills&review=true";

export const states = [
  { name: "rules-none", path: "/automations" },
  list("loading", undefined, (core) => (core.get_rules = core.never)),
  list("unreadable", undefined, (core) => (core.get_rules = () => Promise.reject("database is locked"))),
  { ...list("cards"), beginsAbove: { "main .card": 200 } },
  list("delete", pressing("Delete Invoices by year")),
  list("run-question", pressing("Run now")),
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
    async ({ page }) => {
      await runNow({ page });
      await page.getByText("10,000 failed actions").click();
    },
    (core) => {
      const failure = (_, n) => ({
        filePath: `/in/Invoice ${n}.pdf`,
        status: "failed",
        details: { error: "Permission denied" },
      });
      core.execute_rule = () =>
        core.ruleResult("partial", {
          filesFailed: 10_000,
          actionLogs: Array.from({ length: 10_000 }, failure),
        });
    },
  ),
  editor("describe", ""),
  editor("no-model", "?prompt=Archive%20old%20files", pressing("Generate Rule"), (core) => {
    core.lackModel();
    core.generate_rule_from_prompt = () =>
      Promise.reject("LLM request failed: No language model answers on this computer.");
  }),
  editor("generated", "?prompt=Invoices", pressing("Generate Rule")),
  editor("companions", "?prompt=Invoices", async ({ page }) => {
    await pressing("Generate Rule")({ page });
    await page.getByText("Photos of trips").scrollIntoViewIfNeeded();
  }),
  editor("incomplete", "", pressing("Or build manually", "Add condition", "Save Rule")),
  editor(
    "running",
    review,
    async ({ page }) => {
      await pressing("Browse", "Run for Real")({ page });
      await page.getByRole("button", { name: "Stop" }).waitFor();
    },
    (core) => (core.execute_rule = core.never),
  ),
  editor("not-found", "?edit=gone"),
  editor("deep-tree", "?edit=deep", ({ page }) =>
    page.getByLabel("Condition group 1.1", { exact: true }).evaluate((group) => group.scrollIntoView()),
  ),
  editor("actions", "?edit=deep", ({ page }) =>
    page.getByText("Then perform these actions").evaluate((heading) => heading.scrollIntoView()),
  ),
  editor("settings", "?edit=deep", ({ page }) =>
    page.getByText("Rule settings").evaluate((heading) => heading.scrollIntoView()),
  ),
  editor("preview", review, pressing("Browse", "Preview rule")),
  editor(
    "preview-no-match",
    review,
    pressing("Browse", "Preview rule"),
    (core) => (core.execute_rule_draft_dry_run = () => core.rulePreview(0)),
  ),
  editor("ran", review, pressing("Browse", "Run for Real")),
  editor("saved", "?edit=bills", pressing("Save Changes", "Run on a folder")),
  {
    ...list("on-sort-page", pressing("Use a saved rule instead", "Invoices by year")),
    path: "/sort?folder=/home/ann/Downloads",
  },
];
