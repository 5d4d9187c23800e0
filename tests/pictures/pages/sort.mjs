// The sort page, from the choice of a folder to the result.

export function answers(core) {
  const noErrors = { count: 0, samples: [] };
  const toSort = Array.from({ length: 40 }, (_, index) => {
    const name = index % 2 ? `IMG_${2_000 + index}.jpg` : `Invoice ${index}.pdf`;
    const time = core.ago(index * 1_440);
    const path = `/home/ann/Downloads/${name}`;
    return { name, path, extension: name.slice(-3), size: 250_000, createdAt: time, modifiedAt: time };
  });

  const copyIn = (folder) => {
    const relPath = `${folder}Invoice 0.pdf`;
    return { name: "Invoice 0.pdf", relPath, path: `/home/ann/Downloads/${relPath}` };
  };
  const structure = (id, label, folders, templated = false) => {
    return {
      id,
      label,
      folders,
      top_level: folders.map((path) => path.split("/")[0]),
      templated,
      named: false,
    };
  };

  Object.assign(core, {
    // Otherwise the web service makes the plans.
    planHere() {
      const settings = core.get_llm_settings();
      core.get_llm_settings = () => ({ ...settings, strategy: "ollama", ollamaModel: "llama3.2" });
    },
    // So many that one chooses among ways to organize them.
    manyFiles() {
      const found = core.get_files_for_sorting();
      const files = Array.from({ length: 160 }, (_, index) => ({
        ...toSort[index % 40],
        path: `/in/${index}`,
      }));
      core.get_files_for_sorting = () => ({ ...found, files });
    },

    check_cloud_storage: () => ({ status: "local" }),
    count_files_fast: () => ({ total: 40, cap: 5_000, exceeds_cap: false, walk_errors: noErrors }),
    get_files_for_sorting: () => ({
      files: toSort,
      total_scanned: 40,
      truncated: false,
      cap: 5_000,
      walk_errors: noErrors,
    }),
    list_folder_tree: () => [],
    list_top_level_subdirs: () => ["Invoices", "Photos"],
    validate_sort_prompt: () => ({ valid: true }),
    analyze_prompt: () => ({ shouldSuggest: false, capabilities: [] }),
    analyze_sort_settings: () => ({ metadata_signals: [], summary: null, scope: null, content_depth: {} }),
    plan_sort_taxonomies: () => [
      structure(0, "By kind", ["Invoices", "Photos", "Letters", "Tax", "School", "Music", "Films", "Other"]),
      structure(1, "By year", ["Papers/YEAR", "Photos/YEAR"], true),
      structure(2, "By person", ["Ann", "Bob", "Family"]),
    ],
    scan_duplicates: () => ({
      scanId: "1",
      groups: [{ id: 1, size: 250_000, keeperIndex: 0, files: ["", "old/", "old/copies/"].map(copyIn) }],
      duplicateFiles: 2,
      skippedCloudOnly: 3,
      hardLinksIgnored: 1,
    }),
    preview_folder_consolidations: () => ({
      clusters: [
        {
          folders: ["/home/ann/Downloads/Invoice", "/home/ann/Downloads/Papers/Invoices"],
          fileCounts: [3, 41],
          suggestedCanonical: "Invoices",
          canonicalIndex: 1,
        },
      ],
    }),
    plan: () =>
      toSort.map(({ name, path }, index) => ({
        file: name,
        sourcePath: path,
        targetFolder: index % 2 ? "Photos/Summer" : "Invoices/2026",
        reason: index % 2 ? "A photo of July" : "An invoice of this year",
        rename: index % 5 ? null : `Rent ${index}.pdf`,
      })),
    preview_sort: () => ({ newFolders: ["Invoices/2026", "Photos/Summer"], sortingPlan: core.plan() }),
    preflight_sort_backup: () => ({ willBackUp: true, totalBytes: 1_000, fileCount: 40, canOverride: true }),
    apply_sort: () => ({
      sessionId: "1",
      newFolders: ["Invoices/2026", "Photos/Summer"],
      movedFiles: 40,
      skippedFiles: 0,
      failedFiles: 0,
      statusMessage: "Sort complete: 40 files moved, 0 skipped, 2 new folders created",
      backupCreated: true,
    }),
  });
}

