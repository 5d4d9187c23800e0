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
    name: "sort-planning",
    path: folder,
    core(core) {
      core.planHere();
      core.preview_sort = ({ taskId }) => {
        core.send("sort-progress", { taskId, status: "planning", filesProcessed: 12, totalFiles: 40 });
        return core.never();
      };
    },
    steps: plan,
  },
  {
    name: "sort-planning-failed",
    path: folder,
    core(core) {
      core.planHere();
      core.preview_sort = () => Promise.reject("Ollama is not running");
    },
    steps: plan,
  },
  { name: "sort-review", path: folder, core: here, steps: plan },
  {
    name: "sort-applying",
    path: folder,
    core(core) {
      core.planHere();
      core.apply_sort = core.never;
    },
    steps: apply,
  },
  { name: "sort-applied", path: folder, core: here, steps: apply },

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
