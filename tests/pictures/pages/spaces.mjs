// Folders, and what other pages show of them.

export function answers(core) {
  const space = (id, name, folderPath, more) => ({
    ...{ id, name, folderPath, ruleIds: [], kgIngest: true, paused: false },
    ...{ autoSort: false, autoRunOnChange: false, dateCreated: Date.now() / 1000 - 7_200, ...more },
  });
  core.spaces = [
    space("downloads", "Downloads", "/home/ann/Downloads", {
      ruleIds: ["bills", "deep"],
      autoRunOnChange: true,
    }),
    space("scans", "Scans", "/media/ann/Backup/Scans", { lastUsed: Date.now() / 1000 - 260_000 }),
    space(
      "taxes",
      "Taxes and insurance, 2019 to 2025",
      "/home/ann/Documents/Household/Taxes and insurance, 2019 to 2025",
      {
        ruleIds: ["bills"],
        autoSort: true,
        paused: true,
      },
    ),
  ];
  core.pullDrive = () => {
    const phrase = { code: "unwatched.folder_away", facts: { folder: "/media/ann/Backup/Scans" } };
    core.get_watcher_status = () => ({
      unwatched: { scans: "It was moved or deleted" },
      unwatched_phrases: { scans: phrase },
    });
  };
  const entity = (name, kind, count) => ({ id: name, name, kind, mentionCount: count, fileCount: count });
  const entities = [
    entity("Corvane Homes", "organization", 14),
    entity("Ann Lee", "person", 9),
    entity("Harbor Street 4", "location", 3),
    entity("Deposit", "topic", 1),
  ];
  const entry = (name, count) => ({
    name,
    path: `/home/ann/Downloads/${name}`,
    isDirectory: count === undefined,
    entities: entities.slice(0, count ?? 0),
  });
  const step = (sourcePath, targetPath, prompt, minutes) => ({
    ...{ sourcePath, targetPath, createdAt: core.ago(minutes), session: { prompt } },
  });
  const tag = (name, confidence, source = "heuristic") => ({ name, confidence, source });
  Object.assign(core, {
    get_spaces: () => core.spaces,
    missed_files: () => [],
    get_watcher_status: () => ({}),
    get_space_top_entities_cmd: () => entities,
    get_space_entities_cmd: () => entities,
    preflight_file_revert: () => ({ canProceed: true, destinationConflict: false, warnings: [] }),
    build_tag_corpus: () => ({
      totalTaggedFiles: 31,
      tags: Object.entries({ Taxes: 18, Home: 9, Paid: 4 }).map(([tagName, fileCount]) => ({
        tagName,
        fileCount,
      })),
    }),
    suggest_tags_for_folder: () => [
      {
        fileName: "Tax return 2025.pdf",
        currentTags: [],
        suggestions: [tag("Taxes", 0.92, "llm"), tag("Paid", 0.31)],
        reason: "It is a return for the tax office.",
      },
      { fileName: "Lease signed.pdf", currentTags: ["Signed"], suggestions: [tag("Home", 0.64)] },
    ],
    apply_tag_suggestions: () => ({
      filesTagged: 1,
      tagsApplied: 1,
      filesFailed: 1,
      errors: ["Lease signed.pdf: Permission denied"],
      errorPhrases: [
        {
          code: "tag_library.not_tagged",
          facts: { file: "Lease signed.pdf", cause: { code: "system.no_permission", facts: {} } },
        },
      ],
    }),
  });

  // Other pages ask these too, and expect other answers.
  if (location.pathname !== "/spaces") return;
  const { get_setting: usualSetting } = core;
  Object.assign(core, {
    get_space_stats_cmd: ({ folderPath }) => ({
      fileCount: folderPath.length * 61,
      entityCount: folderPath.length * 9,
    }),
    get_setting: (args) =>
      args.key === "content_analysis_enabled" ? core.readsContents : usualSetting?.(args),
    readsContents: "true",
    get_rules: () => core.rules,
    execute_rules_dry_run: () => core.ruleSummary(31),
    get_file_entities_cmd: () => entities.slice(0, 3),
    browse_directory: () => [
      entry("Invoices"),
      entry("Trips"),
      entry("Lease signed.pdf", 3),
      entry("IMG_2041.jpg", 0),
    ],
    get_file_history_by_path: () => ({
      history: [
        step(
          "/home/ann/Desktop/scan0007.pdf",
          "/home/ann/Desktop/Home/Lease signed.pdf",
          "Give the scans names that say what is in them",
          9_000,
        ),
        step("/home/ann/Desktop/Home/Lease signed.pdf", "/home/ann/Downloads/Lease signed.pdf", null, 50),
      ],
    }),
  });
}

