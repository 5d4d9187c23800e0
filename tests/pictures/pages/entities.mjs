// People & topics.

export function answers(core) {
  const names = {
    person: ["Ann Lee", "Marisol Quint", "Tomas Okafor", "Wilhelmina Abernathy-Kowalczyk"],
    organization: ["Corvane Homes", "Kestrel Mining", "City Tax Office"],
    document: ["Lease Agreement", "Invoice"],
    location: ["Harbor Street 4", "Lisbon"],
    date: ["March 2025"],
    financial: ["$1,200"],
    topic: ["Deposit", "Insurance"],
  };
  const nodes = Object.entries(names)
    .flatMap(([kind, some]) => some.map((name) => ({ id: name, name, kind })))
    .map((node, place) => ({ ...node, mentionCount: 15 - place }));
  const kinds = ["works_for", "appears_with", "related_to", "party_to"];
  const edges = nodes.slice(1).flatMap(({ id }, place) =>
    [place % 3, (place * 5) % 7].map((other, second) => ({
      source: id,
      target: nodes[other].id,
      kind: kinds[(place + second) % 4],
      corroboration: 1 + (place % 3),
    })),
  );
  const paths = ["/home/ann/Lease signed.pdf", "/home/ann/Handover notes.docx"];
  Object.assign(core, {
    get_all_entities_cmd: () => nodes,
    get_graph_data_cmd: () => ({ nodes, edges }),
    get_ego_graph: () => ({ nodes: nodes.slice(0, 7), edges }),
    relay_get_excluded: () => true,
    get_entity_files_cmd: () => paths.map((path) => ({ path })),
    get_entity_relations_cmd: () =>
      nodes.slice(3, 6).map(({ id, name, kind }, place) => ({
        otherId: id,
        otherName: name,
        otherKind: kind,
        relationKind: kinds[place % 2],
        direction: ["out", "both", "in"][place],
        corroboration: Math.max(place, 1),
        sampleFiles: paths.slice(0, place),
      })),
  });
}

const ann = (page) => page.getByRole("button", { name: /Ann Lee/ });
const showGraph = ({ page, text }) => page.getByText(text("entities.viewGraph"), { exact: true }).click();

export const states = [
  { name: "entities-none", path: "/entities", core: (core) => (core.get_all_entities_cmd = () => []) },
  {
    name: "entities-failed",
    path: "/entities",
    core: (core) => (core.get_all_entities_cmd = () => core.refuse("system.disk_failure")),
  },
  { name: "entities-list", path: "/entities", beginsAbove: { "main [role=listitem]": 235 } },
  { name: "entities-edit", path: "/entities", steps: ({ page }) => ann(page).click() },
  {
    name: "entities-delete",
    path: "/entities",
    steps: ({ page, press }) =>
      ann(page)
        .click()
        .then(() => press("entityEdit.delete")),
  },
  { name: "entities-graph", path: "/entities", steps: showGraph },
  { name: "entities-neighbourhood", path: "/entities?focus=Ann Lee", steps: ({ page }) => ann(page).hover() },
  {
    name: "entities-crowd",
    path: "/entities?focus=0",
    core(core) {
      const nodes = Array.from({ length: 150 }, (_, n) => ({
        id: `${n}`,
        name: `Person ${n}`,
        kind: "person",
      }));
      const edges = Array.from({ length: 600 }, (_, n) => ({
        source: `${n < 150 ? 0 : n % 149}`,
        target: `${(n * 7) % 150}`,
        kind: "appears_with",
        corroboration: 1,
      }));
      core.get_ego_graph = () => ({ nodes, edges });
    },
  },
];
