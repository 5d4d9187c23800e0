// Integrations. The service's calls below /api/integrations/ are answered by `core.integrations`, each under its
// method and path; what one throws is the body of a refusal, or its sentence.

export function answers(core) {
  const entry = (slug, display_name) => {
    const phrase = { code: `integration.about_${slug.replace("google-", "")}`, facts: {} };
    const about = { description: "In other words", descriptionPhrase: phrase };
    return { slug, display_name, ...about, categories: [], visibility: "public" };
  };
  const request = (display_name, vote_count, has_voted) => ({
    id: display_name,
    name: display_name,
    display_name,
    vote_count,
    has_voted,
  });
  const job = (folder_name, status, minutes) => ({
    ...{ job_id: folder_name, folder_name, status, moved: 48, undo_recovery_version: 1 },
    ...{ applied_at: core.ago(minutes), undone_at: core.ago(minutes) },
  });
  const files = [
    "Scan.pdf",
    "Scan.pdf",
    "Budget 2025",
    "IMG_2041.jpg",
    "Lease Harbor Street 4, signed by both parties.pdf",
  ];
  const rows = Array.from({ length: 300 }, (_, n) => ({
    ...{
      file_id: String(n),
      file: files[n % 5],
      targetFolder: ["Taxes/2024", "Letters", "Money", "Photos", "Home"][n % 5],
    },
    ...(n === 1 && { renamed_file: "Letter from the tax office.pdf" }),
  }));
  const paper = (title, targetCollection, targetCollectionIsNew) => ({
    ...{ file: `${title.split(" ")[0].toLowerCase()}2021.pdf`, targetCollection, targetCollectionIsNew },
    citation: {
      title,
      creators: [
        { firstName: "Ann", lastName: "Lee" },
        { firstName: "", lastName: "Okafor" },
      ],
      date: "2021",
      DOI: "10.1000/182",
    },
  });
  const papers = [
    paper("Sampling soil in wetlands", "Methods", false),
    paper("Peat as a carbon store", "Carbon", true),
    paper("Rewetting drained bogs", "Carbon", true),
  ];

  core.catalog = [entry("clio", "Clio"), entry("google-drive", "Google Drive"), entry("zotero", "Zotero")];
  core.connections = [
    {
      id: "1",
      provider_slug: "google-drive",
      display_name: "Google Drive",
      account_label: "ann@example.com",
      status: "active",
    },
    { id: "2", provider_slug: "zotero", display_name: "Zotero", account_label: "annlee", status: "active" },
  ];
  core.integrations = {
    "GET catalog/": () => ({ results: core.catalog }),
    "GET connections/": () => ({ results: core.connections }),
    "GET requests/": () => ({
      results: [request("Nextcloud", 12, true), request("Notion", 3, false)],
      mine: [request("Nextcloud", 12, true)],
    }),
    "POST google-drive/connect/": () => ({ authorize_url: "https://example.org" }),
    "GET google-drive/sort/jobs": () => ({
      results: [job("Inbox", "applied", 90), job("Scans", "partial", 2000), job("Photos", "undone", 9000)],
    }),
    "POST google-drive/sort/preview": () => ({
      ...{
        sortingPlan: rows,
        newFolders: [],
        subfolders_skipped: ["Old", "Shared with Tom"],
        drive: { file_ids: [] },
      },
      warning: "In other words",
      warningPhrases: [{ code: "drive.no_place_for_some", facts: { count: 2 } }],
    }),
    "POST google-drive/sort/apply": () => ({
      moved: 298,
      skipped: 2,
      failed: 0,
      undo_recovery_version: 1,
      drive_folder_web_view_link: "https://example.org",
    }),
    "POST google-drive/sort/undo": () => ({
      restored: 297,
      failed: 1,
      folders_retained: true,
      status: "undo_partial",
    }),
    "GET zotero/collections": () => ({
      results: [
        { key: "A", name: "Thesis", path: "Thesis" },
        { key: "B", name: "Methods", path: "Thesis / Methods" },
      ],
    }),
    "POST zotero/sort/preview": () => ({
      plan: { rootCollectionName: "Thesis", newCollections: ["Carbon"], items: papers },
    }),
    "POST zotero/sort/apply": () => ({ created: 3, failed: 0 }),
  };

  const { fetch } = window;
  window.fetch = async (address, options) => {
    const path = /\/api\/integrations\/([^?]*)/.exec(address)?.[1];
    if (!path) return fetch(address, options);
    try {
      return Response.json(await core.integrations[`${options.method} ${path}`]());
    } catch (refusal) {
      const body = refusal.phrase ? { detail: "In other words", ...refusal } : { detail: String(refusal) };
      return Response.json(body, { status: 502 });
    }
  };
}

