// The account section with its sync block, the sync pill, and the rule packs that the sync carries.

export function answers(core) {
  const offline = "Rule sync failed: cannot connect to quorva.example.org";
  const offlinePhrase = core.phrase("service.silent", { cause: core.phrase("net.address_not_found") });
  core.syncStatus = { rulesPending: 0, rulesFailed: 0, rulesSynced: 4, kgEventsCount: 0 };
  const pack = (id, name, author, votes, more) => ({
    ...{ id, name, author, votes, rules_count: 2 },
    ...{ description: "Invoices, receipts and statements, each into the folder of its year.", ...more },
  });
  Object.assign(core, {
    sync_rules: () => ({ errors: [] }),
    get_sync_status: () => ({ lastSyncAt: core.ago(12), ...core.syncStatus }),
    get_sync_history: () => [],
    goOffline() {
      const failure = {
        lastFailureAt: core.ago(1),
        lastFailureError: offline,
        lastFailureErrorPhrase: offlinePhrase,
      };
      core.syncStatus = { rulesPending: 2, rulesFailed: 2, rulesSynced: 4, kgEventsCount: 1, ...failure };
      core.sync_rules = () => ({ errors: [offline], errorPhrases: [offlinePhrase] });
      const entry = (id, minutes, more) => ({
        id,
        targetId: crypto.randomUUID(),
        createdAt: core.ago(minutes),
        ...more,
      });
      const failed = {
        kind: "failure",
        operation: "push",
        targetType: "rule",
        success: false,
        error: offline,
        errorPhrase: offlinePhrase,
      };
      const edited = { kind: "event", operation: "update", targetType: "entity", success: true, error: null };
      core.get_sync_history = () => [entry("1", 1, failed), entry("2", 1, failed), entry("3", 90, edited)];
    },
    get_rule_packs: () => [
      pack("1", "Paperwork", "Ann", 12, { user_voted: true }),
      pack("2", "Receipts for the tax return", "Bela", 3, { has_imported: true }),
      pack("3", "Household", null, 0, { has_imported: true, update_available: true }),
    ],
    get_rule_pack: () => ({
      rules: [
        {
          id: "a",
          name: "Invoices",
          conditions: {
            operator: "ALL",
            conditions: [{ field: "file.name", comparator: "contains", value: "invoice" }],
          },
          actions: [{ actionType: "MOVE", params: { destination: "Invoices" } }],
        },
      ],
    }),
  });
}

const offline = (core) => core.goOffline();
const withRules = (core) => (core.get_rules = () => core.rules);
const openTab =
  (key) =>
  ({ page, text }) =>
    page.getByRole("tab", { name: text(key) }).click();

export const states = [
  { name: "sync-no-activity", path: "/sync" },
  { name: "sync-offline", path: "/sync", core: offline },
  { name: "sync-help", path: "/settings#account", steps: ({ press }) => press("syncSettings.when") },
  {
    name: "sync-pill",
    path: "/history",
    core: offline,
    steps: ({ press, text }) =>
      press("syncStatus.pill", { label: text("syncStatus.labelFailed", { count: 2 }) }),
  },
  {
    name: "sync-delete-account",
    path: "/settings#account",
    steps: ({ press }) => press("account.deleteAccountButton"),
  },
  {
    name: "sync-packs-marketplace",
    path: "/automations",
    async steps(person) {
      await openTab("uiux.rules.marketplace")(person);
      await person.press("automations.viewRules");
    },
  },
  {
    name: "sync-packs-share",
    path: "/automations",
    core: withRules,
    steps: openTab("uiux.rules.shareTab"),
  },
  {
    name: "sync-packs-review",
    path: "/automations",
    core: withRules,
    async steps({ page, press, text }) {
      await openTab("uiux.rules.shareTab")({ page, text });
      await page.getByLabel("Invoices by year").check();
      await page.getByLabel(text("uiux.rules.share.listingTitle")).fill("Paperwork");
      await page
        .getByLabel(text("uiux.rules.share.description"))
        .fill("Invoices go into the folder of their year.");
      await page.getByLabel(text("uiux.rules.share.category")).fill("Finance");
      await press("uiux.rules.share.review");
    },
  },
];
