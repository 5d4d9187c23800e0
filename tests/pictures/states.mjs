// Every page and state of which a picture is taken. A new one adds its entry here:
//
//   name    also of its file
//   path    where it is
//   core    runs in the browser and changes answers of scripted_core.mjs
//   steps   what a person does to get there; press(name) clicks a button

const undo = async ({ press }) => press("Undo");
const confirmUndo = async ({ press }) => {
  await press("Undo");
  await press("Confirm Undo");
};
const restoreAll = async ({ press }) => press("Put everything back");
const confirmRestore = async ({ page, press }) => {
  await press("Put everything back");
  await page.getByRole("dialog").getByRole("button", { name: "Put everything back" }).click();
};
const search = async ({ page }) => page.getByRole("searchbox").fill("invoice");

const folder = "/sort?folder=/home/ann/Downloads";
const here = (core) => core.planHere();
const plan = async ({ press }) => press("Preview changes");
const apply = async ({ press }) => {
  await press("Preview changes");
  await press("Apply Changes");
};

const withCopies = async ({ page, press }) => {
  await page.getByRole("button", { name: "Rename & cleanup" }).click();
  for (const name of ["Merge similar folders", "Set aside duplicates"]) {
    await page.getByRole("switch", { name }).click();
  }
  await press("Done");
  await press("Preview changes");
};

