// The search page, the quick search and the window about one file.

export function answers(core) {
  const tags = (...pairs) => pairs.map(([name, kind]) => ({ name, kind, properties: {} }));
  const hit = (filePath, reasons = [], matchedEntities = []) => ({
    filePath,
    fileName: filePath.split("/").at(-1),
    score: 1.8,
    matchReasons: reasons.map(([text]) => text),
    matchReasonPhrases: reasons.map(([, code, facts]) => ({ code, facts })),
    matchedEntities,
  });
  const found = [
    hit(
      "/home/ann/Documents/Flat/Lease signed.pdf",
      [
        ["document date in range", "match.document_date", {}],
        ["pdf file", "match.type", { type: "pdf" }],
      ],
      tags(
        ["Corvane Homes", "organization"],
        ["Ann Lee", "person"],
        ["$1,200", "financial"],
        ["March 2025", "date"],
      ),
    ),
    hit(
      "/home/ann/Documents/Lease/Handover notes.docx",
      [],
      tags(["Harbor Street 4", "location"], ["Deposit", "topic"], ["Protocol", "document"]),
    ),
    hit(`/home/ann/Downloads/${"a very long name of a lease ".repeat(6)}<b>.markdown`),
    hit("/home/ann/Downloads/README"),
  ];
  Object.assign(core, {
    foundFiles: found,
    typeahead_search: () => found,
    smart_search_explained: () => ({
      results: found,
      interpretedQuery: {
        text: ["lease"],
        ext: ["pdf"],
        space: "Taxes",
        contentDateAfter: "2025-03-01",
        isScanned: true,
      },
      relaxedConstraints: ["space"],
    }),
    search_index_health: () => ({ status: "healthy", contentRows: 40, indexedRows: 40 }),
    get_file_entities_cmd: () => found[0].matchedEntities.map((entity) => ({ ...entity, id: entity.name })),
    get_related_files_cmd: () => found.slice(1, 3),
    get_file_metadata: () => ({ size: 153_600, extension: ".pdf", modifiedAt: "1741176000" }),
  });
}

function core(core) {
  core.get_setting = ({ key }) => (key === "content_analysis_enabled" ? "true" : null);
}

function nothingFound(core) {
  core.typeahead_search = () => [];
  core.smart_search_explained = () => ({ results: [], interpretedQuery: null, relaxedConstraints: [] });
  core.search_index_health = () => ({ status: "healthy", contentRows: 0, indexedRows: 0 });
}

function broken(core) {
  core.get_setting = ({ key }) => (key === "ui_locale" ? null : "true");
  core.typeahead_search = core.smart_search_explained = () =>
    core.refuse("search.files_unavailable", { cause: core.phrase("database.damaged") });
  core.search_index_health = () => ({ status: "unrepairable", contentRows: 40, indexedRows: -1 });
}

const type = ({ page }) => page.getByRole("combobox").fill("lease");
const quickSearch = { path: "/spotlight", size: [680, 480], steps: type };
const info = { path: "/info?path=/home/ann/Documents/Flat/Lease signed.pdf", size: [360, 520] };

export const states = [
  { name: "search-first", path: "/search", core: (core) => (core.spaces = []) },
  { name: "search-start", path: "/search", core },
  {
    name: "search-results",
    path: "/search?q=lease",
    core,
    steps: ({ page, text }) => page.getByText(text("uiux.searchEngine.interpreted")).click(),
  },
  { name: "search-nothing", path: "/search?q=unicorn", core: nothingFound },
  { name: "search-broken", path: "/search?q=lease", core: broken },
  { name: "search-quick", ...quickSearch, core },
  { name: "search-quick-nothing", ...quickSearch, core: nothingFound },
  { name: "search-quick-broken", ...quickSearch, core: broken },
  { name: "search-info", ...info },
  {
    name: "search-info-gone",
    ...info,
    core(core) {
      core.get_file_entities_cmd = core.get_related_files_cmd = () => [];
      core.get_file_metadata = () => core.refuse("files.missing", { file: "Lease signed.pdf" });
    },
  },
];
