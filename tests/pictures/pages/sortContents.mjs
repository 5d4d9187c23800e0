// The sort page where the contents of files have a say.

export function answers(core) {
  const signalsOf =
    (signal) =>
    ({ paths }) =>
      paths.map((path, index) => ({ path, summary: null, hasContent: false, ...signal(index) }));
  const read = { hasContent: true, summary: "Kestrel Mining", readiness: "ready" };

  Object.assign(core, {
    get_file_content_signals: signalsOf(() => ({
      readiness: "metadata",
      readinessReason: "analysis_disabled",
    })),
    // Analysis is on, and three files of four are as told.
    someFilesAre(readiness) {
      const setting = core.get_setting;
      core.get_setting = (args) => (args.key === "content_analysis_enabled" ? "true" : setting?.(args));
      core.get_file_content_signals = signalsOf((index) => (index % 4 ? { readiness } : read));
      core.get_space_stats_cmd = () => ({ fileCount: 10, entityCount: 48 });
    },
    needContents() {
      core.planHere();
      core.analyze_sort_settings = () => ({
        content_depth: {
          level: "full",
          confidence: "high",
          reason: "customers are named inside the invoices.",
        },
        metadata_signals: [{ signal: "exif_date" }, { signal: "location" }],
      });
    },
  });
}

const path = "/sort?folder=/home/ann/Downloads";

const openTab = ({ page, text }) => page.getByRole("button", { name: text("uiux.sort.analysisTab") }).click();
const ask = async ({ page, press, text }) => {
  await page.getByLabel(text("uiux.sort.promptLabel")).fill("By customer");
  await press("uiux.sort.previewAction");
};
const accept = async (tools) => {
  await ask(tools);
  await tools.press("sort.smartSettings.sortWithRecommended");
  await tools.page.mouse.move(0, 0); // Or it rests on a row of the plan.
};
const unread = (core) => {
  core.someFilesAre("pending");
  core.needContents();
  core.prepare_files_for_sort = () => ({ attemptedPaths: [] });
};

export const states = [
  { name: "sort-contents-pending", path, core: (core) => core.someFilesAre("pending") },
  {
    name: "sort-contents-ocr-off",
    path,
    core(core) {
      core.someFilesAre("unreadable");
      core.get_ocr_status = () => ({ enabled: false, backendAvailable: true });
    },
  },
  {
    name: "sort-contents-reading",
    path,
    core(core) {
      core.someFilesAre("pending");
      core.ingest_directory = ({ directory }) => {
        core.send("ingestion-progress", {
          directory,
          processed: 12,
          total: 30,
          currentFile: "Invoice 26.pdf",
        });
        return core.never();
      };
    },
    steps: ({ press }) => press("sort.analyze.start"),
  },
  {
    name: "sort-contents-no-model",
    path,
    core(core) {
      const errors = ["No language model answers on this computer. Choose a provider in Settings."];
      const errorPhrases = [{ code: "llm.no_model", facts: {} }];
      core.ingest_directory = () => ({
        totalFiles: 500,
        entitiesFound: 0,
        errors,
        errorPhrases,
        remaining: 212,
      });
    },
    async steps(tools) {
      await openTab(tools);
      await tools.press("sort.analyze.start");
    },
  },
  { name: "sort-contents-recommended", path, core: (core) => core.needContents(), steps: ask },
  {
    name: "sort-contents-preparing",
    path,
    core(core) {
      core.someFilesAre("pending");
      core.needContents();
      core.prepare_files_for_sort = ({ taskId }) => {
        core.send("sort-prep-progress", {
          taskId,
          processed: 12,
          unreadable: 2,
          currentFile: "Invoice 26.pdf",
        });
        return core.never();
      };
    },
    steps: accept,
  },
  {
    name: "sort-contents-unread",
    path,
    core: unread,
    steps: accept,
  },
  {
    name: "sort-contents-unread-question",
    path,
    core: unread,
    async steps(tools) {
      await accept(tools);
      await tools.press("sort.preview.restoreAll");
      await tools.press("sort.apply.apply");
    },
  },
];