export const states = [
  { name: "sign-in", path: "/", core: (core) => (core.load_auth_tokens = () => null) },
  { name: "sort", path: "/sort" },
  { name: "sort-folder", path: folder },
  {
    name: "sort-folder-empty",
    path: folder,
    core: (core) =>
      (core.get_files_for_sorting = () => ({ files: [], walk_errors: { count: 0, samples: [] } })),
  },
  {
    name: "sort-folder-gone",
    path: folder,
    core: (core) => (core.get_files_for_sorting = () => Promise.reject("That folder is no longer there.")),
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
  ...["Files & scope", "Destination folders", "Rename & cleanup"].map((tab, place) => ({
    name: `sort-options-${place + 1}`,
    path: folder,
    steps: async ({ page }) => page.getByRole("button", { name: tab }).click(),
  })),
  {
    name: "sort-options-folder-list",
    path: folder,
    async steps({ page }) {
      await page.getByRole("button", { name: "Destination folders" }).click();
      await page.getByText("Use a folder list").click();
      await page.getByRole("textbox", { name: "Folder names" }).fill("Invoices\nPhotos\nLetters\nOther");
    },
  },
  {
    name: "sort-options-builder",
    path: folder,
    async steps({ page, press }) {
      await page.getByRole("button", { name: "Destination folders" }).click();
      await page.getByText("I'll build my own").click();
      await page.getByLabel("Folder name").fill("Clients");
      await press("Add a subfolder");
    },
  },

  {
    name: "sort-provider-unknown",
    path: folder,
    core: (core) => (core.get_llm_settings = () => Promise.reject("database is locked")),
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
      await press("Preview changes");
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
      await press("Preview changes");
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
  ...["Cannot connect to Ollama", "Ollama request timed out", "out of memory"].map((error, place) => ({
    name: `sort-planning-failed-${place + 1}`,
    path: folder,
    core: `(core) => {
      core.planHere();
      core.preview_sort = () => Promise.reject("${error}");
    }`,
    steps: plan,
  })),
  {
    name: "sort-planning-failed-cloud",
    path: folder,
    core: (core) => (core.preview_sort = () => Promise.reject("Network error: connection refused")),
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
      const leftInPlace = [{ file: "Invoice 0.pdf", reason: "Already where it belongs" }];
      core.preview_sort = () => ({ newFolders: [], sortingPlan, leftInPlace });
    },
    steps: plan,
  },
  {
    name: "sort-review-destination",
    path: folder,
    core: here,
    async steps({ page, press }) {
      await press("Preview changes");
      await page.getByRole("tree").focus();
      await page.keyboard.press("Enter");
      await page.keyboard.type("../Elsewhere");
      await page.keyboard.press("Enter");
    },
  },
  {
    name: "sort-review-duplicates",
    path: folder,
    core: here,
    async steps({ page, press }) {
      await withCopies({ page, press });
      await page.getByRole("tab", { name: "Duplicates" }).click();
    },
  },
  {
    name: "sort-review-merges",
    path: folder,
    core: here,
    async steps({ page, press }) {
      await withCopies({ page, press });
      await page.getByRole("tab", { name: "Merges" }).click();
    },
  },
  {
    name: "sort-review-merges-off",
    path: folder,
    core: here,
    async steps({ page, press }) {
      await press("Preview changes");
      await page.getByRole("tab", { name: "Merges" }).click();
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
      core.apply_sort = () => Promise.reject({ kind: "backup_failed", message: "No space left on device" });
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
    async steps({ page, press }) {
      await apply({ press });
      await page.getByRole("link", { name: "Activity", exact: true }).click();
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

  { name: "activity", path: "/history" },
  { name: "activity-loading", path: "/history", core: (core) => (core.get_sort_history = core.never) },
  {
    name: "activity-empty",
    path: "/history",
    core: (core) => (core.get_sort_history = () => ({ sessions: [] })),
  },
  {
    name: "activity-failed",
    path: "/history",
    core: (core) => (core.get_sort_history = () => Promise.reject("database disk image is malformed")),
  },
  {
    name: "activity-details",
    path: "/history",
    steps: async ({ press }) => press("Show or hide activity details"),
  },
  { name: "activity-search", path: "/history", steps: search },
  {
    name: "activity-search-nothing",
    path: "/history",
    core(core) {
      const all = core.get_sort_history;
      core.get_sort_history = ({ search }) => (search ? { sessions: [] } : all());
      core.find_file_moves = () => ({ matches: [] });
    },
    steps: search,
  },
  {
    name: "activity-undo-refused",
    path: "/history",
    core: (core) => (core.preflight_undo = () => Promise.reject("Another file operation is running.")),
    steps: undo,
  },
  {
    name: "activity-undo-check",
    path: "/history",
    core(core) {
      core.preflight_undo = ({ taskId }) => {
        core.send("undo-progress", { taskId, phase: "checking", processed: 420, total: 1_240 });
        return core.never();
      };
    },
    steps: undo,
  },
  { name: "activity-undo-questions", path: "/history", steps: undo },
  {
    name: "activity-undoing",
    path: "/history",
    core(core) {
      core.execute_undo = ({ taskId, sessionId }) => {
        const running = { running: true, kind: "session", taskId, sessionId, processed: 57, total: 125 };
        core.send("undo-run-changed", running);
        return core.never();
      };
    },
    steps: confirmUndo,
  },
  { name: "activity-undone", path: "/history", steps: confirmUndo },
  { name: "activity-restore", path: "/history", steps: restoreAll },
  {
    name: "activity-restoring",
    path: "/history",
    core(core) {
      core.restore_everything = ({ taskId }) => {
        core.send("undo-progress", { taskId, phase: "restoring", processed: 12, total: 31 });
        return core.never();
      };
    },
    steps: confirmRestore,
  },
  { name: "activity-restored", path: "/history", steps: confirmRestore },
  {
    name: "activity-backup",
    path: "/history",
    async steps({ press }) {
      await press("Show or hide activity details");
      await press("Restore from backup");
    },
  },

  ...["account", "privacy", "appearance", "general", "language", "about"].map((section) => ({
    name: `settings-${section}`,
    path: `/settings#${section}`,
  })),
  {
    name: "settings-not-saved",
    path: "/settings#general",
    core: (core) => (core.save_setting = () => Promise.reject("disk full")),
    steps: async ({ page }) => page.getByRole("switch", { name: "Rename files by default" }).click(),
  },
  { name: "settings-ai", path: "/settings#ai" },
  {
    name: "settings-ai-failed",
    path: "/settings#ai",
    core: (core) => (core.get_llm_settings = () => Promise.reject("database is locked")),
  },
  {
    name: "settings-ai-settled-by-team",
    path: "/settings#ai",
    core: (core) => (core.get_cached_policy = () => ({ locked_settings: ["ai_strategy"] })),
  },
  {
    name: "settings-ai-local",
    path: "/settings#ai",
    async steps({ press }) {
      await press("Set up: Local AI");
      await press("Check connection");
    },
  },
  {
    name: "settings-ai-no-engine",
    path: "/settings#ai",
    core: (core) => (core.check_ollama_status = () => ({ running: false })),
    steps: async ({ press }) => press("Set up: Local AI"),
  },
  {
    name: "settings-ai-key",
    path: "/settings#ai",
    async steps({ press }) {
      await press("Set up: Your API key");
      await press("Check connection");
    },
  },
  {
    name: "settings-ai-and-files",
    path: "/settings#ai",
    steps: async ({ press }) => press("About AI and your files →"),
  },

  {
    name: "interrupted-undo",
    path: "/history",
    core(core) {
      const undo = { kind: "session", sessionId: "1", label: "Downloads", restoredSoFar: 40, total: 128 };
      core.get_interrupted_undos = () => [undo];
    },
  },
  { name: "no-such-page", path: "/nowhere" },
];
