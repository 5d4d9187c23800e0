// Runs in the browser, before the pages: they believe that they are in the program's window, and get these answers.
// A state changes what it needs:  (core) => (core.get_llm_settings = () => Promise.reject("database is locked"))

export function scriptedCore() {
  const receive = (message) => window.quorvaReceive(JSON.stringify([message]));
  const ago = (minutes) => new Date(Date.now() - minutes * 60_000).toISOString();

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
    createdAt: ago(minutes),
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
    createdAt: ago(80),
  });
  const files = [
    moved("1", "Invoice 4711.pdf"),
    moved("2", "scan0001.pdf", "Rent January 2026.pdf"),
    moved("gone", "IMG_2041.jpg"),
    moved("back", `${"A name that nobody would have thought of ".repeat(4).trim()} (final copy).docx`),
  ];

  const noErrors = { count: 0, samples: [] };
  const toSort = Array.from({ length: 40 }, (_, index) => {
    const name = index % 2 ? `IMG_${2_000 + index}.jpg` : `Invoice ${index}.pdf`;
    const time = ago(index * 1_440);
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

  const core = {
    // So that states can tell progress.
    send: (event, payload) => setTimeout(() => receive({ event, payload }), 50),
    never: () => new Promise(() => {}),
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

    load_auth_tokens: () => ({ access_token: "a", refresh_token: "r", email: "ann@example.com" }),
    get_interrupted_undos: () => [],
    get_autostart: () => false,
    get_os_info: () => ({ os: "Linux", version: "12", arch: "x86_64" }),
    "plugin:app|version": () => "9.1.1",
    "plugin:path|resolve_directory": () => "/home/ann",

    get_llm_settings: () => ({
      strategy: "cloud",
      byokProvider: "openai",
      openaiKeyPreview: "",
      anthropicKeyPreview: "",
      openrouterKeyPreview: "",
      ollamaModel: "",
      openaiModel: "",
      anthropicModel: "",
      openrouterModel: "",
      lmstudioHost: "",
      lmstudioModel: "",
    }),
    check_cloud_status: () => ({ running: true }),
    check_ollama_status: () => ({ running: true }),
    check_lmstudio_status: () => ({ running: false }),
    fetch_ollama_models: () => [{ name: "llama3.2:latest", parameterSize: "3B" }],
    test_byok_key: () => "ok",

    get_sort_history: () => ({
      sessions: [
        run("1", 2, {
          prompt: "Invoices into a folder for each year, photos together",
          duplicatesSetAside: 12,
        }),
        run("2", 90, { folderPath: longFolder, opsRestored: 40 }),
        run("3", 300, { sessionType: "duplicates", fileCount: 12 }),
        run("4", 1_500, { sessionType: "undo" }),
        run("5", 20_000, { status: "undone", opsRestored: 128, prompt: "[folder_consolidation]" }),
      ],
    }),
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

    list_backups: () => ({ backups: [{ session_id: "1" }] }),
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
      statusMessage: "Undo complete: 125 files restored, 2 skipped, 1 failed",
      filesRestored: 125,
      filesSkipped: 2,
      filesFailed: 1,
      filesTraced: 2,
      filesAlreadyDeleted: 0,
      directoriesRemoved: 3,
      errors: ["File not found: /home/ann/Downloads/Invoices/Invoice 201.pdf"],
    }),
    preview_restore_everything: () => ({
      files: 3_131,
      filesReady: 3_000,
      filesNeedingSearch: 120,
      filesWhoseSpotIsTaken: 4,
      filesAlreadyDeleted: 7,
      sessions: 31,
      duplicatesSessions: 2,
    }),
    restore_everything: () => ({ statusMessage: "Put back 3,120 files from 31 changes." }),
  };

  const answer = async ({ id, command, args }) => {
    try {
      receive({ id, result: (await core[command]?.(JSON.parse(args))) ?? null });
    } catch (error) {
      receive({ id, error });
    }
  };
  window.webkit = { messageHandlers: { quorva: { postMessage: (message) => void answer(message) } } };
  window.core = core;
}
