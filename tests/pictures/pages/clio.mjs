// Clio: connecting, one file, and a folder from its pick to its last upload.

export function answers(core) {
  const matter = (id, display_number, client_name, description) => ({
    id,
    display_number,
    client_name,
    description,
  });
  const matters = [
    matter("57", "00057-Smith", "Ann Smith", "Lease of the mill"),
    matter("58", "00058-Baker", "Baker Ltd", "Trust"),
  ];
  const matchOf = ({ path }, place) => {
    const confidence = [0.94, 0.71, null, 0.88, 0.52, 0.97][place % 6];
    const best = matters[place % 2];
    const is_tie = place === 0;
    const matches = (is_tie ? matters : [best]).map((matter) => ({
      ...{ matter_id: matter.id, matter, confidence },
      rationale: "The client is named in the letter.",
    }));
    return {
      file_path: path,
      matches: confidence ? matches : [],
      top_confidence: confidence,
      is_tie,
      default_action: confidence > 0.65 ? "upload" : "skip",
      category_name: place % 3 ? null : "Pleading",
      suggested_name: place % 4 ? null : "2026-03-02 Notice to the landlord.pdf",
    };
  };
  const files = Array.from({ length: 14 }, (_, n) => ({
    name: `Scan_${n}.pdf`,
    path: `/home/ann/Scans/Scan_${n}.pdf`,
  }));

  core.clio_get_status = () => ({ connected: false });
  core.connectClio = () => {
    const account = {
      provider_slug: "clio",
      display_name: "Clio",
      account_label: "ann@smith.law",
      status: "active",
    };
    core.connections = [account];
    Object.assign(core, {
      clio_get_status: () => ({ connected: true, matter_count: 412 }),
      clio_get_matter: ({ matterId }) => matters.find(({ id }) => id === matterId),
      clio_search_matters: () => matters,
      clio_match_matters: ({ files }) => ({ results: files.map(matchOf), stats: {} }),
      clio_enqueue_upload_batch: () => "job",
      select_directory: () => "/home/ann/Scans",
      "plugin:dialog|open": () => [files[0].path],
      get_files_for_sorting: () => ({ files }),
      clio_refresh_matter_index: () => matters.length,
      clio_known_contents: ({ filePaths }) =>
        filePaths.map((_, n) => ({
          entities: [],
          readiness: n === 2 ? "metadata" : "ready",
          readinessReason: n === 2 ? "unsupported_type" : "extracted_content",
        })),
    });
  };
  core.uploadToClio = (state) => {
    core.connectClio();
    const counts = { job_id: "job", total: 10, done: state === "done" ? 7 : 1, failed: 2, skipped: 1 };
    const tell = (place, status, errorPhrase, state = "running") => {
      const outcome = { file_path: files[place].path, status, error: errorPhrase && "In other words" };
      core.send("clio-queue-progress", { ...counts, state, ...outcome, errorPhrase });
    };
    const lost = { code: "net.connection_lost", facts: {} };
    core.clio_enqueue_upload_batch = () => {
      tell(0, "done");
      tell(1, "skipped", { code: "clio.sent_before", facts: { matter: "58" } });
      tell(5, "failed", { code: "clio.not_confirmed", facts: { why: lost } });
      tell(3, "failed", { code: "clio.changed_in_queue", facts: {} }, state);
      return "job";
    };
  };
}

const path = "/integrations";
const connected = (core) => core.connectClio();
const pressing =
  (...keys) =>
  async ({ page, text }) => {
    for (const key of keys)
      await page
        .getByRole("button", { name: text(key) })
        .last()
        .click();
  };
const toPrecheck = ["integrations.sortToClio", "clio.sort.chooseFolder", "clio.sort.buildPreview"];
const toReview = [...toPrecheck, "clio.sort.precheckSkip"];
const upload = (tools) =>
  pressing(...toReview)(tools).then(() => tools.press("clio.sort.uploadFiles", { count: 10 }));

export const states = [
  {
    name: "clio-region",
    path,
    core: (core) => (core.connectClio(), (core.clio_get_status = () => ({ connected: false }))),
    steps: pressing("integrationCard.finishConnecting"),
  },
  {
    name: "clio-one-file",
    path,
    core: connected,
    async steps({ page, text }) {
      await pressing("uiux.engine.clioUploadFile", "clio.upload.chooseFile")({ page, text });
      await page.getByRole("combobox").fill("00");
      await page.getByRole("option").first().waitFor();
    },
  },
  { name: "clio-pick", path, core: connected, steps: pressing(...toPrecheck.slice(0, 2)) },
  { name: "clio-precheck", path, core: connected, steps: pressing(...toPrecheck) },
  {
    name: "clio-matching",
    path,
    core: (core) => (core.connectClio(), (core.clio_match_matters = core.never)),
    steps: pressing(...toReview),
  },
  { name: "clio-review", path, core: connected, steps: pressing(...toReview) },
  {
    name: "clio-review-no-model",
    path,
    core(core) {
      core.connectClio();
      core.clio_match_matters = () => core.refuse("clio.not_matched", { cause: core.phrase("llm.no_model") });
    },
    steps: pressing(...toReview),
  },
  {
    name: "clio-uploading",
    path,
    core: (core) => core.uploadToClio("running"),
    steps: upload,
  },
  {
    name: "clio-done",
    path,
    core: (core) => core.uploadToClio("done"),
    steps: upload,
  },
];