const path = "/integrations";

function unconnected(core) {
  core.connections = [];
}

function withPapers(core) {
  core.select_directory = () => "/home/ann/Papers";
  core.get_files_for_sorting = () => ({
    files: ["a.pdf", "b.pdf", "c.pdf"].map((name) => ({ name, path: name })),
  });
  core.extract_text_for_classification = () => "";
}

const connect =
  (name) =>
  ({ page, text }) =>
    page
      .getByRole("article", { name })
      .getByRole("button", { name: text("integrationCard.connect") })
      .click();

const kApply = ["drive.applyButton", { count: 300 }];
const sortInDrive =
  (...keys) =>
  async ({ page, text }) => {
    await page.getByRole("button", { name: text("integrationCard.sortAFolder") }).waitFor();
    const link = { provider: "google-drive", folder_id: "a", folder_name: "Inbox" };
    await page.evaluate((link) => window.core.send("integration-picker-result", link), link);
    for (const key of ["sort.quickPrompt.byFileType", ...keys])
      await page
        .getByRole("button", { name: text(...[key].flat()) })
        .last()
        .click();
  };

const sortToZotero =
  (...keys) =>
  async ({ page, press }) => {
    await press("integrations.sortToZotero");
    await press("zotero.chooseFolder");
    await page.getByRole("combobox").click();
    if (keys.length) await page.getByRole("option").nth(1).click();
    for (const key of keys) await press(key);
  };

export const states = [
  { name: "integrations-connected", path, beginsAbove: { "main .card": 200 } },
  {
    name: "integrations-fresh",
    path,
    core(core) {
      core.connections = [];
      for (const entry of core.catalog.slice(0, 2)) {
        const address = `http://127.0.0.1:41234/api/integrations/${entry.slug}/callback`;
        const file = "/home/ann/.local/share/com.quorva.direct/service/settings.json";
        const example = `{"${entry.slug}": {"client_id": "…", "client_secret": "…"}}`;
        const facts = { name: entry.display_name, maker: entry.display_name, address, file, example };
        entry.missing = "In other words";
        entry.missingPhrase = { code: "integration.set_up_here", facts };
      }
    },
  },
  {
    name: "integrations-ended",
    path,
    core: (core) => (core.connections[0].status = "needs_reauth"),
    steps: ({ page }) => page.getByRole("button", { name: /annlee/ }).click(),
  },
  { name: "integrations-loading", path, core: (core) => (core.integrations["GET catalog/"] = core.never) },
  {
    name: "integrations-failed",
    path,
    core(core) {
      for (const call in core.integrations)
        core.integrations[call] = () =>
          core.refuse("service.silent", { cause: core.phrase("net.connection_lost") });
    },
  },
  {
    name: "integrations-recent",
    path,
    steps: ({ page }) => page.getByText("Photos").scrollIntoViewIfNeeded(),
  },
  { name: "integrations-waiting", path, core: unconnected, steps: connect("Google Drive") },
  { name: "integrations-drive-prompt", path, steps: sortInDrive() },
  {
    name: "integrations-drive-working",
    path,
    core: (core) => (core.integrations["POST google-drive/sort/preview"] = core.never),
    steps: sortInDrive("drive.previewSort"),
  },
  {
    name: "integrations-drive-reauth",
    path,
    core: (core) =>
      (core.integrations["POST google-drive/sort/preview"] = () =>
        core.refuse("integration.needs_reauth", { name: "Google Drive" })),
    steps: sortInDrive("drive.previewSort"),
  },
  { name: "integrations-drive-plan", path, steps: sortInDrive("drive.previewSort") },
  { name: "integrations-drive-done", path, steps: sortInDrive("drive.previewSort", kApply) },
  {
    name: "integrations-drive-undone",
    path,
    steps: sortInDrive("drive.previewSort", kApply, "drive.undoSort", "drive.undoSort"),
  },
  { name: "integrations-zotero-key", path, core: unconnected, steps: connect("Zotero") },
  { name: "integrations-zotero-pick", path, core: withPapers, steps: sortToZotero() },
  { name: "integrations-zotero-review", path, core: withPapers, steps: sortToZotero("zotero.preview") },
  {
    name: "integrations-zotero-done",
    path,
    core: withPapers,
    steps: sortToZotero("zotero.preview", "zotero.createInZotero"),
  },
];