const path = "/spaces?id=downloads";
const tab =
  (name) =>
  ({ page, text }) =>
    page.getByRole("tab", { name: text(`spaces.${name}`) }).click();
const move = ({ press }) => press("spaces.confirmRun.apply", { count: 31 });
const send = (page, event, payload) => page.evaluate((args) => core.send(...args), [event, payload]);

async function showFile(person) {
  await tab("tabContents")(person);
  await person.page.getByRole("button", { name: /^Lease signed/ }).click();
}

async function suggestTags(person) {
  await tab("autoTag.title")(person);
  await person.press("spaces.autoTag.buildCorpus");
  await person.press("spaces.autoTag.suggestUntagged");
  await person.page
    .getByRole("button", { name: person.text("spaces.autoTag.applySelectedTags", { count: 2 }) })
    .evaluate((button) => button.scrollIntoView());
}

export const states = [
  { name: "spaces-none", path: "/spaces", core: (core) => (core.spaces = []) },
  {
    name: "spaces-failed",
    path: "/spaces",
    core: (core) =>
      (core.get_spaces = () =>
        core.refuse("spaces.list_unread", { cause: core.phrase("system.disk_failure") })),
  },
  { name: "spaces-list", path: "/spaces" },
  {
    name: "spaces-troubles",
    path: "/spaces",
    core(core) {
      core.pullDrive();
      core.readsContents = "false";
    },
  },
  {
    name: "spaces-large",
    path: "/spaces?add=true",
    core(core) {
      core.select_directory = () => "/home/ann/Archive";
      core.create_space = (asked) => (core.spaces[3] = { ...core.spaces[1], ...asked, id: "archive" });
      core.get_llm_settings = () => ({ strategy: "byok", byokProvider: "openai" });
      core.get_space_stats_cmd = () => ({ fileCount: 0, entityCount: 0, withoutCard: 0 });
      core.count_files_fast = () => ({ total: 4_210 });
    },
    steps: ({ page }) => page.getByRole("alertdialog").waitFor(),
  },
  { name: "spaces-rules", path },
  { name: "spaces-assign", path, steps: ({ press }) => press("spaces.edit") },
  { name: "spaces-unwatched", path: "/spaces?id=scans", core: (core) => core.pullDrive() },
  { name: "spaces-paused-menu", path: "/spaces?id=taxes", steps: ({ press }) => press("spaces.manage") },
  {
    name: "spaces-delete",
    path,
    async steps({ page, press, text }) {
      await press("spaces.manage");
      await page.getByRole("menuitem", { name: text("uiux.folders.copy.spaces.deleteSpace") }).click();
    },
  },
  { name: "spaces-run-question", path, steps: ({ press }) => press("spaces.runRules") },
  {
    name: "spaces-running",
    path,
    core(core) {
      core.execute_rules = ({ taskId }) => {
        core.send("rule-progress", { taskId, phase: "changing", processed: 1_250, total: 4_000 });
        core.send("ingestion-progress", {
          directory: "/home/ann/Downloads",
          processed: 12,
          total: 500,
          remaining: 40,
          currentFile: "a.pdf",
        });
        return core.never();
      };
    },
    async steps({ press }) {
      await press("spaces.runRules");
      await move({ press });
    },
  },
  {
    name: "spaces-run-left",
    path,
    core(core) {
      core.execute_rules_dry_run = ({ taskId }) => {
        core.send("rule-progress", { taskId, phase: "checking", processed: 256, total: 400 });
        return core.never();
      };
    },
    async steps({ page, press, text }) {
      await press("spaces.runRules");
      await page.getByText(text("automations.progress.checking", { done: 256, total: 400 })).waitFor();
      await page.getByRole("link", { name: text("spaces.back") }).click();
    },
  },
  {
    name: "spaces-run-results",
    path,
    core(core) {
      const counts = { filesEvaluated: 40, filesMatched: 14, filesProcessed: 13, filesFailed: 1 };
      const failed = {
        filePath: "/a/Invoice 7.pdf",
        status: "failed",
        details: {
          error: "Permission denied",
          errorPhrase: { code: "system.no_permission", facts: {} },
        },
      };
      core.execute_rules = () => ({
        ...counts,
        filesChanged: 13,
        results: [
          {
            ...counts,
            ruleName: "Invoices by year",
            sessionId: "1",
            status: "partial",
            actionLogs: [failed],
          },
          {
            ...counts,
            filesMatched: 0,
            filesProcessed: 0,
            filesFailed: 0,
            ruleName: "Old installers",
            status: "no_match",
            actionLogs: [],
          },
        ],
      });
    },
    async steps({ page, press, text }) {
      await press("spaces.runRules");
      await move({ press });
      await page.getByRole("heading", { name: text("spaces.lastActivity") }).click();
    },
  },
  {
    name: "spaces-contents",
    path,
    beginsAbove: { ".listing button": 330 },
    steps: tab("tabContents"),
  },
  {
    name: "spaces-contents-unread",
    path,
    beginsAbove: { ".listing button": 330 },
    core: (core) => (core.readsContents = "false"),
    steps: tab("tabContents"),
  },
  { name: "spaces-file", path, steps: showFile },
  {
    name: "spaces-revert",
    path,
    core: (core) =>
      (core.preflight_file_revert = () => ({ canProceed: true, destinationConflict: true, warnings: [] })),
    steps: (person) => showFile(person).then(() => person.press("files.revertToOriginal")),
  },
  { name: "spaces-entities", path, steps: tab("tabEntities") },
  {
    name: "spaces-entities-none",
    path,
    core(core) {
      core.lackModel();
      core.get_space_entities_cmd = () => [];
    },
    steps: tab("tabEntities"),
  },
  { name: "spaces-tags-first", path, steps: tab("autoTag.title") },
  { name: "spaces-tags-suggested", path, steps: suggestTags },
  {
    name: "spaces-tags-applied",
    path,
    steps: (person) =>
      suggestTags(person).then(() => person.press("spaces.autoTag.applySelectedTags", { count: 2 })),
  },
  {
    name: "spaces-notices",
    path: "/spaces",
    async steps({ page, text }) {
      await page.getByText(text("spaces.autoRunBadgeChange")).waitFor();
      const about = { spaceId: "downloads", spaceName: "Downloads", fileName: "Invoice 7.pdf" };
      await send(page, "watcher-automation-ran", {
        ...about,
        sessionId: "1",
        filesProcessed: 3,
        fileCount: 3,
      });
      await send(page, "watcher-automation-failed", {
        ...about,
        error: "Permission denied",
        errorPhrase: { code: "system.no_permission", facts: {} },
      });
      await send(page, "watcher-automation-loop-stopped", { ...about, passes: 3 });
    },
  },
  ...[
    ["manual", "manualLabel"],
    ["automatic", "onChangeLabel"],
    ["no-space", "onChangeLabel", (core) => (core.spaces = [])],
  ].map(([name, choice, core]) => ({
    name: `spaces-trigger-${name}`,
    path: "/automations/create?edit=bills",
    core,
    async steps({ page, text }) {
      await page.getByText(text(`autoCreate.trigger.${choice}`), { exact: true }).click();
      await page
        .getByRole("heading", { name: text("autoCreate.triggerHeading") })
        .evaluate((heading) => heading.scrollIntoView());
    },
  })),
];
