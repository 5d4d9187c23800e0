// Activity, with its ways to put files back.

export function answers(core) {
  const run = (id, minutes, facts = {}) => ({
    id,
    folderPath: "/home/ann/Downloads",
    prompt: null,
    fileCount: 128,
    opsTotal: 128,
    opsRestored: 0,
    duplicatesSetAside: 0,
    status: "completed",
    sessionType: "sort",
    createdAt: core.ago(minutes),
    ...facts,
  });
  const longFolder =
    "/home/ann/Documents/Projects/2026/Customers in the northern region/Letters to authorities";
  const operation = (id, status) => ({
    operationId: id,
    fileName: `Invoice ${id}.pdf`,
    status,
    recordedTarget: `/home/ann/Downloads/Invoices/Invoice ${id}.pdf`,
    undoDestination: `/home/ann/Downloads/Invoice ${id}.pdf`,
  });
  const moved = (id, fileName, renameTo = null) => ({
    id,
    fileName,
    renameTo,
    targetPath: `/home/ann/Downloads/Invoices/2026/${renameTo ?? fileName}`,
    currentPath: `/home/ann/Downloads/Invoices/2026/${renameTo ?? fileName}`,
    currentPathExists: id !== "gone",
    undone: id === "back",
    createdAt: core.ago(80),
  });
  const files = [
    moved("1", "Invoice 4711.pdf"),
    moved("2", "scan0001.pdf", "Rent January 2026.pdf"),
    moved("gone", "IMG_2041.jpg"),
    moved("back", `${"A name that nobody would have thought of ".repeat(4).trim()} (final copy).docx`),
  ];

  Object.assign(core, {
    get_sort_history: () => ({
      sessions: [
        run("1", 2, {
          prompt: "Invoices into a folder for each year, photos together",
          duplicatesSetAside: 12,
        }),
        run("2", 90, { folderPath: longFolder, opsRestored: 40 }),
        run("3", 300, { sessionType: "duplicates", fileCount: 12 }),
        run("4", 1_500, { sessionType: "undo" }),
        run("cut off", 2_000, { fileCount: 29, opsTotal: 29, wasCutOff: true }),
        run("5", 20_000, { status: "undone", opsRestored: 128, prompt: "[folder_consolidation]" }),
      ],
    }),
    list_backups: () => ({ backups: [{ session_id: "1", file_count: 128 }] }),
    get_session_details: () => ({ operations: files }),
    find_file_moves: () => ({ matches: files }),
    preflight_undo: () => ({
      canProceed: true,
      isTopOfStack: false,
      totalOperations: 128,
      operations: [
        ...Array.from({ length: 122 }, (_, index) => operation(`${index}`, "ok")),
        operation("201", "missing"),
        operation("202", "moved_by_later_sort"),
        operation("203", "moved_by_later_sort"),
        operation("204", "modified_externally"),
        operation("205", "conflict"),
        operation("206", "conflict"),
      ],
      blockers: [],
      warnings: [],
    }),
    execute_undo: () => ({
      filesRestored: 125,
      filesSkipped: 2,
      filesFailed: 1,
      filesTraced: 2,
      filesAlreadyDeleted: 0,
      directoriesRemoved: 3,
      errors: ["File not found: Invoice 201.pdf"],
      errorPhrases: [{ code: "files.gone", facts: { file: "Invoice 201.pdf" } }],
    }),
    preview_restore_everything: () => ({
      files: 3_131,
      filesReady: 3_080,
      filesNeedingSearch: 120,
      filesStaying: 40,
      errors: [],
      filesWhoseSpotIsTaken: 4,
      filesAlreadyDeleted: 7,
      sessions: 31,
      duplicatesSessions: 2,
      uploadSessions: 0,
    }),
    restore_everything: () => ({
      cancelled: false,
      sessionsRestored: 31,
      filesRestored: 3_120,
      filesSkipped: 11,
      filesAlreadyDeleted: 7,
      filesFailed: 1,
      errors: ["File not found: Invoice 201.pdf"],
      errorPhrases: [{ code: "files.gone", facts: { file: "Invoice 201.pdf" } }],
    }),
  });
}

const undo = async ({ press }) => press("history.undo");
const restoreAll = async ({ press }) => press("history.restoreAll");
const confirm =
  (key) =>
  ({ page, text }) =>
    page
      .getByRole("dialog")
      .getByRole("button", { name: text(key), exact: true })
      .click();
const confirmUndo = (person) => undo(person).then(() => confirm("history.confirmUndo")(person));
const confirmRestore = (person) =>
  restoreAll(person).then(() => confirm("history.restoreAllConfirm")(person));
const search = async ({ page }) => page.getByRole("searchbox").fill("invoice");

export const states = [
  { name: "activity", path: "/history", beginsAbove: { "main li": 200 } },
  { name: "activity-loading", path: "/history", core: (core) => (core.get_sort_history = core.never) },
  {
    name: "activity-empty",
    path: "/history",
    core: (core) => (core.get_sort_history = () => ({ sessions: [] })),
  },
  {
    name: "activity-failed",
    path: "/history",
    core: (core) =>
      (core.get_sort_history = () =>
        core.refuse("history.unreadable", {
          details: "rows",
          cause: core.phrase("database.damaged"),
        })),
  },
  {
    name: "activity-details",
    path: "/history",
    steps: async ({ press }) => press("uiux.sort.activityDetails"),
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
    core: (core) =>
      (core.preflight_undo = () =>
        core.refuse("undo.files_moving", { what: core.phrase("files.sort_moving") })),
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
      await press("uiux.sort.activityDetails");
      await press("history.restoreFromBackup");
    },
  },
];
