// The first launch, and the question how Quorva was found.

export function answers(core) {
  localStorage.setItem("quorva_has_launched", "true");
  localStorage.setItem("quorva_source_asked", "1");

  core.firstLaunch = () => {
    const names = [
      "Invoice March.pdf",
      "Invoice April.pdf",
      "Lease 2025.docx",
      "Budget.xlsx",
      "Notes.md",
      "beach.jpg",
    ];
    const more = Array.from({ length: 36 }, (_, index) => `Scan ${index + 1}.pdf`);
    const files = [...names, ...more].map((name) => `/home/ann/Downloads/${name}`);
    const folders = {
      home: "/home/ann",
      desktop: "/home/ann",
      downloads: "/home/ann/Downloads",
      documents: "/home/ann/Documents",
    };
    localStorage.removeItem("quorva_has_launched");
    core.load_auth_tokens = core.get_setting = () => null;
    core["plugin:path|resolve_directory"] = ({ directory }) => folders[directory];
    core.scan_directory_fast = () => ({ files });
    core.ingest_single_file = () => ({ entities: [] });
    core.get_search_recommendations = core.smart_search = () => [];
    core.get_session_details = () => ({ operations: [] });
    core.apply_sort = () => ({ movedFiles: 30, failedFiles: 0, sessionId: "1" });
    core.preview_sort = ({ files }) => ({
      message: "No language model was used.",
      messagePhrase: { code: "sort.no_model_used", facts: {} },
      sortingPlan: files.map(({ name }) => ({
        file: name,
        targetFolder: "Documents/2026",
        reason: "document file from 2026",
        reasonPhrase: core.phrase("sort.type_and_year_say_so", { type: "PDF", year: "2026" }),
      })),
    });
  };
  core.readingContents = () => {
    core.firstLaunch();
    core.get_setting = ({ key }) => (key === "content_analysis_enabled" ? "true" : null);
  };
}

const core = (core) => core.firstLaunch();
const readingContents = (core) => core.readingContents();
const downloads = ({ page }) =>
  page
    .getByRole("button", { name: /Downloads/ })
    .first()
    .click();
const choose = async ({ page }) => {
  await page.getByRole("checkbox").check();
  await downloads({ page });
};
const then = (button, next) => async (person) => {
  await choose(person);
  await person.press(button);
  await next(person).first().waitFor();
};

export const states = [
  { name: "first-launch-welcome", path: "/", core },
  {
    name: "first-launch-again",
    path: "/",
    core(core) {
      core.firstLaunch();
      localStorage.removeItem("quorva_has_account");
      core.get_undoable_session = () => ({ id: "1" });
      core.get_session_details = () => ({ operations: Array(30).fill({ undone: false }) });
    },
  },
  { name: "first-launch-terms-needed", path: "/", core, steps: downloads },
  { name: "first-launch-preparing", path: "/", core, steps: choose },
  { name: "first-launch-planned", path: "/", core: readingContents, steps: choose },
  {
    name: "first-launch-analyzing",
    path: "/",
    core(core) {
      core.readingContents();
      core.preview_sort = () => core.refuse("sort.model_stopped");
      core.ingest_single_file = ({ filePath }) => ({
        entities: filePath.includes("Scan")
          ? []
          : [
              { kind: "person", name: "Ann Lee" },
              { kind: "organization", name: "Northwind Property Management" },
            ],
      });
    },
    steps: choose,
  },
  {
    name: "first-launch-review",
    path: "/",
    core,
    steps: then("onboarding.reviewSortPlan", ({ page, text }) =>
      page.getByText(text("onboarding.review.colDestination")),
    ),
  },
  {
    name: "first-launch-search",
    path: "/",
    core,
    steps: then("onboarding.applySort", ({ page }) => page.getByText("~/Downloads/Scan 1.pdf")),
  },
  {
    name: "first-launch-source",
    path: "/history",
    core: () => localStorage.removeItem("quorva_source_asked"),
  },
];