const folder = "/sort?folder=/home/ann/Downloads";
const here = (core) => core.planHere();
const plan = async ({ press }) => press("uiux.sort.previewAction");
const apply = async ({ press }) => {
  await press("uiux.sort.previewAction");
  await press("sort.apply.apply");
};

const withCopies = async ({ page, press, text }) => {
  await page.getByRole("button", { name: text("uiux.sort.outputTab") }).click();
  for (const key of ["uiux.sort.mergeLabel", "uiux.sort.duplicatesLabel"]) {
    await page.getByRole("switch", { name: text(key) }).click();
  }
  await press("uiux.sort.optionsDone");
  await press("uiux.sort.previewAction");
};

export const states = [
  { name: "sort", path: "/sort" },
  { name: "sort-folder", path: folder },
  {
    name: "sort-no-model",
    path: folder,
    beginsAbove: { "main textarea": 360, "main .btn-primary": 500 },
    core: (core) => core.lackModel(),
  },
  {
    name: "sort-folder-empty",
    path: folder,
    core: (core) =>
      (core.get_files_for_sorting = () => ({ files: [], walk_errors: { count: 0, samples: [] } })),
  },
  {
    name: "sort-folder-gone",
    path: folder,
    core: (core) =>
      (core.get_files_for_sorting = () => core.refuse("folder.gone", { folder: "/home/ann/Downloads" })),
  },
  {
    name: "sort-folder-too-large",
    path: folder,
    core(core) {
      const count = { total: 31_000, cap: 5_000, exceeds_cap: true, walk_errors: { count: 0, samples: [] } };
      core.count_files_fast = () => count;
    },
  },
  {
    name: "sort-folder-warnings",
    path: folder,
    core(core) {
      const files = core.get_files_for_sorting();
      const samples = [{ path: "/home/ann/Downloads/safe", message: "no", permission_denied: true }];
      core.get_files_for_sorting = () => ({ ...files, walk_errors: { count: 2, samples } });
      const cloud = { isCloudStorage: true, provider: "Dropbox", totalFiles: 40, availableLocally: 31 };
      core.check_cloud_storage = () => cloud;
    },
  },
  ...["scopeTab", "destinationsTab", "outputTab"].map((tab, place) => ({
    name: `sort-options-${place + 1}`,
    path: folder,
    steps: async ({ page, text }) => page.getByRole("button", { name: text(`uiux.sort.${tab}`) }).click(),
  })),
  {
    name: "sort-options-folder-list",
    path: folder,
    async steps({ page, text }) {
      await page.getByRole("button", { name: text("uiux.sort.destinationsTab") }).click();
      await page.getByText(text("uiux.sort.destinationExplicit")).click();
      await page
        .getByRole("textbox", { name: text("sort.constraint.folderNames") })
        .fill("Invoices\nPhotos\nLetters\nOther");
    },
  },
  {
    name: "sort-options-builder",
    path: folder,
    async steps({ page, press, text }) {
      await page.getByRole("button", { name: text("uiux.sort.destinationsTab") }).click();
      await page.getByText(text("sort.structure.buildMyOwn")).click();
      await page.getByLabel(text("sort.builder.nameLabel")).fill("Clients");
      await press("sort.builder.addSubfolder");
    },
  },

  {
    name: "sort-provider-unknown",
    path: folder,
    core: (core) => (core.get_llm_settings = () => core.refuse("database.held")),
    steps: plan,
  },
  ...["needs_content", "duplicates", "destructive"].map((category) => ({
    name: `sort-wish-${category}`,
    path: folder,
    core: `(core) => {
      core.planHere();
      const reason = "Quorva only moves and renames files.";
      const suggestedPrompt = "Put old files into a folder called Archive";
      core.validate_sort_prompt = () => ({ valid: false, category: "${category}", reason, suggestedPrompt });
    }`,
    async steps({ page, press }) {
      await page.getByRole("textbox").fill("Please delete all that I don't need");
      await press("uiux.sort.previewAction");
    },
  })),
  {
    name: "sort-wish-suggestion",
    path: folder,
    core(core) {
      core.planHere();
      const reason = "A clearer wish gives clearer folders.";
      core.analyze_prompt = () => ({
        shouldSuggest: true,
        suggestedPrompt: "By project, then by year",
        reason,
      });
    },
    async steps({ page, press }) {
      await page.getByRole("textbox").fill("Make it nice");
      await press("uiux.sort.previewAction");
    },
  },
  {
    name: "sort-structures-designed",
    path: folder,
    core(core) {
      core.manyFiles();
      core.plan_sort_taxonomies = core.never;
    },
    steps: plan,
  },
  { name: "sort-structures", path: folder, core: (core) => core.manyFiles(), steps: plan },

  {
    name: "sort-planning",
    path: folder,
    core(core) {
      core.planHere();
      core.preview_sort = ({ taskId }) => {
        const feed = core.plan().map(({ file, targetFolder }) => ({ file, target: targetFolder }));
        const progress = { taskId, status: "planning", filesProcessed: 12, totalFiles: 40 };
        core.send("sort-progress", { ...progress, feed: feed.slice(0, 12) });
        return core.never();
      };
    },
    steps: plan,
  },
  {
    name: "sort-finding-copies",
    path: folder,
    core(core) {
      core.planHere();
      core.scan_duplicates = ({ taskId }) => {
        const progress = { taskId, phase: "comparing", processed: 12, total: 40 };
        core.send("duplicates-progress", { ...progress, bytesProcessed: 3, bytesTotal: 10 });
        return core.never();
      };
    },
    steps: withCopies,
  },
  ...["llm.no_server", "llm.timed_out", "llm.refuses"].map((code, place) => ({
    name: `sort-planning-failed-${place + 1}`,
    path: folder,
    core: `(core) => {
      core.planHere();
      core.preview_sort = () => core.refuse("${code}", { server: "Ollama", words: "memory" });
    }`,
    steps: plan,
  })),
  {
    name: "sort-planning-failed-cloud",
    path: folder,
    core: (core) => (core.preview_sort = () => core.refuse("llm.out_of_reach", { words: "refused" })),
    steps: plan,
  },

  { name: "sort-review", path: folder, core: here, steps: plan },
  {
    name: "sort-review-odd-names",
    path: folder,
    core(core) {
      core.planHere();
      const long = "A folder whose name is as long as the wishes of the person who sorts";
      const names = [
        "two\nlines.txt",
        "\u202egnp.exe",
        "   spaces   .txt",
        `${long} and then some more.docx`,
      ];
      const sortingPlan = names.map((file, place) => ({
        file,
        sourcePath: `/home/ann/Downloads/${file}`,
        targetFolder: place % 2 ? `${long}/${long}` : "Short",
        reason: "It is what was asked for, in more words than anybody wants to read in such a place",
        rename: place === 2 ? "A new name that is not exactly short either.txt" : null,
      }));
      const reasonPhrase = { code: "sort.already_filed", facts: {} };
      const leftInPlace = [{ file: "Invoice 0.pdf", reason: "already filed", reasonPhrase }];
      core.preview_sort = () => ({ newFolders: [], sortingPlan, leftInPlace });
    },
    steps: plan,
  },
  {
    name: "sort-review-destination",
    path: folder,
    core: here,
    async steps({ page, press }) {
      await press("uiux.sort.previewAction");
      await page.getByRole("tree").focus();
      await page.keyboard.press("Enter");
      await page.keyboard.type("../Elsewhere");
      await page.keyboard.press("Enter");
    },
  },
  {
    name: "sort-review-suggestions",
    path: folder,
    core(core) {
      core.planHere();
      const sortingPlan = core.plan().map((row) => ({ ...row, rename: row.rename && "Rent.pdf" }));
      core.preview_sort = () => ({ newFolders: [], sortingPlan });
    },
    async steps({ page, press }) {
      await press("uiux.sort.previewAction");
      await page.getByRole("tree").focus();
      for (const key of ["ArrowDown", "ArrowDown", "Enter", "ArrowDown"]) await page.keyboard.press(key);
    },
  },
  {
    name: "sort-review-duplicates",
    path: folder,
    core: here,
    async steps({ page, press, text }) {
      await withCopies({ page, press, text });
      await page.getByRole("tab", { name: text("uiux.sort.preview.duplicatesTab") }).click();
    },
  },
  {
    name: "sort-review-merges",
    path: folder,
    core: here,
    async steps({ page, press, text }) {
      await withCopies({ page, press, text });
      await page.getByRole("tab", { name: text("uiux.sort.preview.mergesTab") }).click();
    },
  },
  {
    name: "sort-review-merges-off",
    path: folder,
    core: here,
    async steps({ page, press, text }) {
      await press("uiux.sort.previewAction");
      await page.getByRole("tab", { name: text("uiux.sort.preview.mergesTab") }).click();
    },
  },
  {
    name: "sort-backup-too-large",
    path: folder,
    core(core) {
      core.planHere();
      const sizes = { totalBytes: 7e9, limitBytes: 5e9, freeBytes: 1e11 };
      core.preflight_sort_backup = () => ({ ...sizes, skipCause: "too_large", canOverride: true });
    },
    steps: apply,
  },
  {
    name: "sort-backup-impossible",
    path: folder,
    core(core) {
      core.planHere();
      const sizes = { totalBytes: 7e9, limitBytes: 5e9, freeBytes: 1e9 };
      core.preflight_sort_backup = () => ({ ...sizes, skipCause: "too_large", overrideBlocked: "no_space" });
    },
    steps: apply,
  },
  {
    name: "sort-backup-failed",
    path: folder,
    core(core) {
      core.planHere();
      const messagePhrase = { code: "system.disk_full", facts: {} };
      core.apply_sort = () => Promise.reject({ kind: "backup_failed", message: "disk full", messagePhrase });
    },
    steps: apply,
  },
  {
    name: "sort-applying",
    path: folder,
    core(core) {
      core.planHere();
      core.apply_sort = ({ taskId }) => {
        const progress = { taskId, phase: "backup", filesProcessed: 9, totalFiles: 40, status: "backing_up" };
        core.send("sort-progress", { ...progress, bytesProcessed: 2e9, totalBytes: 7e9 });
        return core.never();
      };
    },
    steps: apply,
  },
  {
    name: "sort-left",
    path: folder,
    core(core) {
      core.planHere();
      core.apply_sort = core.never;
    },
    async steps({ page, press, text }) {
      await apply({ press });
      await page.getByRole("link", { name: text("uiux.nav.activity"), exact: true }).click();
    },
  },
  {
    name: "sort-not-put-back",
    path: folder,
    core(core) {
      core.planHere();
      core.apply_sort = () => ({ cancelled: true, restoreIncomplete: true });
    },
    steps: apply,
  },
  { name: "sort-applied", path: folder, core: here, steps: apply },
  {
    name: "sort-applied-to-nothing",
    path: folder,
    core(core) {
      core.planHere();
      core.apply_sort = () => ({ movedFiles: 0, skippedFiles: 40, failedFiles: 0, statusMessage: "" });
    },
    steps: apply,
  },
];
